/*
 * Reads this process's own status file and formats sample paths, so the reading tests need a
 * mounted /proc; the prefix is a global that its test must empty again.
 */
#include "base/process_file.h"

#include <unistd.h>

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

using testing::StartsWith;

TEST(ProcessFileTest, ReadsAtMostTheMaximum) {
  std::string status = "old";
  EXPECT_GT(ReadProcFile("/proc/%d/status", 0, 4096, &status), 5);
  EXPECT_THAT(status, StartsWith("Name:"));
  // getpid() here and 0 above must name the same file. The limit of 5 cuts the text right after
  // "Name:".
  EXPECT_EQ(ReadProcFile("/proc/%d/status", getpid(), 5, &status), 5);
  EXPECT_EQ(status, "Name:");
}

TEST(ProcessFileTest, MissingFileIsAnError) {
  std::string text = "old";
  EXPECT_EQ(ReadProcFile("/proc/%d/no_such_file", 0, 4096, &text), -1);
  EXPECT_EQ(text, "");
}

TEST(ProcessFileTest, PrefixMovesOnlyPathsBelowProc) {
  char path[100];
  FLAGS_procfs_prefix = "/image";
  FormatProcPath("/proc/%d/task/%d/maps", 7, path, sizeof(path));
  EXPECT_STREQ(path, "/image/proc/7/task/7/maps");
  FormatProcPath("/tmp/%d", 7, path, sizeof(path));
  EXPECT_STREQ(path, "/tmp/7");
  FLAGS_procfs_prefix = "";
  FormatProcPath("/proc/%d/task/%d/maps", 7, path, sizeof(path));
  EXPECT_STREQ(path, "/proc/7/task/7/maps");
}

TEST(ProcessFileDeathTest, PathMustFitItsBuffer) {
  testing::GTEST_FLAG(death_test_style) = "threadsafe";
  // "/proc/12" has 8 characters and needs a ninth byte for the NUL, one more than there is.
  char path[8];
  EXPECT_DEATH(FormatProcPath("/proc/%d", 12, path, sizeof(path)),
               "snprintf\\(buf, buf_size, spec, pid, pid\\) < buf_size");
}

}  // namespace
