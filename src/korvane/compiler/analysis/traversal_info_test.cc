/*
 * Checks which round of the loop each load and store is counted for, and which elements the
 * accesses to a buffer touch together. A test writes a small program as text, with Load and Store
 * giving the access lines and ReadLoops placing them before, inside or behind the inner loop. It
 * then builds a TraversalInfo from the finished program and compares phases, rounds and regions
 * with fixed numbers. The loops move on by 16, which is also the width of a sheet, so an offset of
 * 16 means one round.
 */
#include "korvane/compiler/analysis/traversal_info.h"

#include <memory>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using base::ImageRegion;
using testing::ElementsAre;
using Phase = TraversalInfo::Phase;

// A load of 16 x 16 elements at x.
std::string Load(const std::string& x, const std::string& y = "sy") {
  // The first of the four flags, spt, makes the access count. The bounds 0, 0, 16, 16 stand for
  // elements 0 to 15 in both directions.
  return "ldsheet interlock5, s2 <- __in, " + x + ", " + y +
         ", 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;\n";
}

std::string Store(const std::string& x) {
  return "stsheet interlock6 <- __out, " + x +
         ", sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, s2;\n";
}

// The texts before and behind stand within the loop over sy, so they run once per turn of it,
// around the whole inner loop. st9 is 0, where sx starts, so code before the loop can use it as
// the x of the first round.
std::unique_ptr<Program> ReadLoops(const std::string& before,
                                   const std::string& inside,
                                   const std::string& behind) {
  return ReadCode(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
mov st8 <- 0;
mov st9 <- 0;
loop handle0, sy, null, null <- null, st8, 32, 16;
)" + before + "loop handle1, sx, null, null <- null, st9, 48, 16;\n" +
                  inside +
                  "endloop null, sx, null, null <- handle1, sx, 48, 16;\n" +
                  behind + R"(
endloop null, sy, null, null <- handle0, sy, 32, 16;
)");
}

struct RoundCase {
  const char* name;
  std::vector<std::string> x;  // Of loads in the loop.
  std::vector<int32_t> iterations;
  std::vector<int32_t> base_iterations;
  ImageRegion region;  // Of all of them.
};

// With st1 = sx + 16 first and sx second, the later load still works for round 0, so both are
// counted for round 0. Seen from there they cover 0 to 15 and 16 to 31. In the other order nothing
// behind st1 holds it back: it keeps round 1, and the region stays 0 to 15.
TEST(TraversalInfoTest, AccessesBelongToTheEarliestRoundBehindThem) {
  const RoundCase kCases[] = {
      {"one", {"sx"}, {0}, {0}, {0, 15, 0, 15}},
      {"shifted", {"st0"}, {0}, {0}, {3, 18, 0, 15}},
      {"next round", {"st1"}, {1}, {1}, {0, 15, 0, 15}},
      {"next round first", {"st1", "sx"}, {1, 0}, {0, 0}, {0, 31, 0, 15}},
      {"next round last", {"sx", "st1"}, {0, 1}, {0, 1}, {0, 15, 0, 15}}};
  for (const RoundCase& c : kCases) {
    SCOPED_TRACE(c.name);
    // An offset of 3 is less than a step, so st0 leaves the round at 0 and moves the region to 3
    // to 18.
    std::string code = "add.s st0 <- sx, 3; add.s st1 <- sx, 16;\n";
    for (const std::string& x : c.x) code += Load(x);
    const auto program = ReadLoops("", code, "");
    const TraversalInfo info(program.get());
    const TraversalInfo::BufferAccesses& reads = info.Reads(0);
    ASSERT_EQ(reads.sheets.size(), c.x.size());
    for (size_t i = 0; i < c.x.size(); ++i) {
      EXPECT_EQ(info.IterationOf(reads.sheets[i]), c.iterations[i]);
      EXPECT_EQ(info.BaseIterationOf(reads.sheets[i]), c.base_iterations[i]);
    }
    EXPECT_EQ(reads.region, c.region);
    EXPECT_TRUE(info.Writes(0).all.empty());
  }
}

// Also where each has two elements.
TEST(TraversalInfoTest, RegionsArePositions) {
  const auto program = ReadLoops(
      "", "add.s st0 <- sy, 16;\n" + Load("sx") + Load("sx", "st0"), "");
  // Must come before info is built, since the constructor works out the regions.
  program->FindBuffer("__in")->y.scale = 2;
  const TraversalInfo info(program.get());
  // Rows at sy and sy + 16 join to 0 to 31. The scale of 2 does not stretch them.
  EXPECT_EQ(info.Reads(0).region, (ImageRegion{0, 15, 0, 31}));
}

