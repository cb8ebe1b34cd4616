/*
 * Creates a uniquely named folder for a test and removes it with its contents when the object
 * ends.
 */
#include "platform/testing.h"

#include <cstdlib>
#include <filesystem>

testing_platform::TemporaryFolder::TemporaryFolder() {
    std::string pattern = std::filesystem::temp_directory_path() / "velmorandine-XXXXXX";
    if (!mkdtemp(pattern.data())) std::abort();
    path_ = std::filesystem::canonical(pattern);
}

testing_platform::TemporaryFolder::~TemporaryFolder() {
    // Taking an error code keeps `remove_all` from throwing file system errors out of a
    // destructor.
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
}
