/*
 * Runs loop pipelining on small programs of sheet loads and stores, and checks the pictures they
 * write as well as where the transfers end up in the code. One suite varies limits, latencies and
 * kinds of transfers on a program whose rounds are independent. Another lets rounds load and store
 * the same buffer, where a load that starts too early reads old data. The last test has two stores
 * to one place in the same round. The tests fill a PassCase and leave the run to CheckPass; the
 * two suites repeat it with shuffled instructions.
 */
#include "korvane/compiler/translation/loop_pipelining.h"

#include <cstdint>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/compiler/translation/io_dependency_insertion.h"
#include "korvane/compiler/translation/random_order.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

// Adds each sheet to the one next to it.
constexpr char kProgram[] = R"(
.property __option_traversal_loops=1
loop handle0, sy, null, null <- null, 0, 32, 16;
  loop handle1, sx, null, null <- null, 0, 48, 16;
    ldsheet interlock0, sheet0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
    stall sheet1 <- interlock0, sheet0;
    add st0 <- sx, 16;
    ldsheet interlock1, sheet2 <- __in, st0, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
    stall sheet3 <- interlock1, sheet2;
    mmov t0 <- sheet1;
    mmov t1 <- sheet3;
    add t2 <- t0, t1;
    mmov sheet4 <- t2;
    stsheet interlock2 <- __out, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet4;
    stall <- interlock2, sheet4;
  endloop null, sx, null, null <- handle1, sx, 48, 16;
endloop null, sy, null, null <- handle0, sy, 32, 16;
)";

// One setting of the pass for kProgram. The matcher is applied to the code that the pass leaves,
// so it tells a transfer that has moved from one that was merely allowed to.
struct PipeliningCase {
  const char* name;
  int32_t max_pipelined;
  int32_t latency;
  bool pipelines_loads;
  bool pipelines_stores;
  Matcher<std::string> result;
};

// Gives all instructions the same latency, so that the choice of transfers does not depend on a
// model of some processor. The cases use 100, where transfers are worth moving, and 0, where none
// is.
class FixedLatency final : public LatencyEstimator {
 public:
  explicit FixedLatency(int32_t latency) : latency_(latency) {}
  int32_t Latency(const Instruction*) override { return latency_; }

 private:
  const int32_t latency_;
};

class LoopPipeliningTest : public testing::TestWithParam<PipeliningCase> {};

TEST_P(LoopPipeliningTest, WritesTheSamePicture) {
  const PipeliningCase& c = GetParam();
  // Seed 0 checks the order that the pass itself leaves. The others shuffle it afterwards, which
  // brings out transfers that are kept in order by their position alone and not by a dependency.
  for (const uint32_t seed : {0u, 1u, 2u}) {
    PassCase pass_case;
    pass_case.program = kProgram;
    pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
      return 10 * y + x;
    };
    // The sum of the loads at sx and at sx + 16: (10 * y + x) + (10 * y + x + 16). For x = 3 and y
    // = 1, that is 13 + 29 = 42.
    pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
      return 20 * y + 2 * x + 16;
    };
    pass_case.prepare = [](Program* program) {
      program->set_has_block_gates(true);
    };
    pass_case.pass = [&](Program* program) {
      FixedLatency estimator(c.latency);
      LoopPipelining::Options options;
      options.max_pipelined = c.max_pipelined;
      options.pipelines_loads = c.pipelines_loads;
      options.pipelines_stores = c.pipelines_stores;
      LoopPipelining(program, &estimator, /*loop=*/nullptr, options)
          .Translate();
      // Must come after the pass: what is tested are the dependencies that the pass has set up,
      // not how it copes with a shuffled program.
      if (seed > 0) ShuffleInstructions(program, seed);
    };
    // Where data arrive is settled when a transfer begins.
    pass_case.allocated = {OPERAND_REGISTER_Sheet};
    pass_case.code = c.result;
    CheckPass(pass_case);
  }
}

// In kProgram, all transfers stand behind the header of the inner loop. One in a line above "loop
// handle1" has therefore been put there by the pass, as the start for the first round.
const auto kLoadBefore = ContainsRegex("ldsheet(.*\n)+ *loop handle1");
const auto kStoreBefore = ContainsRegex("stsheet(.*\n)+ *loop handle1");

// A limit of 6 is more than the three transfers in kProgram, so the flags and the latency decide
// alone. "AtLeastOne" sets the limit to 0 and still expects a load before the loop; "NoneIsSlow"
// allows everything, but leaves nothing to gain.
INSTANTIATE_TEST_SUITE_P(
    Transfers, LoopPipeliningTest,
    testing::Values(PipeliningCase{"Loads", 6, 100, true, false,
                                   AllOf(kLoadBefore, Not(kStoreBefore))},
                    PipeliningCase{"Stores", 6, 100, false, true,
                                   AllOf(Not(kLoadBefore), kStoreBefore)},
                    PipeliningCase{"All", 6, 100, true, true,
                                   AllOf(kLoadBefore, kStoreBefore)},
                    PipeliningCase{"AtLeastOne", 0, 100, true, true,
                                   kLoadBefore},
                    PipeliningCase{"NoneIsSlow", 6, 0, true, true,
                                   AllOf(Not(kLoadBefore), Not(kStoreBefore))}),
    [](const auto& info) { return std::string(info.param.name); });

