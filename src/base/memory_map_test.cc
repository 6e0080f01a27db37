/*
 * Tests the iterator and the dump, once on the real maps of the test process and otherwise on
 * made-up ones. SetMaps writes a text to a folder that FLAGS_procfs_prefix puts before /proc, so
 * ProcMapsIterator(0) reads it like the real file, and TearDown resets the flags.
 */
#include "base/memory_map.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "base/process_file.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

using testing::HasSubstr;

std::string Dump() {
  std::string text;
  DumpMemoryMap(&AppendToString, &text);
  return text;
}

// Puts a text in the place of the maps of this process.
class MapsTextTest : public testing::Test {
 protected:
  void SetMaps(const std::string& text) {
    // The process id keeps apart test processes that run side by side.
    FLAGS_procfs_prefix =
        testing::TempDir() + "maps" + std::to_string(getpid());
    const std::string pid = std::to_string(getpid());
    const std::string folder =
        FLAGS_procfs_prefix + "/proc/" + pid + "/task/" + pid;
    std::filesystem::create_directories(folder);
    // The temporary stream closes the file at the end of the statement, before anyone reads it.
    std::ofstream(folder + "/maps") << text;
  }
  void TearDown() override {
    std::filesystem::remove_all(FLAGS_procfs_prefix);
    FLAGS_procfs_prefix = "";
    FLAGS_print_all_mappings = false;
  }
};

TEST(ProcMapsIteratorTest, FindsThisTestsCode) {
  const auto address = reinterpret_cast<unsigned long long>(&Dump);
  ProcMapsIterator maps(0);
  ProcMapsIterator::Mapping mapping;
  do {
    ASSERT_TRUE(maps.Next(&mapping));
  } while (address < mapping.start || address >= mapping.end);
  EXPECT_STREQ(mapping.permissions, "r-xp");
  EXPECT_THAT(mapping.file_name, HasSubstr("memory_map_test"));
}

TEST_F(MapsTextTest, ParsesLinesAndSkipsOthers) {
  // 9000 characters exceed the 5120 that the buffer holds, so that line arrives in pieces. The
  // last line has no newline.
  SetMaps("not a mapping\n" + std::string(9000, 'x') +
          "\n"
          "00001000-00002000 rw-p 00000000 00:00 0 \n"
          "7f0000001000-7f0000002000 r-xp 00003000 103:102 99  /lib/a b.so");
  ProcMapsIterator maps(0);
  ProcMapsIterator::Mapping mapping;
  ASSERT_TRUE(maps.Next(&mapping));
  EXPECT_EQ(mapping.end, 0x2000u);
  EXPECT_STREQ(mapping.file_name, "");
  ASSERT_TRUE(maps.Next(&mapping));
  EXPECT_EQ(mapping.start, 0x7f0000001000u);
  EXPECT_EQ(mapping.offset, 0x3000u);
  EXPECT_EQ(mapping.device, 0x110302u);
  EXPECT_EQ(mapping.inode, 99);
  EXPECT_STREQ(mapping.file_name, "/lib/a b.so");
  EXPECT_FALSE(maps.Next(&mapping));
}

TEST_F(MapsTextTest, DumpShowsCodeBelowItsBuildDirectory) {
  SetMaps(
      "1000-2000 r-xp 0 0:0 1 /out/arm-opt/lib/a.so\n"
      "3000-4000 rw-p 0 0:0 1 /out/arm-opt/lib/a.so\n"
      "5000-6000 r-xp 700 0:0 1 /out/arm-opt/lib/b.so\n"
      "7000-8000 r-xp 0 0:0 0 \n"
      "9000-a000 r-xp 0 0:0 1 /lib/c.so\n");
  // The mapping at 3000 is not executable and the one at 7000 has no name, so both are missing.
  // a.so and b.so share one build line.
  EXPECT_EQ(Dump(),
            "--- Memory map: ---\n"
            "  build=/out/arm-opt\n"
            "  00001000-00002000: $build/lib/a.so\n"
            "  00005000-00006000: $build/lib/b.so (@700)\n"
            "  00009000-0000a000: /lib/c.so\n");
  FLAGS_print_all_mappings = true;
  EXPECT_THAT(Dump(), HasSubstr("  00003000-00004000: $build/lib/a.so\n"));
}

TEST_F(MapsTextTest, DumpHasRoomForEveryFileName) {
  // The whole line stays below the 5120 bytes that the iterator can hold at once.
  const std::string name = "/" + std::string(5000, 'x');
  SetMaps("1000-2000 r-xp 300 0:0 1 " + name + "\n");
  EXPECT_EQ(Dump(),
            "--- Memory map: ---\n  00001000-00002000: " + name + " (@300)\n");
}

TEST_F(MapsTextTest, UnreadableMapsGiveNothing) {
  FLAGS_procfs_prefix = "/no/such/folder";
  EXPECT_EQ(Dump(), "");
  ProcMapsIterator::Mapping mapping;
  // Without an open file Refill reads nothing, so NextLine returns null at once.
  EXPECT_FALSE(ProcMapsIterator(0).Next(&mapping));
}

}  // namespace
