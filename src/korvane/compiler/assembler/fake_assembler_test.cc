#include "korvane/compiler/assembler/fake_assembler.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::assembler {
namespace {

TEST(FakeAssemblerTest, FillsWordsWithText) {
  for (const std::string comment : {"", "1", "12345678", "123456789012345"}) {
    const auto program = ReadCode("//" + comment + "\nterminate;");
    const std::string text = "//<FakeBinaryPisa>\n" + program->ToString();
    const AssembledProgram assembled = FakeAssembler().Assemble(program.get());
    EXPECT_EQ(assembled.name, program->name());
    const std::string binary(assembled.binary.begin(), assembled.binary.end());
    EXPECT_EQ(binary.size() % 16, 0u);
    EXPECT_LT(binary.size(), text.size() + 16);
    EXPECT_EQ(binary, text + std::string(binary.size() - text.size(), '\n'));
  }
}

}  // namespace
}  // namespace korvane::assembler
