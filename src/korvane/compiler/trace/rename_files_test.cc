/*
 * Writes rename files into a temporary folder and reads them back.
 */
#include "korvane/compiler/trace/rename_files.h"

#include <filesystem>

#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"

namespace korvane {
namespace {

TEST(RenameFilesTest, EachProcessorHasOneFile) {
  const base::TempFolder folder;
  // Processor 0 has launches 1 and 2, and the first one names its file. Of the locations only the
  // one on 2 is written, as 1 has no names and "none" is no number.
  WriteTraceRenameFiles({{0, "a", 0, 1}, {2, "b", 3, 1}, {0, "c", 0, 2}},
                        {{{"blur", 4, "t2"}, {"2", 9, "t7"}},
                         {{"blur", 4, "t2"}, {"1", 9, "t7"}},
                         {{"blur", 4, "t2"}, {"none", 9, "t7"}}},
                        folder.PathOf(""));
  EXPECT_EQ(base::ReadFile(folder.PathOf("stp0_launch1.rename")),
            "NAME a\nNAME c\n");
  EXPECT_EQ(base::ReadFile(folder.PathOf("stp2_launch1.rename")),
            "NAME b@3\nstage:blur pc:4 reg:t2 stage:2 pc:9 reg:t7\n");
  EXPECT_FALSE(std::filesystem::exists(folder.PathOf("stp0_launch2.rename")));
  // Passes if the call returns though the file can't be opened.
  WriteTraceRenameFiles({{0, "a"}}, {},
                        folder.PathOf("missing"));  // Only logs.
}

}  // namespace
}  // namespace korvane
