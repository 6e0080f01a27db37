/*
 * Checks the arithmetic of buffers, the limits found for run-time scales, and how a Program keeps
 * its table of buffers. The buffer tests set fields directly and mostly skip Init, so offsets stay
 * as written. The scale tests parse short programs and bind the result of the last instruction,
 * and the table tests look only at what Program reports after buffers, mappings or instructions
 * are added.
 */
#include "korvane/compiler/representation/program_buffer.h"

#include <sstream>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;

// The other fields keep their defaults, which pass Validate: ratio 1/1, offsets 0..0 and 16 bits.
ProgramBuffer MakeBuffer(const char* name, ProgramBufferType type) {
  ProgramBuffer buffer;
  buffer.name = name;
  buffer.type = type;
  return buffer;
}

TEST(ProgramBufferTest, InitAlignsOffsetsToDivisors) {
  ProgramBuffer buffer = MakeBuffer("__in", IO_INPUT);
  buffer.x.divisor = 4;
  buffer.x.min_offset = -3;
  buffer.x.max_offset = 5;
  buffer.min_z = 2;
  buffer.max_z = 5;
  buffer.Init();
  EXPECT_EQ(buffer.x.min_offset, -4);
  EXPECT_EQ(buffer.x.max_offset, 8);
  EXPECT_EQ(buffer.min_z, 0);
}

// The name becomes part of the test's name, so it must be unique and hold only letters, digits or
// underscores. spoil is a plain function pointer, so its lambdas can't capture anything.
struct InvalidCase {
  const char* name;
  void (*spoil)(ProgramBuffer* buffer);
};

class InvalidBufferTest : public testing::TestWithParam<InvalidCase> {};

// The buffer is valid at first, so the refusal can only come from what spoil changed.
TEST_P(InvalidBufferTest, IsRefused) {
  ProgramBuffer buffer = MakeBuffer("__in", IO_INPUT);
  EXPECT_TRUE(buffer.Validate().ok());
  GetParam().spoil(&buffer);
  EXPECT_FALSE(buffer.Validate().ok());
}

INSTANTIATE_TEST_SUITE_P(
    ProgramBuffer, InvalidBufferTest,
    testing::Values(
        InvalidCase{"NoName", [](ProgramBuffer* b) { b->name.clear(); }},
        InvalidCase{"ZeroScale", [](ProgramBuffer* b) { b->y.scale = 0; }},
        InvalidCase{"NegativeDivisor",
                    [](ProgramBuffer* b) { b->x.divisor = -1; }},
        InvalidCase{"OffsetsSwapped",
                    [](ProgramBuffer* b) { b->x.min_offset = 1; }},
        InvalidCase{"BrokenWriteOffsets",
                    [](ProgramBuffer* b) {
                      // An end of -1 would be a valid empty range; -2 is the first that is
                      // refused.
                      b->y.write_offsets = {0, -2};
                    }},
        InvalidCase{"BrokenComponents", [](ProgramBuffer* b) { b->min_z = 2; }},
        InvalidCase{"NoBits", [](ProgramBuffer* b) { b->element_width = 0; }}),
    [](const auto& info) { return std::string(info.param.name); });

// At 2/1, positions 0..7 reach from 0 - 1 = -1 to 14 + 1 = 15. At 1/2, the last one reaches (7 +
// 1) / 2 = 4.
TEST(ProgramBufferTest, AccessesWhatItsPositionsReach) {
  ProgramBuffer buffer = MakeBuffer("__in", IO_INPUT);
  buffer.x.scale = 2;
  buffer.x.min_offset = -1;
  buffer.x.max_offset = 1;
  EXPECT_EQ(buffer.AccessedRegionForImage(8, 1),
            (base::ImageRegion{-1, 15, 0, 0}));

  buffer.x = {};
  buffer.x.divisor = 2;
  buffer.x.max_offset = 1;
  EXPECT_EQ(buffer.AccessedRegionForImage(8, 1),
            (base::ImageRegion{0, 4, 0, 0}));
}

