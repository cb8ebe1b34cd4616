// A folder and a storage context for each test, gone at its end.

#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "foundation/memory/storage.h"
#include "platform/testing.h"

// Gives each test a temporary folder and a storage context of its own. The destructor body ends
// the context before the members go, so the folder still exists at that point.
class FileTest : public testing::Test {
protected:
    ~FileTest() override { kzstg_end(context); }

    std::string in(const std::string& name) const { return folder.path() + "/" + name; }

    std::string write(const std::string& name, const std::string& text = "") const {
        std::ofstream(in(name), std::ios::binary) << text;
        return in(name);
    }

    // A file that is missing reads as empty text, which is how a deletion shows. Binary mode keeps
    // line ends as they are.
    std::string text(const std::string& name) const {
        std::ifstream file(in(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    testing_platform::TemporaryFolder folder;
    STG_CONTEXT* context = kzstg_begin(0);
};