TEST(TraversalInfoTest, LoadsMayRunEarlierAndStoresLater) {
  // Loads run a round ahead: the one at st9 serves round 0 before the loop, the one at sx + 16 the
  // next round in each turn. Stores run a round late, at sx - 16, so one more is needed behind the
  // loop for the last round.
  const auto program =
      ReadLoops(Load("st9"),
                "add.s st1 <- sx, 16;\nsub.s st2 <- sx, 16;\n" + Store("st2") +
                    Load("st1"),
                "sub.s st3 <- sx, 16;\n" + Store("st3"));
  const TraversalInfo info(program.get());
  const std::vector<Instruction*>& loads = info.Reads(0).sheets;
  ASSERT_EQ(loads.size(), 2u);
  EXPECT_EQ(info.PhaseOf(loads[0]), Phase::kBeforeLoop);
  EXPECT_EQ(info.PhaseOf(loads[1]), Phase::kInLoop);
  EXPECT_EQ(info.BaseIterationOf(loads[0]), 0);
  EXPECT_EQ(info.BaseIterationOf(loads[1]), 1);
  EXPECT_EQ(info.FirstIterationInLoop(info.Reads(0)), 1);
  EXPECT_EQ(info.Select(info.Reads(0), Phase::kInLoop),
            std::vector<Instruction*>{loads[1]});

  const std::vector<Instruction*>& stores = info.Writes(1).sheets;
  ASSERT_EQ(stores.size(), 2u);
  EXPECT_EQ(info.PhaseOf(stores[0]), Phase::kInLoop);
  EXPECT_EQ(info.PhaseOf(stores[1]), Phase::kBehindLoop);
  EXPECT_EQ(info.IterationOf(stores[0]), -1);
  // Behind the loop, round 0 is the last one, and it lies at sx - 16 there. The same offset
  // therefore means -1 in the loop and 0 here.
  EXPECT_EQ(info.IterationOf(stores[1]), 0);
  EXPECT_EQ(info.Writes(1).region, (ImageRegion{0, 15, 0, 15}));
  EXPECT_EQ(info.X(stores[1], 0).offset, -16);
  EXPECT_EQ(info.Y(2).offset, 32);

  UpdateBufferRegions(program.get());
  const ProgramBuffer& in = program->GetBuffer(0);
  EXPECT_EQ(in.input_access.region, (ImageRegion{0, 15, 0, 15}));
  EXPECT_EQ(in.input_access.min_iteration, 0);
  EXPECT_EQ(program->GetBuffer(1).output_access.min_iteration, -1);
}

TEST(TraversalInfoTest, ProgramsWithoutLoopsWorkAtOnePlace) {
  const auto program = ReadCode(R"(
.buffer __in IN[0].b16 2/1:1/1 [0..1][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
add.s st0 <- sy, 2;
)" + Load("sx", "st0") + Store("sx") +
                                "ldsheet interlock5, s3 <- __in, sx, sy, 0, "
                                "spf, spf, spf, spf, 0, 0, 16, 16, 0, 0;\n");
  const TraversalInfo info(program.get());
  // The second load has spf as its first flag and is not listed.
  EXPECT_EQ(info.Reads(0).sheets.size(), 1u) << "One is off";
  // st0 is sy + 2, which moves rows 0 to 15 to 2 to 17.
  EXPECT_EQ(info.Reads(0).region, (ImageRegion{0, 16, 2, 17}));
  EXPECT_EQ(info.Writes(1).region, (ImageRegion{0, 15, 0, 15}));
}

TEST(TraversalInfoDeathTest, RegionsAreNotEmpty) {
  const auto program = ReadLoops(
      "",
      "ldsheet interlock5, s2 <- __in, sx, sy, 0, spt, spf, spf, spf, 16, 0, "
      "16, 16, 0, 0;\n",
      "");
  // The load starts at 16 and ends before 16, so no element is left. Building the TraversalInfo is
  // enough to end the process.
  EXPECT_DEATH(TraversalInfo(program.get()), "invalid access region");
}

}  // namespace
}  // namespace korvane::translation
