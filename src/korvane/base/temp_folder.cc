/*
 * Makes a uniquely named folder for each object and removes it with its contents.
 */
#include "korvane/base/temp_folder.h"

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <system_error>

#include "base/check.h"

namespace base {

TempFolder::TempFolder()
    : path_(std::filesystem::temp_directory_path() / "test_XXXXXX") {
  // mkdtemp writes the name over the six X, which must come last, so the slash follows afterwards.
  CHECK(mkdtemp(path_.data()) != nullptr) << path_;
  path_ += '/';
}

TempFolder::~TempFolder() {
  // With an error code, remove_all reports a file system failure without throwing from the
  // destructor.
  std::error_code error;
  std::filesystem::remove_all(path_, error);
}

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace base
