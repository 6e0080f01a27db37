/*
 * Parses a single transfer, derives its sheet generator registers and compares them with expected
 * numbers. Small helpers put the buffers in front of the code and build loads and stores around
 * the part that varies. A table covers place and size in the lane array, and separate tests cover
 * scale, direction, processor features and transfers that must be refused.
 */
#include "korvane/compiler/translation/util/sheet_generator_setup.h"

#include <memory>
#include <string>
#include <tuple>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using common::hardware::IsaVersion;
using common::hardware::StencilProcessorDescription;

// The transfer is the last instruction. __up has two columns for each element,
// __down half a column.
std::unique_ptr<Program> ReadTransfer(const std::string& code) {
  return ReadCode(
      R"(.buffer __a ACCUM[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __up IN[0].b16 1/2:1/1 [0..1][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __down IN[1].b16 2/1:3/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
)" + code);
}

SheetGeneratorRegisters Get(const std::string& code,
                            const StencilProcessorDescription& processor = {}) {
  // The program lives until the end of this statement, which is long enough as the registers are
  // returned by value.
  return GetSheetGeneratorRegisters(processor,
                                    *ReadTransfer(code)->LastInstruction());
}

// With everything before and behind the sheet's own numbers.
std::string Load(const std::string& buffer, const std::string& sheet) {
  // Of the flags, the x update is a constant false and the y update a constant true, which
  // TellsDirectionAndPointers relies on.
  return "ldsheet interlock0, s0 <- " + buffer +
         ", 0, 0, 0, spt, spf, spt, spf, " + sheet + ";";
}
std::string Store(const std::string& sheet, const std::string& raw = "") {
  // The mov gives the stored register a producer. The store remains the last instruction, which is
  // the one that Get looks at.
  return "mov s0 <- 1; stsheet" + raw +
         " interlock0 <- __a, 0, 0, 0, spt, spf, spf, spf, " + sheet + ", s0;";
}

struct SheetCase {
  const char* name;
  std::string code;
  std::tuple<int, int> place;
  std::tuple<int, int> size;
};

class SheetTest : public testing::TestWithParam<SheetCase> {};

TEST_P(SheetTest, LiesInTheLaneArray) {
  const SheetCase& c = GetParam();
  const SheetGeneratorRegisters registers = Get(c.code);
  EXPECT_EQ(std::tuple(registers.array_x, registers.array_y), c.place);
  EXPECT_EQ(std::tuple(registers.x_size, registers.y_size), c.size);
}

