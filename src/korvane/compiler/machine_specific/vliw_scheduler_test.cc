/*
 * Runs ScheduleWords() on programs given as text. The first test generates random programs and
 * checks that they still compute the same picture when they are made of words; the others look at
 * the text of the words, in which "|" stands between slots and ";" with a line break ends a word.
 * Those go through Schedule(), which reads the code, schedules it for a default processor and
 * writes it out again.
 */
#include "korvane/compiler/machine_specific/vliw_scheduler.h"

#include <random>
#include <string>

#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/picture_case.h"

namespace korvane::translation {
namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// Final code is what turns on the limits for units and operands. The latency applies to math and
// memory; scalar and shift latencies keep their defaults.
TranslatorOptions FinalOptions(int memory_slots = 0, int latency = 1) {
  TranslatorOptions options;
  options.generate_final_pisa = true;
  options.memory_slot_config = memory_slots;
  options.memory_instruction_latency = latency;
  options.math_instruction_latency = latency;
  return options;
}

std::string Schedule(const std::string& code,
                     const TranslatorOptions& options = FinalOptions()) {
  const auto program = ReadCode(code);
  ScheduleWords({}, options, program.get());
  return CodeOf(*program);
}

// Everything in blocks, loops and choices, with numbers that fit together.
class RandomCode {
 public:
  // The seed settles the whole program, so a case that fails can be run again.
  explicit RandomCode(uint32_t seed) : random_(seed) {}

  std::string Write() {
    std::string code = "add t0 <- x, 3; add t1 <- y, 5; set st0 <- 4;\n";
    // What a line may read. It grows by one with each line, so later lines can depend on any
    // earlier result.
    values_ = {"t0", "t1"};
    for (int i = 0; i < 30; ++i) code += Line();
    return code + "add t9 <- " + Value() + ", " + Value();
  }

 private:
  std::string Value() { return values_[random_() % values_.size()]; }
  std::string NewValue() { return "t" + std::to_string(next_++); }
  std::string Line() {
    const std::string a = Value();
    const std::string b = Value();
    const std::string result = NewValue();
    // Added only after a and b are drawn; otherwise a line could read its own result. It is
    // defined whichever case follows.
    values_.push_back(result);
    switch (random_() % 7) {
      case 0:
        return "mul " + result + " <- " + a + ", " + b + ";\n";
      case 1:
        return "add " + result + " <- " + a + ", 7;\n";
      case 2:
        return "rdnx " + result + " <- " + a + ", 1;\n";
      case 3: {
        // A fresh place for each pair, so the load can only return what the store before it wrote.
        // It goes wrong if the two change their order.
        const std::string place = std::to_string(next_++);
        return "mmov spill" + place + " <- " + a + ";\nmmov " + result +
               " <- spill" + place + ";\n";
      }
      case 4:
        return Loop(a, b, result);
      case 5:
        return Choice(a, b, result);
      default:
        return "sub " + result + " <- " + a + ", " + b + ";\n";
    }
  }
  std::string Loop(const std::string& a, const std::string& b,
                   const std::string& result) {
    // One value goes round: it comes in as a, is called top inside and bottom after the addition,
    // and leaves as the result. The endloop has to repeat the handle, the counter, the limit 3 and
    // the step 1 of its loop.
    const std::string handle = "handle" + std::to_string(next_++);
    const std::string top = NewValue();
    const std::string bottom = NewValue();
    const std::string st = "st" + std::to_string(next_++);
    return "loop " + handle + ", " + st + ", null, null, " + top +
           ", null <- null, 0, 3, 1, " + a + ", " + b + ";\n  add " + bottom +
           " <- " + top + ", " + b + ";\nendloop null, st" +
           std::to_string(next_++) + ", null, null, " + result + ", null <- " +
           handle + ", " + st + ", 3, 1, " + bottom + ", " + b + ";\n";
  }
  std::string Choice(const std::string& a, const std::string& b,
                     const std::string& result) {
    const std::string handle = "handle" + std::to_string(next_++);
    // Not added to `values_`, since it is defined only inside the block; the same goes for top and
    // bottom in Loop().
    const std::string inside = NewValue();
    const std::string condition = "sp" + std::to_string(next_++);
    return "slt " + condition + " <- sx, 16;\nif " + handle +
           ", null, null, null <- null, " + condition + ", " + a + ", " + b +
           ";\n  sub " + inside + " <- " + b + ", " + a +
           ";\nendif null, null, " + result + ", null <- " + handle + ", " +
           condition + ", " + inside + ", " + b + ";\n";
  }

