#include "korvane/compiler/driver/translator.h"

#include <filesystem>
#include <set>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/program_preparation.h"

namespace korvane::translation {
namespace {

namespace fs = std::filesystem;

TEST(TranslatorTest, DumpsEveryStageWithoutGaps) {
  const std::string folder = testing::TempDir() + "translator_test";
  fs::create_directories(folder);
  const auto program = ReadCode(R"(
input t0 <- __in[x][y][0];
input t1 <- __in[x+1][y][0];
mul.b32 t2 <- t0, t1;
shr.b32 t3 <- t2, 4;
output __out[x][y][0] <- t3;
terminate;
)");
  TranslatorOptions options;
  options.dump_path = folder;
  PrepareVisaProgram(program.get(), {}, options);
  TranslateProgram(program.get(), {}, options);

  std::set<std::string> files;
  for (const auto& file : fs::directory_iterator(folder)) {
    files.insert(file.path().filename());
  }
  fs::remove_all(folder);
  ASSERT_FALSE(files.empty());
  EXPECT_EQ(*files.begin(), "test_0000_initial.tmp.visa");
  const std::string last = std::to_string(10000 + files.size() - 1).substr(1);
  EXPECT_EQ(*files.rbegin(), "test_" + last + "_final.tmp.visa");
}

}  // namespace
}  // namespace korvane::translation
