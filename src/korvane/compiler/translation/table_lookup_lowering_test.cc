/*
 * Checks that accesses to tables, constants and local buffers become the expected instructions.
 * PassCaseFor wraps a snippet into a complete case: its prepare step infers bounds, finds the
 * buffers and gives them addresses, and its pass step runs TableLookupLowering. Tests then set a
 * matcher for the resulting code and hand the case to CheckPass. Snippets leave their result in
 * t9, which is what the appended output writes.
 */
#include "korvane/compiler/translation/table_lookup_lowering.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/compiler/translation/core_memory_mapper.h"
#include "korvane/compiler/translation/io_dependency_insertion.h"
#include "korvane/compiler/translation/random_order.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"
#include "korvane/compiler/translation/util/program_util.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

PassCase PassCaseFor(const std::string& code,
                     const TranslatorOptions& options = {}) {
  PassCase pass_case;
  pass_case.program = code + "\noutput __out[x][y][0] <- t9;";
  // The image begins at a multiple of any block size here, so both distances for shifted block
  // constants are 0.
  pass_case.symbols = {{"__test.start.0", 0}, {"__test.start.1", 0}};
  // Values tell positions apart, so that an entry from a wrong place shows. Those of __in stay
  // below 251, which fits the b8 inputs that serve as indices, and __lut is not linear, so an
  // index that is off by one changes the difference between entries too.
  pass_case.pictures = {
      {"__in",
       [](int64_t x, int64_t y, int64_t) { return (37 * x + 11 * y) % 251; }},
      {"__lut", [](int64_t, int64_t, int64_t z) { return 3 * z * z % 10007; }},
      {"__constants", [](int64_t, int64_t, int64_t z) { return 100 + z; }},
      {"__block",
       [](int64_t x, int64_t y, int64_t z) { return 1000 * z + 16 * y + x; }}};
  // The order counts: buffers are found from the inferred bounds, and shifted copies must exist
  // before the mapper hands out addresses. With block gates, the lowering has to import values
  // that it uses in other places.
  pass_case.prepare = [options](Program* program) {
    const common::hardware::StencilProcessorDescription processor;
    program->set_has_block_gates(true);
    InferBounds(program);
    FindIoBuffers(program, processor, options);
    AddShiftedBlockConstantBuffers(program);
    CoreMemoryMapper(program, processor, options).Translate();
  };
  // The default description is the same as in prepare, so the pass works with the addresses that
  // were assigned for it.
  pass_case.pass = [options](Program* program) {
    TableLookupLowering(program, {}, options).Translate();
  };
  return pass_case;
}

struct TableCase {
  const char* name;
  const char* code;
  Matcher<std::string> result;
};

class TableTest : public testing::TestWithParam<TableCase> {};

TEST_P(TableTest, IsReadAtItsAddress) {
  PassCase pass_case = PassCaseFor(GetParam().code);
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

// A shift shows that words come from other lane groups, which only partitioned tables need. With a
// minimum size of 300 the table is expected to remain whole, and vstpm shows that look-ups were
// merged and their entries sorted by partition.
INSTANTIATE_TEST_SUITE_P(
    Lookup, TableTest,
    testing::Values(
        TableCase{"Plain", "input.b8 t0 <- __in[x][y][0]; lut t9 <- __lut, t0;",
                  Not(HasSubstr("shift"))},
        TableCase{"TwoPartitions", R"(
.partition __lut /2,1
input.b8 t0 <- __in[x][y][0]; lut t9 <- __lut, t0;)",
                  HasSubstr("shift")},
        TableCase{"FourPartitions", R"(
.partition __lut /4,1
input.b8 t0 <- __in[x][y][0]; lut t9 <- __lut, t0;)",
                  HasSubstr("shift")},
        TableCase{"EightPartitions", R"(
.partition __lut /8,1
input.b8 t0 <- __in[x][y][0]; lut t9 <- __lut, t0;)",
                  HasSubstr("shift")},
        TableCase{"TooSmallForPartitions", R"(
.partition __lut /4,1
.partition_minimum_size __lut 300
input.b8 t0 <- __in[x][y][0]; lut t9 <- __lut, t0;)",
                  Not(HasSubstr("shift"))},
        TableCase{"Neighbours", R"(
.partition __lut /4,1
input.b8 t8 <- __in[x][y][0]; and t0 <- t8, 124;
lut t1 <- __lut, t0;
add t2 <- t0, 1; lut t3 <- __lut, t2;
add t4 <- t0, 3; lut t5 <- __lut, t4;
add t6 <- t0, 4; lut t7 <- __lut, t6;
shl t3 <- t3, 1; shl t5 <- t5, 2; sub t7 <- t7, t1;
add t9 <- t3, t5; add t9 <- t9, t7; add t9 <- t9, t1;)",
                  HasSubstr("vstpm")},
        TableCase{"SameNeighbourTwice", R"(
.partition __lut /4,1
input.b8 t8 <- __in[x][y][0]; and t0 <- t8, 124;
lut t1 <- __lut, t0;
add t2 <- t0, 1; lut t3 <- __lut, t2;
add t4 <- t0, 1; lut t5 <- __lut, t4;
lut t6 <- __lut, t0;
mad t9 <- t3, 3, t1; sub t9 <- t9, t5; mad t9 <- t6, 5, t9;)",
                  HasSubstr("vstpm")}),
    [](const auto& info) { return std::string(info.param.name); });

