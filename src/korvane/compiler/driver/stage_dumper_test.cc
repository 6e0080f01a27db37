/*
 * Dumps a small program twice into a temporary folder and compares the names of the files found
 * there. What the files contain isn't looked at.
 */
#include "korvane/compiler/driver/stage_dumper.h"

#include <filesystem>
#include <set>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

// Each test gets a new folder and removes it afterwards, so files of one test don't show up in the
// listing of another.
class StageDumperTest : public testing::Test {
 protected:
  StageDumperTest() : program_(ReadCode("add t0 <- x, 1; terminate;")) {
    fs::create_directories(folder_);
    options_.dump_path = folder_;
  }
  ~StageDumperTest() override { fs::remove_all(folder_); }

  // The set sorts the names, as a directory is listed in no fixed order and ElementsAre expects
  // one.
  std::set<std::string> DumpTwice() {
    StageDumper dumper(*program_, options_);
    dumper.Dump("initial");
    dumper.Dump("final");
    std::set<std::string> files;
    for (const auto& file : fs::directory_iterator(folder_)) {
      files.insert(file.path().filename());
    }
    return files;
  }

  // TempDir ends with a separator, so none is added.
  const std::string folder_ = testing::TempDir() + "stage_dumper_test";
  std::unique_ptr<Program> program_;
  TranslatorOptions options_;
};

TEST_F(StageDumperTest, StagesHaveNumbers) {
  EXPECT_THAT(DumpTwice(), ElementsAre("test_0000_initial.tmp.visa",
                                       "test_0001_final.tmp.visa"));
}

TEST_F(StageDumperTest, PagesShareTheNumbersOfTexts) {
  options_.dump_html = true;
  EXPECT_THAT(DumpTwice(), ElementsAre("test_0000_initial.tmp.visa",
                                       "test_0000_initial.tmp.visa.html",
                                       "test_0001_final.tmp.visa",
                                       "test_0001_final.tmp.visa.html"));
}

TEST_F(StageDumperTest, NamesDoNotLeaveTheFolder) {
  // Each slash becomes an underscore, which turns the path into a plain file name within the
  // folder.
  program_->set_name("../../test");
  EXPECT_THAT(DumpTwice(), ElementsAre(".._.._test_0000_initial.tmp.visa",
                                       ".._.._test_0001_final.tmp.visa"));
}

TEST_F(StageDumperTest, WithoutAFolderNothingIsWritten) {
  // The folder itself still exists and can be listed. Pages are asked for as well, to show that
  // they need a path, too.
  options_.dump_path.clear();
  options_.dump_html = true;
  EXPECT_THAT(DumpTwice(), IsEmpty());
}

}  // namespace
}  // namespace korvane::translation
