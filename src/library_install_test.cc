// Installs the finished library and uses it there, as on a machine that never
// saw the build folder.

#include <dlfcn.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

// What this process has opened below a folder.
std::set<std::string> OpenLibrariesIn(const std::string& folder) {
  std::set<std::string> names;
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) {
    const size_t begin = line.find(folder + "/");
    if (begin == line.npos || line.find(".so") == line.npos) continue;
    names.insert(line.substr(begin + folder.size() + 1));
  }
  return names;
}

// The first lines that a page tells to type.
std::string FirstCommands(const std::string& page) {
  std::ifstream file(page);
  std::string commands;
  for (std::string line; std::getline(file, line);) {
    if (line.rfind("    ", 0) == 0) {
      commands += line + "\n";
    } else if (!commands.empty()) {
      break;
    }
  }
  return commands;
}

class LibraryInstallTest : public testing::Test {
 protected:
  void SetUp() override {
    const std::string command =
        QUILL_CMAKE " --install " QUILL_BUILD " --prefix " + phone_;
    ASSERT_EQ(std::system(command.c_str()), 0);
  }
  void TearDown() override { std::filesystem::remove_all(folder_); }

  const std::string folder_ =
      testing::TempDir() + "library_install_test." + std::to_string(getpid());
  const std::string phone_ = folder_ + "/phone";
};

TEST_F(LibraryInstallTest, NeedsNothingOfTheBuildFolder) {
  const std::string library = phone_ + "/lib/libzenv_quillrun.so";
  ASSERT_NE(dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL), nullptr)
      << dlerror();
  EXPECT_THAT(OpenLibrariesIn(phone_),
              testing::Contains("lib/libzenv_quillrun.so"));
  EXPECT_THAT(OpenLibrariesIn(QUILL_BUILD), testing::IsEmpty());
}

// It ends with an error unless pictures got cleaner and a video steadier.
TEST_F(LibraryInstallTest, BringsAnExampleThatWorks) {
  const std::string commands = FirstCommands(phone_ + "/doc/camera_host.md");
  ASSERT_THAT(commands, testing::HasSubstr("cc phone/doc/first_host.c"));
  const std::string script =
      "set -e\ncd " + folder_ + "\ncc() { " QUILL_CC " \"$@\"; }\n" + commands;
  EXPECT_EQ(std::system(script.c_str()), 0) << script;
}

}  // namespace