// The mask 255 has a bit for each of eight lanes, which store together at a common address. In
// AddressOfEachLane, lanes with even x have 5 and 11 in their words and end with 11 * 1000 + 5 *
// 100 + 5 = 11505; odd ones have 10 and 5 and end with 6005.
INSTANTIATE_TEST_SUITE_P(
    Local, TableTest,
    testing::Values(
        TableCase{"OneAddress",
                  "set st0 <- 2; mov t0 <- x; store __words, 2 <- t0; "
                  "load t9 <- __words, st0;",
                  AllOf(HasSubstr("stpm 255, "), HasSubstr("ldp t9"))},
        TableCase{"AddressOfEachLane", R"(
store __words, 0 <- 10;
store __words, 1 <- 11;
store __words, 2 <- 12;
and.s t0 <- x, 1;
store __words, t0 <- 5;
load t9 <- __words, t0;
load t1 <- __words, 0;
load t2 <- __words, 1;
mad t9 <- t1, 100, t9;
mad t9 <- t2, 1000, t9;)",
                  HasSubstr("ldpm")},
        TableCase{"SharedByAGroup", R"(
mov t0 <- x;
store __words, 0 <- t0;
store __words, 1 <- 50;
and.s t1 <- y, 7;
load.shared t9 <- __words, t1;)",
                  HasSubstr("lddm")},
        TableCase{"SumsOfAGroup", R"(
store __words, 0 <- 100;
store __words, 1 <- 100;
and.s t0 <- x, 1;
daadd t1, __words, t0 <- 3;
load.shared t9 <- __words, t0;)",
                  AllOf(HasSubstr("lddm"), HasSubstr("stdm"))},
        TableCase{"TooLarge",
                  "mov t0 <- x; store __words, 99 <- t0; "
                  "store __words, 98 <- 5; load t9 <- __words, 99;",
                  AllOf(HasSubstr("ldsheet.phys"), HasSubstr("stsheet.phys"))},
        TableCase{"BlockConstants",
                  "load t0 <- __block, 0; load t1 <- __block, 1; "
                  "add t9 <- t0, t1;",
                  HasSubstr("__block.shifted")}),
    [](const auto& info) { return std::string(info.param.name); });

// Lanes of a group take turns, and all of them must be done.
TEST(LocalStoreTest, LaterReadersWaitForEachLane) {
  // Even lanes must end with 11 * 100 + 5 = 1105 and odd ones with 5 * 100 + 10 = 510. An even
  // lane that reads its word too early would get 1110. Several seeds try different orders, as a
  // single one might happen to be right.
  for (uint32_t seed = 0; seed < 10; ++seed) {
    PassCase pass_case = PassCaseFor(R"(
store __words, 0 <- 10;
store __words, 1 <- 11;
and.s t0 <- x, 1;
store __words, t0 <- 5;
load t1 <- __words, 0;
load t2 <- __words, 1;
mad t9 <- t2, 100, t1;)");
    // The new function keeps a copy of the former pass, since the assignment replaces it.
    // Dependencies have to be inserted first, so that the lowering has some to pass on to the
    // parts of a store, and shuffling comes last.
    pass_case.pass = [pass = pass_case.pass, seed](Program* program) {
      IODependencyInsertion(program).Translate();
      pass(program);
      ShuffleInstructions(program, seed);
    };
    CheckPass(pass_case);
  }
}

TEST(ConstantTableTest, LiesInScalarMemory) {
  PassCase pass_case =
      PassCaseFor("set st0 <- 3; ldc st1 <- __constants, st0; mov t9 <- st1;");
  // A scalar result takes the loaded word directly, without a mov in between.
  pass_case.code = HasSubstr("ldu st1");
  CheckPass(pass_case);
}

TEST(ConstantTableTest, GoesToLanesThroughAScalar) {
  PassCase pass_case = PassCaseFor("set st0 <- 3; ldc t9 <- __constants, st0;");
  // The expression wants the mov right behind the ldu, so nothing may come between the two.
  pass_case.code = ContainsRegex("ldu st([0-9]+) <-[^;]*;\nmov t9 <- st");
  CheckPass(pass_case);
}

// The second pair of the page is read once.
TEST(ConstantTableTest, ComesInPagesIfItIsLarge) {
  TranslatorOptions options;
  // A threshold of 0 keeps even this small table out of scalar memory, so its entries have to come
  // in pages.
  options.preload_table_threshold = 0;
  // With constants of 100 + z the result is 121 * 100 + 120 - 105 = 12115. Indices 21 and 20 come
  // in falling order, so a mix-up within the pair would show.
  PassCase pass_case = PassCaseFor(R"(
ldc st1 <- __constants, 21;
ldc st2 <- __constants, 20;
ldc st3 <- __constants, 5;
mad st4 <- st1, 100, st2;
sub st5 <- st4, st3;
mov t9 <- st5;)",
                                   options);
  // Entries 20 and 21 share a pair of the page at 16, so one vldu is followed by both moves. Entry
  // 5 is in the page before and has no part in this.
  pass_case.code =
      AllOf(ContainsRegex("ldvec[^;]*__constants, 16,"),
            ContainsRegex("vldu[^;]*;\nmov st1 <-[^;]*;\nmov st2"));
  CheckPass(pass_case);
}

}  // namespace
}  // namespace korvane::translation
