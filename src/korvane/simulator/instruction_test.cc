/*
 * Runs small programs on a simulated processor and looks at what they leave behind. Lane tests
 * read t9 in every lane, course tests read st9 after loops, branches and waiting, and the
 * remaining tests observe the accumulator, the I/O model, the interrupt callback or the printed
 * text. Most programs go through ReadInstructions, whose preamble declares the buffers and puts a
 * number for each lane into t0, so that an expected value tells which lane it came from.
 */
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/simulator/lane_processor.h"

// What instructions do to lanes, memories and the world around the processor.
namespace korvane {
namespace {

using testing::ElementsAre;

// Gives buffers numbers, and t0 the number of the lane.
constexpr char kPreamble[] =
    R"(.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __sums ACCUM[0].b16 1/2:1/2 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __shared GROUP_LOCAL[0].b16 1/1:1/1 [0..0][0..0][0..9][0..-1][0..-1] 0 10 16
.buffer __words GROUP_LOCAL[1].b16 1/1:1/1 [0..0][0..0][0..9][0..-1][0..-1] 0 10 16
mad t0 <- ly, 4, lx;
)";

// Puts the preamble in front and the end behind, so the code comes without its last semicolon. t0
// is ly * 4 + lx however many lanes there are: four lanes in a row count on without a gap, but 2 x
// 2 lanes hold 0, 1, 4 and 5.
std::unique_ptr<Program> ReadInstructions(const std::string& code) {
  return ReadCode(kPreamble + code + "; terminate;");
}

// --- Lanes

struct LaneCase {
  // Used as the name of the test, so it must be unique within its suite.
  const char* name;
  const char* code;
  // t9 in 4 x 2 lanes, row by row.
  std::vector<int64_t> expected;
};

class LaneTest : public testing::TestWithParam<LaneCase> {};

TEST_P(LaneTest, GetsItsValue) {
  ProcessorConfig config = LaneProcessor::ConfigForLanes(4, 2);
  // The halo gives the sheet registers values beyond the edge, which SecondShiftSeesTheHalo and
  // Assemble rely on.
  config.halo_x = config.halo_y = 4;
  // Groups of 2 x 2 split the lanes in two: 0, 1, 4, 5 and 2, 3, 6, 7. The results for shared
  // memory and share_group follow from this.
  config.lane_group_width = config.lane_group_height = 2;
  LaneProcessor processor(config);
  const auto program = ReadInstructions(GetParam().code);
  ASSERT_EQ(processor.Run(program.get()), util::OkStatus());
  std::vector<int64_t> values;
  for (int32_t y = 0; y < 2; ++y) {
    // x runs in the inner loop, so lane x, y lands at y * 4 + x, in the order of the expected
    // lists.
    for (int32_t x = 0; x < 4; ++x) {
      values.push_back(
          processor.GetMemory(OPERAND_REGISTER_Temp)->Read(9, x, y, "test"));
    }
  }
  EXPECT_EQ(values, GetParam().expected);
}

std::string NameOf(const testing::TestParamInfo<LaneCase>& info) {
  return info.param.name;
}

// A shift of 1 fetches from the right. Temporary registers wrap around within the row, so lane 3
// gets 0, while sheet registers go on into the halo: two shifts by -1 bring x = -2 to lane 0.
// Butterfly fetches from two lanes away and negates in lanes 2 and 3. A masked lane gets the last
// operand, here 9, or keeps its old value, 8, if there is none. Assemble reads from the fourth
// lane of s0 on into s1: 3, 100, 101, 102.
INSTANTIATE_TEST_SUITE_P(
    Exchange, LaneTest,
    testing::Values(
        LaneCase{"Shift", "shift t9 <- t0, 1, 0", {1, 2, 3, 0, 5, 6, 7, 4}},
        LaneCase{"ShiftInPlace",
                 "shift t0 <- t0, -1, 0; mov t9 <- t0",
                 {3, 0, 1, 2, 7, 4, 5, 6}},
        LaneCase{"SecondShiftSeesTheHalo",
                 "copy.s s0 <- x; shift s1 <- s0, -1, 0; "
                 "shift s2 <- s1, -1, 0; copy.s t9 <- s2",
                 {-2, -1, 0, 1, -2, -1, 0, 1}},
        LaneCase{
            "NeighbourAbove", "rdny t9 <- t0, 15", {4, 5, 6, 7, 0, 1, 2, 3}},
        LaneCase{"MaskedNeighbour",
                 "rdnxyi t9 <- t0, 47, 9",
                 {9, 9, 1, 2, 9, 9, 5, 6}},
        LaneCase{"MaskedNeighbourOrSame",
                 "mov t9 <- 8; rdnxyi t9 <- t0, 47",
                 {8, 8, 1, 2, 8, 8, 5, 6}},
        LaneCase{
            "Group", "share_group t9 <- t0, 1, 0", {1, 1, 3, 3, 1, 1, 3, 3}},
        LaneCase{"Broadcast",
                 "broadcast t9 <- t0, 1, 0, 2, 1",
                 {1, 1, 3, 3, 5, 5, 7, 7}},
        LaneCase{"Butterfly",
                 "butterfly.s t9 <- t0, 1, 0, 1",
                 {2, 3, 0, -1, 6, 7, -4, -5}},
        LaneCase{"Compact", "compact t9 <- t0, 2, 1", {0, 2, 0, 2, 4, 6, 4, 6}},
        LaneCase{"Expand", "expand t9 <- t0, 2, 1", {0, 0, 1, 1, 4, 4, 5, 5}},
        LaneCase{
            "Assemble",
            "makehalo s0 <- t0, 0; add t1 <- t0, 100; "
            "makehalo s1 <- t1, 0; assemble t9 <- 3, 4, 0, 2, s0, s1, s0, s1",
            {3, 100, 101, 102, 7, 104, 105, 106}}),
    NameOf);

// Place holds y plus 256 times x, so lane 1, 1 reads 257. In Votes only lane 7 fails t0 < 7: not
// all agree, which selects 20, but some do, which adds 1.
INSTANTIATE_TEST_SUITE_P(
    Status, LaneTest,
    testing::Values(
        LaneCase{"Quadrant",
                 "quadrant t9 <- 34, 10",
                 {10, 10, 11, 11, 12, 12, 13, 13}},
        LaneCase{
            "Place", "rdstat t9 <- 2", {0, 256, 512, 768, 1, 257, 513, 769}},
        LaneCase{"Votes",
                 "slt p0 <- t0, 7; voteand sp0 <- p0; voteor sp1 <- p0; "
                 "sel st0 <- sp0, 10, 20; sel st1 <- sp1, 1, 2; "
                 "add t9 <- st0, st1",
                 std::vector<int64_t>(8, 21)}),
    NameOf);

// Mask bits count through 2 x 2 lanes row by row: 6 selects the upper right and lower left one,
// and 9 the other two. Group addresses run over the words of its lanes: lanes 2, 3, 6, 7 store
// their numbers at 0 to 3, so lane 2, asking for 2, reads 6. In SharedSum each group counts up
// from 10 on its own, column by column: lanes 0, 4, 1, 5 get 11, 12, 13, 14.
INSTANTIATE_TEST_SUITE_P(
    Memory, LaneTest,
    testing::Values(
        LaneCase{"Scalar",
                 "stw 5 <- 7, 8; stu 6 <- 9; ldw st0, st1 <- 5; "
                 "ldu st2, st3 <- 5; mad st4 <- st2, 10, st3; "
                 "mad st4 <- st0, 100, st4; mov t9 <- st4",
                 std::vector<int64_t>(8, 789)},
        LaneCase{"Lane", "stp 5 <- t0; ldp t9 <- 5", {0, 1, 2, 3, 4, 5, 6, 7}},
        LaneCase{"MaskedLane",
                 "stp 5 <- t0; ldpm t9 <- 99, 6, 5",
                 {99, 1, 99, 3, 4, 99, 6, 99}},
        // The first load leaves lanes without a value.
        LaneCase{"MaskedLaneInPlace",
                 "stp 5 <- t0; ldpm t9 <- t9, 6, 5; ldpm t9 <- t9, 9, 5",
                 {0, 1, 2, 3, 4, 5, 6, 7}},
        LaneCase{"WordsOfAGroup",
                 "stp 0 <- t0; stp 1 <- 50; and t1 <- t0, 3; ldd t9 <- t1",
                 {0, 1, 6, 7, 0, 1, 6, 7}},
        LaneCase{"ElementOfAVector",
                 "vldpm t9 <- 99, 3, 4, 2, t0, 7, 8",
                 {8, 8, 8, 8, 99, 99, 99, 99}},
        LaneCase{"StoreIntoAVector",
                 "vstpm t1, t9 <- 15, 2, 5, 2, t0, t0; add t9 <- t1, t9",
                 {5, 6, 7, 8, 9, 10, 11, 12}},
        LaneCase{"SharedBuffer",
                 "store __words, 1 <- t0; and t1 <- t0, 3; add t1 <- t1, 4; "
                 "load.shared t9 <- __words, t1",
                 {0, 1, 6, 7, 0, 1, 6, 7}},
        LaneCase{"SharedSum",
                 "store __words, 0 <- 10; daadd t9, __words, 0 <- 1",
                 {11, 13, 11, 13, 12, 14, 12, 14}}),
    NameOf);

TEST(InstructionTest, LanesOfACellAddUp) {
  LaneProcessor processor(LaneProcessor::ConfigForLanes(4, 4));
  // Halving x and y sends each 2 x 2 block to one cell. The first collects lanes 0, 1, 4 and 5,
  // which makes 10.
  const auto program = ReadInstructions("aadd __sums[x/2][y/2][0] <- t0");
  ASSERT_EQ(processor.Run(program.get()), util::OkStatus());
  std::vector<int64_t> sums;
  for (const auto& [place, value] :
       processor.GetDataMemory(DATA_MEMORY_ACCUMULATOR)->Contents()) {
    sums.push_back(value);
  }
  // The order matters: cells are expected row by row.
  EXPECT_THAT(sums, ElementsAre(10, 18, 42, 50));
}

// --- The course of the program

struct CourseCase {
  const char* name;
  const char* code;
  // The value of st9 at the end, the only register that is compared.
  int64_t st9;
};

class CourseTest : public testing::TestWithParam<CourseCase> {};

TEST_P(CourseTest, LeadsToTheResult) {
  LaneProcessor processor(LaneProcessor::ConfigForLanes(2, 2));
  // Three looks at an interlock find it closed.
  int looks = 0;
  // The source answers in place of stored values and counts how often it is asked, so the
  // interlock opens on the fourth look without any transfer.
  processor.GetMemory(OPERAND_REGISTER_Interlock)
      ->set_source([&looks](const auto&) { return ++looks <= 3; });
  // No preamble here: these programs have no buffers and no t0, and bring their own terminate.
  const auto program = ReadCode(GetParam().code);
  ASSERT_EQ(processor.Run(program.get(), 1000), util::OkStatus());
  EXPECT_EQ(
      processor.GetMemory(OPERAND_REGISTER_ScalarTemp)->Read(9, 0, 0, "test"),
      GetParam().st9);
}

// Three outer passes with two inner ones each add 1 six times, which works only if the inner
// counter starts from 0 again. In LoopsExchangeValues, three swaps of 10 and 20 leave 20 in front.
// The image loop visits 0, 16 and 32 and stops before 48. A false if hands on the 5 it was given.
// The branch target counts instructions from 0, so 4 is the add: the stall and the set to 5 are
// jumped over, and 0 + 1 remains.
INSTANTIATE_TEST_SUITE_P(
    Program, CourseTest,
    testing::Values(
        CourseCase{"InnerLoopsBeginAnew",
                   R"(loop handle0, st0, null, null, st1 <- null, 0, 3, 1, 0;
  loop handle1, st2, null, null, st3 <- null, 0, 2, 1, st1;
    add st4 <- st3, 1;
  endloop null, st5, null, null, st6 <- handle1, st2, 2, 1, st4;
endloop null, st7, null, null, st9 <- handle0, st0, 3, 1, st6;
terminate;)",
                   6},
        CourseCase{
            "LoopsExchangeValues",
            R"(loop handle0, st0, null, null, st1, st2 <- null, 0, 3, 1, 10, 20;
endloop null, st3, null, null, st9, st5 <- handle0, st0, 3, 1, st2, st1;
terminate;)",
            20},
        CourseCase{"ImageLoopsMove",
                   R"(loop handle0, sx, null, null <- null, 0, 48, 16;
  mov st9 <- sx;
endloop null, sx, null, null <- handle0, sx, 48, 16;
terminate;)",
                   32},
        CourseCase{"IfHolds",
                   R"(if handle0, null, st1 <- null, spt, 5;
  add st2 <- st1, 1;
endif null, null, st9 <- handle0, null, st2;
terminate;)",
                   6},
        CourseCase{"IfDoesNotHold",
                   R"(if handle0, null, st1 <- null, spf, 5;
  add st2 <- st1, 1;
endif null, null, st9 <- handle0, null, st2;
terminate;)",
                   5},
        CourseCase{"BlockIsSkipped",
                   R"(set st9 <- 1;
block_start handle0 <- null, spt;
  set st9 <- 2;
block_end <- handle0, spf;
terminate;)",
                   1},
        CourseCase{"StallBehindABranch",
                   R"(set st9 <- 0;
branch <- spt, 4;
stall <- interlock0;
set st9 <- 5;
add st9 <- st9, 1;
terminate;)",
                   1}),
    [](const auto& info) { return std::string(info.param.name); });