// Lanes count modulo 20: -3 is lane 17 and 0 - 2 is lane 18. In RoundedUp just the columns grow,
// from 5 to 6, since two of them share an element while rows do not. The commit has no rectangle
// and keeps sizes of 0.
INSTANTIATE_TEST_SUITE_P(
    Transfers, SheetTest,
    testing::Values(
        SheetCase{"Halo", Load("__a", "-3, 0, 9, 12, 0, 0"), {17, 0}, {12, 12}},
        SheetCase{
            "Shifted", Load("__a", "0, 0, 16, 16, 2, -2"), {18, 2}, {16, 16}},
        SheetCase{
            "RoundedUp", Load("__up", "0, 0, 5, 5, 0, 0"), {0, 0}, {6, 5}},
        SheetCase{
            "StoreIsClamped", Store("0, 0, 20, 20, 0, 0"), {0, 0}, {16, 16}},
        SheetCase{
            "RawStore", Store("0, 0, 20, 20, 0, 0", ".raw"), {0, 0}, {20, 20}},
        SheetCase{"Vector",
                  "ldvec interlock0, s0 <- __a, 0, 0, 0, spt, spf, spf, spf, "
                  "0, 0, 8, 1;",
                  {0, 0},
                  {2, 4}},
        SheetCase{"Commit",
                  "commit <- __a, 0, 0, 0, spt, spf, spf, spf;",
                  {0, 0},
                  {0, 0}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(SheetGeneratorSetupTest, ScalesUnlessAskedForPlainElements) {
  const SheetGeneratorRegisters up = Get(Load("__up", "0, 0, 4, 4, 0, 0"));
  EXPECT_EQ(up.x_upsample, 1);
  EXPECT_EQ(up.x_scale_whole, 2);
  EXPECT_EQ(up.y_upsample, 0);
  const SheetGeneratorRegisters down = Get(Load("__down", "0, 0, 4, 4, 0, 0"));
  EXPECT_EQ(down.x_scale_whole, 2);
  EXPECT_EQ(down.y_scale_whole, 3);
  // The output st0 is a scalar, so the scales of 2 and 3 that __down had above are not applied.
  const SheetGeneratorRegisters scalar =
      Get("ldsheet interlock0, st0 <- __down, 0, 0, 0, spt, spf, spf, spf, 0, "
          "0, 1, 1, 0, 0;");
  EXPECT_EQ(scalar.mode, 3);
  EXPECT_EQ(scalar.x_scale_whole, 1);
  EXPECT_EQ(scalar.y_scale_whole, 1);
}

TEST(SheetGeneratorSetupTest, TellsDirectionAndPointers) {
  const SheetGeneratorRegisters load = Get(Load("__a", "0, 0, 4, 4, 0, 0"));
  EXPECT_TRUE(load.IsLoad());
  // A constant flag sets the preserve bit; the update itself then tells true from false.
  EXPECT_EQ(load.preserve_ptr_y, 1);
  EXPECT_NE(load.update_ptr_y, 0);
  EXPECT_EQ(load.update_ptr_x, 0);
  EXPECT_TRUE(Get("commit <- __a, 0, 0, 0, spt, spf, spf, spf;").IsStore());
}

TEST(SheetGeneratorSetupTest, UsesWhatTheProcessorHas) {
  StencilProcessorDescription processor;
  processor.padding_supported = processor.lbp_spanning_supported = true;
  processor.isa_version = IsaVersion::BORVELL;
  const std::string code = Load("__up", "0, 0, 5, 5, 0, 0");
  // A processor without padding and spanning keeps the widest limit, whereas one with them gets 0
  // until the buffer has its place.
  EXPECT_EQ(Get(code).x_abstract_max, 32767);
  EXPECT_EQ(Get(code, processor).x_abstract_max, 0);
  // This processor can load parts of elements, so 5 columns are not rounded up to 6 as in the case
  // RoundedUp.
  EXPECT_EQ(Get(code, processor).x_size, 5);

  const auto program = ReadTransfer(code);
  // An allocated buffer supplies the limits from its address, so the 0 from above gives way to 99.
  program->FindBuffer("__up")->line_buffer.address = {3, 2,  1,  0,
                                                      0, {}, -8, 99};
  const SheetGeneratorRegisters registers =
      GetSheetGeneratorRegisters(processor, *program->LastInstruction());
  EXPECT_EQ(registers.lbp_id, 3);
  EXPECT_EQ(registers.x_abstract_max, 99);
}

TEST(SheetGeneratorSetupTest, RefusesWhatDoesNotFit) {
  EXPECT_DEATH(Get(Load("__a", "0, 0, 21, 4, 0, 0")), "x_size <= ");
  // Raw, because a plain store of 21 rows would be cut to 16 and pass.
  EXPECT_DEATH(Get(Store("0, 0, 4, 21, 0, 0", ".raw")), "y_size <= ");
  // A width of 6 cannot be split into four rows.
  EXPECT_DEATH(Get("ldvec interlock0, s0 <- __a, 0, 0, 0, spt, spf, spf, spf, "
                   "0, 0, 6, 1;"),
               "0 == a % b");
  EXPECT_DEATH(Get("nop;"), "Unimplemented code nop");
}

}  // namespace
}  // namespace korvane::translation
