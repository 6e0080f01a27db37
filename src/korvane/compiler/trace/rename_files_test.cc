#include "korvane/compiler/trace/rename_files.h"

#include <filesystem>
#include <fstream>
#include <sstream>

#include "gtest/gtest.h"

namespace korvane {
namespace {

std::string ReadFile(const std::string& path) {
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

TEST(RenameFilesTest, EachProcessorHasOneFile) {
  const std::string folder = testing::TempDir() + "/rename_files_test";
  std::filesystem::create_directories(folder);
  WriteTraceRenameFiles({{0, "a", 0, 1}, {2, "b", 3, 1}, {0, "c", 0, 2}},
                        {{{"blur", 4, "t2"}, {"2", 9, "t7"}},
                         {{"blur", 4, "t2"}, {"1", 9, "t7"}},
                         {{"blur", 4, "t2"}, {"none", 9, "t7"}}},
                        folder);
  EXPECT_EQ(ReadFile(folder + "/stp0_launch1.rename"), "NAME a\nNAME c\n");
  EXPECT_EQ(ReadFile(folder + "/stp2_launch1.rename"),
            "NAME b@3\nstage:blur pc:4 reg:t2 stage:2 pc:9 reg:t7\n");
  EXPECT_FALSE(std::filesystem::exists(folder + "/stp0_launch2.rename"));
  std::filesystem::remove_all(folder);
  WriteTraceRenameFiles({{0, "a"}}, {}, folder);  // Only logs.
}

}  // namespace
}  // namespace korvane
