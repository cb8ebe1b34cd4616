// Certificates for tests, made with the command `openssl` in a folder of their own.

#pragma once

#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include "platform/testing.h"

struct TestCertificates {
    TestCertificates() { authority("ca"); }

    // The paths of what was made.
    std::string file(const std::string& name) const { return folder_.path() + "/" + name + ".pem"; }
    std::string key(const std::string& name) const { return folder_.path() + "/" + name + ".key"; }

    void authority(const std::string& name) const {
        run("req -x509 " + new_key + " -nodes -keyout " + key(name) + " -out " + file(name) + " -subj '/CN=Authority " +
            name + "' -days 30");
    }

    // `names` as in "DNS:localhost,IP:127.0.0.1". A PIN protects the key when there is one.
    void issue(const std::string& name, const std::string& names, int days = 30, const std::string& pin = "",
               const std::string& by = "ca") const {
        const std::string request = folder_.path() + "/request", extensions = folder_.path() + "/extensions";
        run("req " + new_key + (pin.empty() ? " -nodes" : " -passout pass:" + pin) + " -keyout " + key(name) +
            " -out " + request + " -subj /CN=" + name);
        command("echo 'subjectAltName=" + names + "' > " + extensions);
        run("x509 -req -in " + request + " -CA " + file(by) + " -CAkey " + key(by) + " -CAcreateserial -days " +
            std::to_string(days) + " -extfile " + extensions + " -out " + file(name));
    }

    std::string bytes(const std::string& name) const {   // of the certificate itself
        const std::string path = folder_.path() + "/bytes";
        run("x509 -in " + file(name) + " -outform DER -out " + path);
        std::ifstream read(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(read), {}};
    }
    // Has each certificate with its key in one file.
    std::string folderOf(const std::vector<std::string>& names) const {
        const std::string folder = folder_.path() + "/own";
        command("mkdir -p " + folder);
        for (const std::string& name : names)
            command("cat " + file(name) + " " + key(name) + " > " + folder + "/" + name);
        return folder;
    }

private:
    static inline const std::string new_key = "-newkey ec -pkeyopt ec_paramgen_curve:P-256";

    static void command(const std::string& line) {
        if (std::system(line.c_str()) != 0) std::abort();
    }
    static void run(const std::string& arguments) { command("openssl " + arguments + " 2>/dev/null"); }

    testing_platform::TemporaryFolder folder_;
};