  std::mt19937 random_;
  // Starts above t0, t1 and t9, which Write() names itself, and is shared by all kinds of names,
  // so that none occurs twice.
  int next_ = 10;
  std::vector<std::string> values_;
};

TEST(VliwSchedulerTest, KeepsWhatProgramsCompute) {
  // Four slot configurations, two latencies and five seeds make 40 programs. A latency of 4 sends
  // instructions through the delayed lists.
  for (int slots = 0; slots < 4; ++slots) {
    for (const int latency : {1, 4}) {
      for (uint32_t seed = 0; seed < 5; ++seed) {
        PassCase words = PictureCase(RandomCode(seed).Write());
        TranslatorOptions options = FinalOptions(slots, latency);
        // The limit on units stays on. The one on operands has its own test below.
        options.ignore_immediate_constraints = true;
        // Holds the options by reference, which is fine as CheckPass() runs before they go out of
        // scope.
        words.pass = [&options](Program* program) {
          ScheduleWords({}, options, program);
        };
        // Without this, a pass that does nothing would succeed, since the picture would be the
        // same.
        words.code = HasSubstr("|");
        CheckPass(words);
      }
    }
  }
}

TEST(VliwSchedulerTest, GivesEveryUnitItsSlot) {
  EXPECT_THAT(Schedule("add st0 <- st1, st2; add t0 <- t1, t2; ldp t3 <- t4;"),
              ContainsRegex("^add st0 .*add t0 .*ldp t3 <- t4 *;\n$"));
  // Configuration 1 adds a fourth slot for neighbour reads, so the load and the read fit into one
  // word, behind two nops.
  EXPECT_THAT(Schedule("rdnx t0 <- t1, t2; ldp t3 <- t4;", FinalOptions(1)),
              ContainsRegex("^nop .*nop .*ldp t3 .*rdnx t0 .*;\n$"));
}

TEST(VliwSchedulerTest, SharesNothingThatExistsOnce) {
  const auto needs_two_words = ContainsRegex(";\n.*;\n$");
  // Two loads compete for the only memory slot.
  EXPECT_THAT(Schedule("ldp t0 <- t1; ldp t2 <- t3;"), needs_two_words);
  // Here 5 and st3 would both have to be broadcast.
  EXPECT_THAT(Schedule("add t0 <- t1, 5; stp t2 <- st3;"), needs_two_words);
  // The units differ, but a word has room for one number: 5 and 6 clash, while 5 and 5 in the next
  // case share the place.
  EXPECT_THAT(Schedule("add st0 <- st1, 5; add t0 <- t1, 6;"), needs_two_words);
  EXPECT_THAT(Schedule("add st0 <- st1, 5; add t0 <- t1, 5;"),
              Not(needs_two_words));
}

// Both come through one channel.
TEST(VliwSchedulerTest, TransfersBeginEarlierIfTheyWaitForEachOther) {
  std::string code =
      ".buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 "
      "16\n";
  // Gives the transfers a long stretch of code in which they can move up.
  for (int i = 0; i < 200; ++i) absl::StrAppend(&code, "add t9 <- t8, 1;\n");
  for (const int i : {0, 1}) {
    absl::StrAppend(&code, "ldsheet interlock", i, ", s", i,
                    " <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, "
                    "0;\n");
  }
  code += "stall s2 <- interlock0, s0;\nstall s3 <- interlock1, s1;\n";
  // The position in the text serves as the time: the smaller it is, the earlier the first transfer
  // begins.
  const auto find_first_transfer = [&code](int32_t hide_memory_latency) {
    TranslatorOptions options = FinalOptions();
    options.ignore_immediate_constraints = true;
    options.hide_memory_latency = hide_memory_latency;
    return Schedule(code, options).find("ldsheet");
  };
  // Each level has to gain something over the one before. From 2 on, ScheduleWords() also calls
  // WaitForChannels().
  EXPECT_LT(find_first_transfer(1), find_first_transfer(0));
  EXPECT_LT(find_first_transfer(2), find_first_transfer(1));
}

// The first word of a block runs even if the block is skipped.
TEST(VliwSchedulerTest, KeepsTheFirstWordOfABlockEmpty) {
  // The set would have a free math slot beside the block_start, but the condition sp0 isn't the
  // constant 0, so both other slots must hold a nop.
  EXPECT_THAT(Schedule("block_start handle0, null <- null, sp0; set t0 <- 5; "
                       "block_end null, null <- handle0, spf;"),
              ContainsRegex("block_start [^|]*\\| nop *\\| nop *;"));
}

}  // namespace
}  // namespace korvane::translation