// The text that is put into the accumulator program, and whether its load may then start a round
// early.
struct AccumulatorCase {
  const char* name;
  const char* x;  // Where the round at sx stores what it has loaded there.
  const char* barrier;
  bool is_pipelined;
};

class AccumulatorTest : public testing::TestWithParam<AccumulatorCase> {};

TEST_P(AccumulatorTest, RoundsWaitForWhatTheyRead) {
  const AccumulatorCase& c = GetParam();
  for (uint32_t seed = 0; seed < 10; ++seed) {
    SCOPED_TRACE(seed);
    PassCase pass_case;
    // With a store at st0, a round writes what the next one loads. In the row y = 0, the round at
    // sx = 0 loads 0 for its first lane and stores 1 at x = 16; the next one has to load that 1
    // and store 2 at x = 32. Had it loaded early, it would have got the old 16 and stored 17.
    pass_case.program =
        std::string(R"(
.property __option_traversal_loops=1
loop handle0, sy, null, null <- null, 0, 32, 16;
  loop handle1, sx, null, null <- null, 0, 32, 16;
    add st0 <- sx, 16;
    ldsheet interlock0, sheet0 <- __acc, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
    stall sheet1 <- interlock0, sheet0;
    mmov t0 <- sheet1;
    add t1 <- t0, 1;
    mmov sheet4 <- t1;
    )") +
        c.barrier +
        R"(
    stsheet interlock2 <- __acc, )" +
        c.x + R"(, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet4;
    stall <- interlock2, sheet4;
  endloop null, sx, null, null <- handle1, sx, 32, 16;
endloop null, sy, null, null <- handle0, sy, 32, 16;
)";
    pass_case.pictures["__acc"] = [](int64_t x, int64_t y, int64_t) {
      return 10 * y + x;
    };
    // The text names no order between the load and the store of __acc. These dependencies have to
    // exist before the pass runs.
    pass_case.prepare = [](Program* program) {
      program->set_has_block_gates(true);
      IODependencyInsertion(program).Translate();
    };
    pass_case.pass = [seed](Program* program) {
      FixedLatency estimator(100);
      // Sets max_pipelined alone; loads and stores both stay enabled by default.
      LoopPipelining(program, &estimator, /*loop=*/nullptr, {6}).Translate();
      if (seed > 0) ShuffleInstructions(program, seed);
    };
    pass_case.allocated = {OPERAND_REGISTER_Sheet};
    if (c.is_pipelined) {
      pass_case.code = kLoadBefore;
    } else {
      // Correct pictures are not enough here: the load has to stay in the loop, since the round
      // before may still be writing what it reads.
      pass_case.code = Not(kLoadBefore);
    }
    CheckPass(pass_case);
  }
}

// Only the last store of a round may still be on its way in the next one.
TEST(LoopPipeliningStoresTest, AreDoneWhenOthersFollowInTheSameRound) {
  // A round stores 5 and then, in an inner loop, 7 to the same place, so 7 has to remain. The
  // chain from dep0 through the loop's dep1 makes the second store wait for the first. If the
  // stall of the first one moved to the next round, the 5 could arrive after the 7.
  PassCase stores;
  stores.program = R"(
.property __option_traversal_loops=1
loop handle0, sy, null, null <- null, 0, 32, 16;
  loop handle1, sx, null, null <- null, 0, 32, 16;
    mmov sheet0 <- 5;
    stsheet interlock0 <- __acc, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet0;
    stall dep0 <- interlock0, sheet0;
    loop handle2, st2, null, null, dep1 <- null, 0, 2, 1, dep0;
      mmov sheet1 <- 7, dep1;
      stsheet interlock1 <- __acc, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet1;
      stall dep2 <- interlock1, sheet1;
    endloop null, st2, null, null, dep3 <- handle2, st2, 2, 1, dep2;
  endloop null, sx, null, null <- handle1, sx, 32, 16;
endloop null, sy, null, null <- handle0, sy, 32, 16;
)";
  // No dependencies are inserted here, as the program spells them out itself with dep0 to dep3.
  stores.prepare = [](Program* program) { program->set_has_block_gates(true); };
  stores.pass = [](Program* program) {
    FixedLatency estimator(100);
    LoopPipelining(program, &estimator, /*loop=*/nullptr, {6}).Translate();
  };
  stores.allocated = {OPERAND_REGISTER_Sheet};
  CheckPass(stores);
}

// The place of the store decides, not the barrier. At sx, no round touches the pixels of another
// one, and the load may move even with membarall in the body.
INSTANTIATE_TEST_SUITE_P(
    Programs, AccumulatorTest,
    testing::Values(
        AccumulatorCase{"OwnPlace", "sx", "", true},
        AccumulatorCase{"OwnPlaceWithBarrier", "sx", "membarall;", true},
        AccumulatorCase{"NextPlace", "st0", "", false},
        AccumulatorCase{"NextPlaceWithBarrier", "st0", "membarall;", false}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
