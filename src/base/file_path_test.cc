/*
 * Covers the path functions on plain texts, then ReadFileToVector on real files, folders and pipes
 * in the test's temporary folder. The file cases reuse one path, so each step depends on what the
 * step before left there.
 */
#include "base/file_path.h"

#include <sys/stat.h>
#include <unistd.h>

#include <fstream>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Optional;
using testing::Pair;

TEST(FilePathTest, JoiningLeavesOneSlash) {
  for (const char* const a : {"dir", "dir/"}) {
    for (const char* const b : {"f", "/f"}) {
      EXPECT_EQ(base::JoinPath(a, b), "dir/f") << a << " " << b;
    }
  }
  // An empty part adds no slash and removes none.
  EXPECT_EQ(base::JoinPath("", "/f"), "/f");
  EXPECT_EQ(base::JoinPath("dir/", ""), "dir/");
}

TEST(FilePathTest, ResolvesFromADirectory) {
  EXPECT_EQ(base::ResolvePath("dumps", "graph3"), "dumps/graph3");
  EXPECT_EQ(base::ResolvePath("dumps", "/tmp/x"), "/tmp/x");
  // Unlike JoinPath, an empty directory still gets its slash, which makes the path absolute.
  EXPECT_EQ(base::ResolvePath("", "x"), "/x");
}

TEST(FilePathTest, SplitsAtLastSlash) {
  EXPECT_THAT(base::SplitFilePath("a/b/c"), Pair("a/b", "c"));
  EXPECT_THAT(base::SplitFilePath("/f"), Pair("/", "f"));
  EXPECT_THAT(base::SplitFilePath("f"), Pair("", "f"));
  // A slash at the end leaves an empty name.
  EXPECT_EQ(base::FileBasename("a/b/"), "");
}

TEST(FilePathTest, ExtensionFollowsLastDotOfTheName) {
  EXPECT_THAT(base::SplitFileExtension("a/b.tar.gz"), Pair("b.tar", "gz"));
  EXPECT_THAT(base::SplitFileExtension("a.b/c"), Pair("c", ""));
  EXPECT_EQ(base::FileExtension("a/model.bin"), "bin");
}

TEST(ReadFileToVectorTest, ReadsWholeFilesOnly) {
  const std::string path = testing::TempDir() + "/file_path_test.bin";
  // The explicit length keeps the zero byte, at which a plain literal would end.
  std::ofstream(path, std::ios::binary) << std::string("a\0\n", 3);
  EXPECT_THAT(pellux::ReadFileToVector(path),
              Optional(ElementsAre('a', '\0', '\n')));
  // Truncating leaves an empty file, which counts as read, unlike the missing one below.
  std::ofstream(path, std::ios::trunc).flush();
  EXPECT_THAT(pellux::ReadFileToVector(path), Optional(IsEmpty()));
  EXPECT_EQ(remove(path.c_str()), 0);
  EXPECT_EQ(pellux::ReadFileToVector(path), std::nullopt);
  EXPECT_EQ(pellux::ReadFileToVector(testing::TempDir()), std::nullopt);
}

TEST(ReadFileToVectorTest, RefusesWhatWouldHangOrClaimAllMemory) {
  const std::string path = testing::TempDir() + "/file_path_test.pipe";
  remove(path.c_str());  // A run that hung has left it.
  ASSERT_EQ(mkfifo(path.c_str(), 0600), 0);
  // The pipe has no writer, so a blocking open would never return.
  EXPECT_EQ(pellux::ReadFileToVector(path), std::nullopt);
  // The pipe must go before the stream below opens the same path, as opening a pipe for writing
  // waits for a reader.
  EXPECT_EQ(remove(path.c_str()), 0);

  std::ofstream(path).flush();
  // One byte above the limit. truncate extends the file without writing its 512 MB.
  ASSERT_EQ(truncate(path.c_str(), (off_t{1} << 29) + 1), 0);
  EXPECT_EQ(pellux::ReadFileToVector(path), std::nullopt);
  EXPECT_EQ(remove(path.c_str()), 0);
}

}  // namespace