// Negative elements matter, as division that rounds towards zero would put element -1 at position
// 0. For elements -1..3, the positions are -1..1, and these write -3..5.
TEST(ProgramBufferTest, PositionsCoverTheElementsTheyAreAskedFor) {
  ProgramBuffer buffer = MakeBuffer("__out", IO_OUTPUT);
  buffer.x.scale = 3;
  for (int first = -7; first < 7; ++first) {
    for (int last = first; last < 7; ++last) {
      const base::ImageRegion elements = {first, last, 0, 0};
      EXPECT_TRUE(
          buffer.WrittenRegion(buffer.IterationRangeForWrittenRegion(elements))
              .DoesInclude(elements))
          << elements;
    }
  }
}

TEST(ProgramBufferTest, ElementsLieInBlocks) {
  ProgramBuffer buffer = MakeBuffer("__table", IO_LOCAL);
  buffer.x.scale = 4;
  buffer.x.min_offset = -4;
  buffer.x.max_offset = 7;
  buffer.y.scale = 2;
  buffer.max_z = 1;
  buffer.address = 100;
  // dx is 5 and dy is 3, so column, row and both blocks are 1. The address is 100 + (1 * 2 + 1) *
  // 4 + 1 = 113.
  const ProgramBuffer::ElementPlace place = buffer.ElementAddress(1, 3, 1);
  EXPECT_EQ(place.address, 113);
  EXPECT_EQ(place.block_x, 1);
  EXPECT_EQ(place.block_y, 1);
  // One element before the window, dx is -1, which belongs to block -1 and not to block 0.
  EXPECT_EQ(buffer.ElementAddress(-5, 0, 0).block_x, -1);
  EXPECT_EQ(buffer.LinearIndex(-3, 0, 1), 12 + 1);
  EXPECT_DEATH(buffer.LinearIndex(8, 0, 0), "max_offset");
}

TEST(ProgramBufferTest, MergingAnInputWithAnOutputMakesAnAccumulator) {
  ProgramBuffer buffer = MakeBuffer("__b", IO_INPUT);
  ProgramBuffer output = MakeBuffer("__b", IO_OUTPUT);
  output.x.max_offset = 3;
  buffer.Merge(output);
  EXPECT_EQ(buffer.type, IO_ACCUMULATOR);
  EXPECT_EQ(buffer.x.max_offset, 3);
  // The buffer is already an accumulator from the first merge, so the message starts from type 4.
  EXPECT_DEATH(buffer.Merge(MakeBuffer("__b", IO_LUT)),
               "Invalid type change from 4 to 2, __b ACCUM");
}

TEST(ProgramBufferTest, PrintsItsDeclaration) {
  ProgramBuffer buffer = MakeBuffer("__in", IO_INPUT);
  buffer.element = InstructionModifiers::Unsigned16();
  buffer.type_index = 0;
  buffer.x.scale = 2;
  buffer.x.max_offset = 1;
  std::ostringstream text;
  text << buffer;
  EXPECT_EQ(text.str(),
            "__in IN[0].b16 2/1:1/1 [0..1][0..0][0..0][0..-1][0..-1] -1 -1 16");

  // The type has to change first, since SetLutLayout refuses other types. With 4 partitions, the
  // ratios and offsets disappear from the text.
  buffer.type = IO_LUT;
  buffer.SetLutLayout(4, 2);
  text.str("");
  text << buffer;
  EXPECT_EQ(text.str(), "__in LUT[0].b16 [0..0]/4,2 -1 -1 16");
}

// The scale that the last instruction of a program gives.
ScaleFactor BindLast(const std::string& code) {
  const auto program = ReadCode(
      ".buffer __zoom CONST[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] "
      "-1 -1 16\n" +
      code);
  ScaleFactor scale;
  scale.BindProducer(program->LastInstruction());
  return scale;
}

// The later max 2 is tighter than max 1, but the later min 20 is looser than min 16, so the limits
// come from different pairs of clamps.
TEST(ScaleFactorTest, FollowsClampsToTheBufferThatHoldsIt) {
  const ScaleFactor scale = BindLast(
      "ldc st0 <- __zoom, 0; max st1 <- st0, 1; min st2 <- st1, 16;"
      "mov st3 <- st2; max st4 <- st3, 2; min st5 <- st4, 20;");
  EXPECT_TRUE(scale.is_late_bound());
  EXPECT_EQ(scale.buffer_name(), "__zoom");
  // Those that hold for the result.
  EXPECT_EQ(scale.min(), 2);
  EXPECT_EQ(scale.GetMax(), 16);
}