// The bar joins the add and the stall into one instruction word. While the interlock is closed,
// neither may take effect: an add repeated at each of the three closed looks would leave 4 in st9
// instead of 1.
TEST(InstructionTest, AWordWaitsAsAWhole) {
  LaneProcessor processor(LaneProcessor::ConfigForLanes(2, 2));
  int looks = 0;
  processor.GetMemory(OPERAND_REGISTER_Interlock)
      ->set_source([&looks](const auto&) { return ++looks <= 3; });
  // Parsed from a whole program text with its header, since the word must be written with the bar.
  const auto program = *ParseProgramFromString(
      "[test]\n!pisa\nset st9 <- 0;\n"
      "add st9 <- st9, 1 | stall <- interlock0;\nterminate;\n");
  ASSERT_EQ(processor.Run(program.get(), 1000), util::OkStatus());
  EXPECT_EQ(
      processor.GetMemory(OPERAND_REGISTER_ScalarTemp)->Read(9, 0, 0, "test"),
      1);
}

// --- What is around the processor

TEST(InstructionTest, TransfersAskTheIoModel) {
  // The same program runs twice, first without an I/O model, where transfers must not make the run
  // fail, and then with a recorder that keeps every request.
  LaneProcessor processor(LaneProcessor::ConfigForLanes(2, 2));
  const auto program = ReadInstructions(R"(
ldsheet.raw interlock0, s0, s1 <- __in, -2, 3, 1, spt, spt, spf, spf, 1, 0, 20, 18, 2, 4;
ldsheet interlock0, s0 <- __in, 0, 0, 0, spf, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldvec interlock0, st0, st1 <- __in, 32, 1, 0, spt;
commit interlock0 <- __in, 4, 5, 0, spt, spf, spt, spf)");
  processor.set_io_model(nullptr);
  ASSERT_EQ(processor.Run(program.get()), util::OkStatus()) << "No model";

  IoRecorder recorder;
  processor.set_io_model(&recorder);
  ASSERT_EQ(processor.Run(program.get()), util::OkStatus());
  // Stops here on a wrong count, as the lines below index the requests. The second ldsheet has spf
  // as its enabling predicate and must not ask for anything.
  ASSERT_EQ(recorder.requests.size(), 3u) << "One is disabled";
  const IoRequest& sheet = recorder.requests[0];
  EXPECT_EQ(sheet.type, IoRequest::kLoad);
  EXPECT_EQ(sheet.buffer, program->FindBuffer("__in"));
  EXPECT_EQ(sheet.registers.size(), 2u);
  // The last two operands, 2 and 4, arrive with their signs turned.
  EXPECT_THAT((std::vector<int64_t>{sheet.x, sheet.y, sheet.z, sheet.skip_x,
                                    sheet.width, sheet.height, sheet.shift_x,
                                    sheet.shift_y}),
              ElementsAre(-2, 3, 1, 1, 20, 18, -2, -4));
  // The enabling predicate is not among the flags: of spt, spt, spf, the second is flag 0 and the
  // third is flag 1.
  EXPECT_TRUE(sheet.flags.raw && sheet.flags.flag[0] && !sheet.flags.flag[1]);

  const IoRequest& vector = recorder.requests[1];
  // A vector load is passed on as an area of the buffer: the operands 32 and 1 become a 4 x 4 area
  // at 8, 4.
  EXPECT_THAT(
      (std::vector<int64_t>{vector.x, vector.y, vector.width, vector.height}),
      ElementsAre(8, 4, 4, 4));
  EXPECT_EQ(recorder.requests[2].type, IoRequest::kCommit);
  EXPECT_TRUE(recorder.requests[2].flags.flag[1]);
}

