/*
 * Checks the splitting and normalizing of names on literal strings, and the search on real files.
 * FindFileTest makes a temporary folder in which only "b" has the file, and each of its tests sets
 * TQL_PATH before searching. The variable belongs to the whole process, so the destructor unsets
 * it along with removing the folder.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Path.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(PathTest, KnowsAbsolutePathsOfEveryMachine) {
  EXPECT_TRUE(esm_isAbsolutePath("/a"));
  EXPECT_TRUE(esm_isAbsolutePath("C:/a"));
  EXPECT_FALSE(esm_isAbsolutePath("C:a"));
  EXPECT_FALSE(esm_isAbsolutePath("a/b"));
  EXPECT_FALSE(esm_isAbsolutePath(""));
}

TEST(PathTest, SplitsNames) {
  EXPECT_EQ(esm_directory("/a/b/c.lst"), "/a/b");
  EXPECT_EQ(esm_directory("a\\c.lst"), "a");
  EXPECT_EQ(esm_directory("C:/c.lst"), "C:/");
  EXPECT_EQ(esm_directory("C:c.lst"), "C:");
  EXPECT_EQ(esm_directory("/c.lst"), "/");
  EXPECT_EQ(esm_directory("c.lst"), "");
  EXPECT_EQ(esm_lowerCaseExtension("a.b/face.PGM"), "pgm");
  EXPECT_EQ(esm_extension("face"), "");
}

TEST(PathTest, NormalizesPaths) {
  EXPECT_EQ(esm_normalizePath("/a/./././b/../c"), "/a/c");
  EXPECT_EQ(esm_normalizePath("/a/b/../../c"), "/c");
  EXPECT_EQ(esm_normalizePath("/a/b//../c"), "/a/c");
  EXPECT_EQ(esm_normalizePath("x\\y"), esm_currentDir() + "/x/y");

  // The inner expectation runs while warnings are collected, so both the unchanged path and the
  // warning are checked.
  EXPECT_THAT(
      warningsOf([] { EXPECT_EQ(esm_normalizePath("/../a"), "/../a"); }),
      testing::HasSubstr("parent directory"));
}

class FindFileTest : public testing::Test {
 protected:
  // The process id keeps test runs that share a temporary directory apart.
  FindFileTest()
      : folder(testing::TempDir() + "find_file_" + std::to_string(getpid())) {
    std::filesystem::create_directories(folder + "/b");
    std::ofstream(folder + "/b/only.lst") << "x";
  }
  ~FindFileTest() override {
    unsetenv("TQL_PATH");
    std::filesystem::remove_all(folder);
  }

  const std::string folder;
};

TEST_F(FindFileTest, SearchesTheFoldersInOrder) {
  // Covers an empty entry, mixed blanks and semicolons, folders that don't exist, and one that
  // already ends with a slash, which must not be doubled.
  const std::string path =
      folder + "/a;;  C:/data;" + folder + "/b/ ; " + folder + "/c";
  setenv("TQL_PATH", path.c_str(), 1);
  bool found = false;
  EXPECT_EQ(esm_findFile("only.lst", "TQL_PATH", R_OK, &found),
            folder + "/b/only.lst");
  EXPECT_TRUE(found);
  // A failed search still returns the name with forward slashes, and resets found from the
  // previous call.
  EXPECT_EQ(esm_findFile("x\\none.lst", "TQL_PATH", R_OK, &found),
            "x/none.lst");
  EXPECT_FALSE(found);
  EXPECT_EQ(esm_findDataFile("/only.lst", nullptr), "/only.lst");
}

TEST_F(FindFileTest, LooksBesideTheFileThatNamesIt) {
  setenv("TQL_PATH", (folder + "/b").c_str(), 1);
  // A second file of the same name shows which folder was chosen: this one for "./", the one in
  // "b" for the bare name.
  std::ofstream(folder + "/only.lst") << "x";
  EXPECT_EQ(esm_findDataFile(".\\only.lst", folder.c_str()),
            folder + "/only.lst");
  // The folder "/d/m" is joined without a look at the disk.
  EXPECT_EQ(esm_findDataFile(".\\only.lst", "/d/m"), "/d/m/only.lst");
  EXPECT_EQ(esm_findDataFile("only.lst", "/d/m"), folder + "/b/only.lst");
  EXPECT_EQ(esm_findDataFile("./only.lst", nullptr), folder + "/b/./only.lst");
}

// A colon belongs to the name of a drive.
TEST_F(FindFileTest, DoesNotSplitAtColons) {
  // The whole value counts as one folder, which doesn't exist, so the name comes back as it was.
  setenv("TQL_PATH", ("/nowhere:" + folder + "/b").c_str(), 1);
  EXPECT_EQ(esm_findDataFile("only.lst", nullptr), "only.lst");
  unsetenv("TQL_PATH");
  EXPECT_EQ(esm_findDataFile("only.lst", nullptr), "only.lst");
}

}  // namespace

FACE_NAMESPACE_END
