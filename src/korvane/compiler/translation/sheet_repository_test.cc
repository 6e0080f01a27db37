/*
 * Checks where SheetRepository begins a buffer's sheets, when it loads or assembles them and how
 * it tells their keys apart. The tests read short programs in text form, ask for a sheet and look
 * at the instruction that produces it or count the loads that the program gained. They use the
 * default processor description, so the expected sizes depend on it.
 */
#include "korvane/compiler/translation/sheet_repository.h"

#include <map>
#include <memory>
#include <sstream>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

// The buffer is the only one declared, so GetAxes(0) and a SheetKey with its default buffer both
// mean __in.
std::unique_ptr<Program> ReadWithBuffer(const std::string& buffer,
                                        const std::string& code) {
  return ReadCode(".buffer __in " + buffer + " 0 1 16\n" + code);
}

constexpr char kNeighbours[] =
    "IN[0].b16 1/1:1/1 [-1..1][-1..1][0..0][0..-1][0..-1]";

struct GeometryCase {
  const char* buffer;
  SheetAxis x;
  SheetAxis y;
};

// The reach is left out, as the expected axes don't set it.
void ExpectEqual(const SheetAxis& actual, const SheetAxis& expected) {
  EXPECT_EQ(actual.size, expected.size);
  EXPECT_EQ(actual.grid, expected.grid);
  EXPECT_EQ(actual.phase, expected.phase);
  EXPECT_EQ(actual.limit, expected.limit);
}

TEST(SheetRepositoryTest, BuffersSayWhereSheetsBegin) {
  // For inputs, the limit of the rows grows with their offsets: 16 + 2 = 18 for -1..1 and 16 + 8 =
  // 24 for -4..4. A phase of 1 puts the grid on offset 0, which lies one element behind the first
  // one used, -1.
  const GeometryCase kCases[] = {
      {kNeighbours, {16, 16, 0, 34}, {20, 1, 0, 18}},
      // Nothing but the sheet itself.
      {"IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1]",
       {16, 16, 0, 16},
       {16, 1, 0, 16}},
      // More rows than the halo has.
      {"IN[0].b16 1/1:1/1 [0..0][-4..4][0..0][0..-1][0..-1]",
       {16, 16, 0, 16},
       {16, 16, 0, 24}},
      {"ACCUM[0].b16 1/1:1/1 [-1..1][-1..1][0..0][0..0][0..0]",
       {16, 16, 1, 17},
       {16, 16, 1, 17}}};
  for (const GeometryCase& c : kCases) {
    SCOPED_TRACE(c.buffer);
    const auto program = ReadWithBuffer(c.buffer, "");
    const SheetRepository sheets(program.get(), StencilProcessorDescription());
    ExpectEqual(sheets.GetAxes(0).x, c.x);
    ExpectEqual(sheets.GetAxes(0).y, c.y);
  }
}

int Count(const Program& program, Opcode opcode) {
  int count = 0;
  for (const Instruction* instruction : program.instructions()) {
    count += instruction->Opcode() == opcode ? 1 : 0;
  }
  return count;
}

TEST(SheetRepositoryTest, OneLoadIsEnoughWithoutNeighbours) {
  const auto program =
      ReadWithBuffer("IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1]",
                     "input t0 <- __in[x][y][0]; terminate;");
  SheetRepository sheets(program.get(), StencilProcessorDescription());
  Instruction* const input = program->FirstInstruction();
  // The only offset is 0, which is on the grid, so the sheet is the stall's output and nothing is
  // assembled.
  const Sheet& sheet = sheets.GetSheet(input, SheetKeyOfInput(input));
  ASSERT_EQ(sheet.size(), 1u);
  EXPECT_EQ(sheet[0]->producer()->Opcode(), OPCODE_stall);
  EXPECT_EQ(Count(*program, OPCODE_ldsheet), 1);
}

