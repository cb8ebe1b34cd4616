// A large stream of a compound file, as scripts write and read it, beside libgsf.
//
// Both write 100 MB in pieces of 32 KB into a new file, until it is on the disk, and read them back. TMPDIR tells on which disk: one in
// memory shows the work alone.

#include <gsf/gsf-infile-msole.h>
#include <gsf/gsf-input-stdio.h>
#include <gsf/gsf-outfile-msole.h>
#include <gsf/gsf-output-stdio.h>
#include <gsf/gsf-utils.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "velmorandine/automation_objects.h"

namespace {

constexpr int32_t piece_size = 32767;   // the most that a script reads at once
constexpr int32_t pieces = 3200;
// 3200 * 32767 = 104,854,400 bytes, which an `int32_t` still holds. Each write by a script and
// each read by either side is compared with it.
constexpr int32_t all = pieces * piece_size;
constexpr int rounds = 9;

constexpr const char* application = "global type storages from Application\nend type\n";
// `WriteAll` adds up what each `Write` returns, and `ReadAll` what each `Read` returns, so a piece
// that fails or comes up short shows in the sum. Both return -1 if the file or its stream can't be
// opened. The stream's name, "content", has to be the same as in `writeAll` and `readAll`, because
// each side reads the other's file.
constexpr const char* script = R"(global type n_storages from NonVisualObject
end type
public function long WriteAll (string file, long pieces, long size)
   OleStorage document
   OleStream stream
   blob piece
   long i, written
   document = create OleStorage
   stream = create OleStream
   piece = Blob(Fill("0123456789", size))
   if document.Open(file) <> 0 or stream.Open(document, "content") <> 0 then return -1
   for i = 1 to pieces
      written = written + stream.Write(piece)
   end for
   if document.Close() <> 0 then return -1
   return written
end function
public function long ReadAll (string file)
   OleStorage document
   OleStream stream
   blob piece
   long size, count
   document = create OleStorage
   stream = create OleStream
   if document.Open(file, StorageRead) <> 0 or stream.Open(document, "content", StorageRead) <> 0 then return -1
   size = stream.Read(piece)
   while size > 0
      count = count + size
      size = stream.Read(piece)
   end while
   return count
end function
)";

// `std::exit` doesn't unwind the stack, and the removal at the end of `main` isn't reached: after
// a failure the folder stays.
[[noreturn]] void fail(const char* what) {
    std::fprintf(stderr, "%s\n", what);
    std::exit(EXIT_FAILURE);
}

// ---- libgsf

void writeAll(const std::string& path) {
    const std::string piece(piece_size, '0');
    FILE* file = std::fopen(path.c_str(), "wb");
    // TRUE keeps libgsf from closing the `FILE`, which is still needed for `fsync` after the
    // document is complete.
    GsfOutput* output = gsf_output_stdio_new_FILE(path.c_str(), file, TRUE);
    GsfOutfile* document = gsf_outfile_msole_new(output);
    // FALSE makes the child a stream and not a folder.
    GsfOutput* stream = gsf_outfile_new_child(document, "content", FALSE);
    bool isWritten = true;
    for (int32_t i = 0; i < pieces; ++i)
        isWritten &= gsf_output_write(stream, piece_size, reinterpret_cast<const guint8*>(piece.data())) != 0;
    // The stream has to be closed before the document that contains it, and closing the document
    // is what completes the compound file. Both must be done before the file is flushed.
    isWritten &= gsf_output_close(stream) && gsf_output_close(GSF_OUTPUT(document));
    for (void* object : {static_cast<void*>(stream), static_cast<void*>(document), static_cast<void*>(output)})
        g_object_unref(object);
    // `fflush` hands the C library's buffer to the system, and `fsync` waits until the system has
    // it on the disk. In the other order, the last bytes could still be in the buffer.
    isWritten &= std::fflush(file) == 0 && fsync(fileno(file)) == 0;
    std::fclose(file);
    if (!isWritten) fail("libgsf can't write.");
}

int32_t readAll(const std::string& path) {
    GsfInput* input = gsf_input_stdio_new(path.c_str(), nullptr);
    GsfInfile* document = gsf_infile_msole_new(input, nullptr);
    GsfInput* stream = gsf_infile_child_by_name(document, "content");
    std::vector<guint8> piece(piece_size);
    int32_t count = 0;
    // `gsf_input_read` fails if fewer bytes are left than it is asked for, so the last piece is
    // cut to the rest. A rest of zero ends the loop.
    while (const auto size = static_cast<size_t>(std::min<gsf_off_t>(gsf_input_remaining(stream), piece_size))) {
        if (!gsf_input_read(stream, size, piece.data())) fail("libgsf can't read.");
        count += static_cast<int32_t>(size);
    }
    for (void* object : {static_cast<void*>(stream), static_cast<void*>(document), static_cast<void*>(input)})
        g_object_unref(object);
    return count;
}

void print(const char* what, const Compared& times) {
    std::printf("%-12s %8.1f ms %8.1f ms in libgsf %6.2f\n", what, times.ours, times.rival, times.ratio());
}

}   // namespace

int main() {
    // The tool `kz` is expected in the same folder as this program, whatever the current directory
    // is.
    const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const auto folder = std::filesystem::temp_directory_path() / "velmorandine_storages";
    std::filesystem::create_directories(folder / "storages");
    // Each temporary stream closes its file at the end of the statement, so both sources are
    // complete when `kz` reads them.
    std::ofstream(folder / "storages/storages.sra") << application;
    std::ofstream(folder / "storages/n_storages.sru") << script;
    const std::string build = (programs / "kz").string() + " build " + (folder / "storages").string() + " -o " +
                              (folder / "built/storages").string() + " >/dev/null";
    if (std::system(build.c_str()) != 0) fail("The application can't be built.");

    gsf_init();
    // The library list has to be set before `CreateObject`, which finds `n_storages` in the
    // library just built.
    const automation::Object velmorandine = automation::Object::create("Velmorandine.Application");
    velmorandine.set("LibraryList", (folder / "built/storages.kzd").string());
    const auto ours = velmorandine.call("CreateObject", "n_storages").as<automation::Object>();
    const std::string own = folder / "own.ole", other = folder / "other.ole";
    // Passed as the number of operations: nanoseconds divided by a million are the milliseconds
    // that `print` shows.
    constexpr double millisecond = 1e6;
    print("write 100 MB", compareInTurns(
                              rounds, millisecond,
                              [&] {
                                  // Makes each round start with a new file, as the mode "wb" does
                                  // for libgsf.
                                  std::filesystem::remove(own);
                                  if (ours.call("WriteAll", own, pieces, piece_size).as<int32_t>() != all)
                                      fail("A script can't write.");
                              },
                              [&] { writeAll(other); }));
    // Has to come after writing, and crosses the files over: the script reads what libgsf wrote,
    // and libgsf what the script wrote. So this also checks that each understands the other's
    // format.
    print("read 100 MB", compareInTurns(
                             rounds, millisecond,
                             [&] {
                                 if (ours.call("ReadAll", other).as<int32_t>() != all) fail("A script can't read.");
                             },
                             [&] {
                                 if (readAll(own) != all) fail("libgsf can't read what a script has written.");
                             }));
    std::filesystem::remove_all(folder);
}
