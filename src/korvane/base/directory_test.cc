/*
 * Checks making and listing directories on a real file system, in a temporary folder for each
 * test. The root inside it does not exist at first, so tests that need it make it themselves.
 */
#include "korvane/base/directory.h"

#include <filesystem>
#include <fstream>
#include <set>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"

namespace base {
namespace {

class DirectoryTest : public testing::Test {
 protected:
  // Must be declared before the root, whose path is derived from it during construction.
  const TempFolder folder_;
  const std::string root_ = folder_.PathOf("root");
};

TEST_F(DirectoryTest, MakesParentsOnce) {
  EXPECT_TRUE(MakeDirectories(root_ + "/a/b"));
  EXPECT_TRUE(std::filesystem::is_directory(root_ + "/a/b"));
  // The second call finds everything in place and still succeeds.
  EXPECT_TRUE(MakeDirectories(root_ + "/a/b"));
  EXPECT_TRUE(MakeDirectories(""));
  EXPECT_TRUE(MakeDirectories("."));
}

TEST_F(DirectoryTest, FailsWhereAFileIsInTheWay) {
  ASSERT_TRUE(MakeDirectories(root_));
  // The temporary stream closes at the end of the statement, so the file is complete before the
  // next line.
  std::ofstream(root_ + "/file") << "text";
  EXPECT_FALSE(MakeDirectories(root_ + "/file"));
  // Here the file stands where a parent is needed, above it where the directory itself should be.
  EXPECT_FALSE(MakeDirectories(root_ + "/file/a"));
}

TEST_F(DirectoryTest, ListsOnlyDirectories) {
  ASSERT_TRUE(MakeDirectories(root_ + "/a/b"));
  ASSERT_TRUE(MakeDirectories(root_ + "/c"));
  std::ofstream(root_ + "/file") << "text";
  DirectoryIterator directories;
  ASSERT_TRUE(directories.Open(root_));
  // A set, since the entries come in no fixed order.
  std::set<std::string> names;
  while (const auto name = directories.Next()) names.insert(*name);
  EXPECT_THAT(names, testing::ElementsAre("a", "c"));
  // Tells a finished listing from one that an error cut short.
  EXPECT_FALSE(directories.error());
}

TEST_F(DirectoryTest, TellsWhyItCannotOpen) {
  DirectoryIterator directories;
  EXPECT_FALSE(directories.Open(root_));
  EXPECT_EQ(directories.error(), std::errc::no_such_file_or_directory);
  EXPECT_FALSE(directories.Next().has_value());
}

}  // namespace
}  // namespace base