// Else nobody would know how much of an image to load.
TEST(ScaleFactorTest, NeedsBothLimits) {
  // In turn, these lack both limits, the upper one, the lower one, the first word, and a chain
  // without other arithmetic. The failures share one explanation, so one pattern matches them all.
  for (const char* code :
       {"ldc st0 <- __zoom, 0;", "ldc st0 <- __zoom, 0; max st1 <- st0, 1;",
        "ldc st0 <- __zoom, 0; min st1 <- st0, 16;",
        // Whoever lays out the images only reads the first word.
        "ldc st0 <- __zoom, 3; max st1 <- st0, 1; min st2 <- st1, 16;",
        "ldc st0 <- __zoom, 0; add st1 <- st0, 1;"}) {
    EXPECT_DEATH(BindLast(code), "with max and min behind it") << code;
  }
}

TEST(BufferTableTest, BufferSymbolsFollowTheTable) {
  Program program;
  for (const char* name : {"__a", "__b", "__c.ipu_params"}) {
    program.AddBuffer(MakeBuffer(name, IO_CONSTANTS));
  }
  // The later buffers move up, so __b is now at 0 and the parameter buffer at 1. The symbol of a
  // removed buffer goes with it.
  program.RemoveBuffer("__a");
  EXPECT_FALSE(program.HasSymbol("__a"));
  EXPECT_EQ(program.SymbolValue("__b"), 0);
  EXPECT_EQ(program.BufferIndex(program.FindParameterBuffer()), 1);
  program.ClearBuffers();
  EXPECT_FALSE(program.HasSymbol("__b"));
}

TEST(BufferTableTest, LineBuffersReachBuffersBeforeAndAfterThem) {
  Program program;
  LineBufferMapping mapping;
  mapping.address.pool_id = 3;
  program.AddBuffer(MakeBuffer("__a", IO_INPUT));
  // __a is in the table already, while __b is added only after its mapping. __c has no mapping and
  // must stay unallocated.
  for (const char* name : {"__a", "__b"}) {
    mapping.line_buffer_name = name;
    program.AddLineBufferMapping(mapping);
  }
  program.AddBuffer(MakeBuffer("__b", IO_INPUT));
  program.AddBuffer(MakeBuffer("__c", IO_INPUT));
  EXPECT_TRUE(program.FindBuffer("__a")->line_buffer.IsAllocated());
  EXPECT_TRUE(program.FindBuffer("__b")->line_buffer.IsAllocated());
  EXPECT_FALSE(program.FindBuffer("__c")->line_buffer.IsAllocated());
}

TEST(BufferTableTest, InstructionsTellBufferNamesWithoutATable) {
  Program program;
  const auto append = [&program](Opcode opcode, const char* buffer) {
    Instruction* const instruction = CreateInstruction(nullptr, opcode);
    instruction->AddInput(program.GetSymbolOperand(buffer));
    program.AppendInstruction(instruction);
  };
  // No buffer is declared, so the types follow from the opcodes alone. __stored is loaded before
  // it is stored, and the later store still makes it local, while __read is only loaded and counts
  // as constants. The two uses of __stored give one name, hence 4 names from 5 instructions.
  append(OPCODE_load, "__stored");
  append(OPCODE_load, "__read");
  append(OPCODE_store, "__stored");
  append(OPCODE_aadd, "__sum");
  append(OPCODE_daadd, "__shared");
  const auto names = program.GetBufferNamesByType();
  EXPECT_THAT(names[IO_LOCAL], ElementsAre("__stored"));
  EXPECT_THAT(names[IO_BLOCK_CONSTANTS], ElementsAre("__read"));
  EXPECT_THAT(names[IO_ACCUMULATOR], ElementsAre("__sum"));
  EXPECT_THAT(names[IO_GROUP_LOCAL], ElementsAre("__shared"));
  EXPECT_EQ(program.GetBufferNames().size(), 4u);
}

}  // namespace
}  // namespace korvane
