// Installs the finished library and opens it there, as on a machine that never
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

TEST(LibraryInstallTest, NeedsNothingOfTheBuildFolder) {
  const std::string folder =
      testing::TempDir() + "library_install_test." + std::to_string(getpid());
  const std::string command =
      QUILL_CMAKE " --install " QUILL_BUILD " --prefix " + folder;
  ASSERT_EQ(std::system(command.c_str()), 0);
  EXPECT_TRUE(std::ifstream(folder + "/include/zenv_quillrun.h").good());

  const std::string library = folder + "/lib/libzenv_quillrun.so";
  ASSERT_NE(dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL), nullptr)
      << dlerror();
  EXPECT_THAT(OpenLibrariesIn(folder),
              testing::Contains("lib/libzenv_quillrun.so"));
  EXPECT_THAT(OpenLibrariesIn(QUILL_BUILD), testing::IsEmpty());
  std::filesystem::remove_all(folder);
}

}  // namespace