TEST(SheetRepositoryTest, SheetsBetweenTheGridAreAssembledOnce) {
  const auto program =
      ReadWithBuffer(kNeighbours, "input t0 <- __in[x][y][0]; terminate;");
  SheetRepository sheets(program.get(), StencilProcessorDescription());
  Instruction* const input = program->FirstInstruction();
  const Sheet& sheet = sheets.GetSheet(input, SheetKeyOfInput(input));
  ASSERT_EQ(sheet.size(), 1u);
  const Instruction* const assemble = sheet[0]->producer();
  EXPECT_EQ(assemble->Opcode(), OPCODE_assemble);
  // Keys count from the first offset used, -1, so the position itself has column 1. That lies
  // between the sheets at 0 and 16.
  EXPECT_EQ(assemble->ReadConstantInput(0), 1);
  // The rows fit into one sheet with its halo, the columns need a second one.
  EXPECT_EQ(assemble->ReadConstantInput(2), 0);
  EXPECT_EQ(assemble->Input(6)->ConstantType(), OPERAND_CONSTANT_Null);
  EXPECT_EQ(CollectSheetStalls(sheet).size(), 2u);

  // Asking again gives the same object and adds no load.
  EXPECT_EQ(&sheets.GetSheet(input, SheetKeyOfInput(input)), &sheet);
  EXPECT_EQ(Count(*program, OPCODE_ldsheet), 2);
}

TEST(SheetRepositoryTest, HalosThatReachAThirdSheetAreLoaded) {
  const auto program =
      ReadWithBuffer("IN[0].b16 1/1:1/1 [-16..16][0..4][0..0][0..-1][0..-1]",
                     "input t0 <- __in[x][y][0]; terminate;");
  SheetRepository sheets(program.get(), StencilProcessorDescription());
  // Sheets at columns 0 and 16 end before column 32. From column 12 that leaves 20 columns, enough
  // for the lanes and their halo; from 13 it leaves 19, and the sheet is loaded where it lies.
  for (const auto& [column, opcode] : std::map<int, Opcode>{
           {12, OPCODE_assemble}, {13, OPCODE_stall}, {15, OPCODE_stall}}) {
    SheetKey key;
    key.x.offset = column;
    const Sheet& sheet = sheets.GetSheet(program->LastInstruction(), key);
    EXPECT_EQ(sheet[0]->producer()->Opcode(), opcode) << column;
  }
}

TEST(SheetRepositoryTest, TransfersOfTheProgramAreKnown) {
  const auto program = ReadWithBuffer(kNeighbours, R"(
ldsheet interlock5, s2 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall s2 <- interlock5, s2;
ldsheet interlock6, s3 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall s3 <- interlock6, s3;
terminate;
)");
  SheetRepository sheets(program.get(), StencilProcessorDescription());
  sheets.Rebuild(/*includes_stores=*/true);
  const Instruction* const load = program->FirstInstruction();
  SheetKey key;
  // Keys compare operands, so the bases have to be the load's own.
  key.x.base = load->Input(1);
  key.y.base = load->Input(2);
  key.index.scale = 0;
  key.index = DecomposeScaledOffsetOperand(load->Input(3));
  const Sheet* const sheet = sheets.FindSheet(key);
  ASSERT_NE(sheet, nullptr);
  EXPECT_EQ(sheet->front()->ToString(), "s3") << "The later one counts";
  // FindSheet doesn't load or assemble, so one column further there is nothing.
  key.x.offset = 1;
  EXPECT_EQ(sheets.FindSheet(key), nullptr);
  std::ostringstream text;
  text << key;
  EXPECT_EQ(text.str(), "[0:x sx+1,y sy+0,idx 0]");
}

// One name can stand for several values.
TEST(SheetRepositoryTest, BasesAreOperandsNotNames) {
  const auto program = ReadWithBuffer(
      kNeighbours,
      "add st0 <- sx, 1; add st1 <- st0, st0; add st0 <- sx, 2; add st2 <- "
      "st0, st0; terminate;");
  const auto& code = program->instructions();
  SheetKey a, b;
  // The first and third instructions both write st0, one with sx + 1 and the other with sx + 2. If
  // names were compared, neither key would be less, and a map would take them for one.
  a.index.base = code.front()->Output(0);
  b.index.base = (*std::next(code.begin(), 2))->Output(0);
  EXPECT_EQ(a.index.base->ToString(), b.index.base->ToString());
  EXPECT_TRUE(a < b);
  EXPECT_FALSE(b < a);
}

}  // namespace
}  // namespace korvane::translation