TEST(InstructionTest, InterruptsReachTheHost) {
  LaneProcessor processor(LaneProcessor::ConfigForLanes(2, 2));
  std::vector<int32_t> values;
  processor.set_interrupt_callback(
      [&values](int32_t value) { values.push_back(value); });
  // The first operand decides whether the interrupt happens, so 7 must not arrive.
  const auto program =
      ReadCode("interrupt <- spf, 7; interrupt <- spt, 8; terminate;");
  ASSERT_EQ(processor.Run(program.get()), util::OkStatus());
  EXPECT_THAT(values, ElementsAre(8));
}

struct DumpCase {
  const char* name;
  const char* code;
  // The whole output, compared exactly, including spaces and line ends.
  const char* text;
};

class DumpTest : public testing::TestWithParam<DumpCase> {};

TEST_P(DumpTest, Prints) {
  LaneProcessor processor(LaneProcessor::ConfigForLanes(2, 2));
  const auto program = ReadInstructions(GetParam().code);
  ASSERT_EQ(processor.Run(program.get()), util::OkStatus());
  EXPECT_EQ(processor.printed(), GetParam().text);
}

// Lanes print as rows of hexadecimal numbers, while a scalar such as 255 prints once. With 2 x 2
// lanes, t0 is 0, 1, 4 and 5, so t0 = 4 holds only in the lower left lane and dots stand for the
// others. No lane holds 9, and then not even an empty line is printed.
INSTANTIATE_TEST_SUITE_P(
    Instruction, DumpTest,
    testing::Values(
        DumpCase{"TextAndLanes", "dump <- \"t0: \", t0, 255",
                 "t0: \n0000 0001\n0004 0005\n00ff\n"},
        DumpCase{"OnlySomeLanes", "seq p0 <- t0, 4; dumpc <- p0, t0",
                 "\n.... ....\n0004 ....\n"},
        DumpCase{"NoLanes", "seq p0 <- t0, 9; dumpc <- p0, t0", ""},
        DumpCase{"PairsOfRegisters", "dump32 <- 1, 2, t0",
                 "00020001\n\n00000000 00000001\n00000004 00000005\n"},
        DumpCase{"SoftwareFloats", "dumpswfp <- 127, 24576", "  1.50\n"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane
