/*
 * Sends small programs through InputOutputTranslation and hands each to CheckPass, together with a
 * picture to read, a pattern for the translated code and, in some tests, expected results.
 * PassCaseFor builds the common case: its prepare step gets a program ready for the pass, its pass
 * step translates it, and Storage selects the options that both share. Tests may change single
 * fields of the case before they call CheckPass. The parameterized suite runs the same programs
 * with three storages; the other tests look for particular instructions, orders or values.
 */
#include "korvane/compiler/memory_translation/io_translation.h"

#include <string>
#include <tuple>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/compiler/translation/core_memory_mapper.h"
#include "korvane/compiler/translation/io_dependency_insertion.h"
#include "korvane/compiler/translation/random_order.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// Where a program finds its images.
enum class Storage { kLineBuffers, kRepository, kLanes, kDistantSheets };

PassCase PassCaseFor(const std::string& code, Storage storage) {
  PassCase pass_case;
  pass_case.program = code;
  // Ones hold x, tens y and thousands z, so that a read from a wrong place changes the value: (2,
  // 3, 1) gives 1032.
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t z) {
    return 1000 * z + 10 * y + x;
  };
  TranslatorOptions options;
  options.use_line_buffer_io = storage != Storage::kLanes;
  options.use_halo_emulation = storage == Storage::kDistantSheets;
  options.reuse_sheets = options.use_sheet_repository =
      storage == Storage::kRepository;
  // The lambdas copy options, as they run after this function has returned. The mapper comes last,
  // after bounds and buffers have been found.
  pass_case.prepare = [options](Program* program) {
    const common::hardware::StencilProcessorDescription processor;
    program->set_has_block_gates(true);
    InferBounds(program);
    FindIoBuffers(program, processor, options);
    CoreMemoryMapper(program, processor, options).Translate();
  };
  pass_case.pass = [options](Program* program) {
    InputOutputTranslation(program, {}, options).Translate();
  };
  // No access may be left in its old form. A test that sets code itself replaces this check and
  // does not add to it.
  pass_case.code = AllOf(Not(HasSubstr("input")), Not(HasSubstr("output")));
  return pass_case;
}

struct IoCase {
  const char* name;
  const char* code;
};

class InputOutputTest
    : public testing::TestWithParam<std::tuple<IoCase, Storage>> {};

TEST_P(InputOutputTest, MovesSheets) {
  const auto& [io_case, storage] = GetParam();
  CheckPass(PassCaseFor(io_case.code, storage));
}

// Builds names such as NeighboursInLanes. The enumerator's value is the index, so a storage that
// joins the suite needs its name at the same place in kStorages.
std::string NameOf(
    const testing::TestParamInfo<std::tuple<IoCase, Storage>>& info) {
  constexpr const char* kStorages[] = {"LineBuffers", "Repository", "Lanes"};
  const auto& [io_case, storage] = info.param;
  return std::string(io_case.name) + "In" +
         kStorages[static_cast<int>(storage)];
}

INSTANTIATE_TEST_SUITE_P(
    Program, InputOutputTest,
    testing::Combine(testing::Values(IoCase{"Neighbours", R"(
input.s t0 <- __in[x+1][y+2][0];
input.s t1 <- __in[x+-1][y][0];
add.s t2 <- t1, t1;
sub.s t3 <- t0, t2;
output.s __out[x][y][0] <- t3;
)"},
                                     IoCase{"SeveralElementsForEachPosition",
                                            R"(
input t0 <- __in[x*2+1][y][0];
input t1 <- __in[x*2+-1][y+1][1];
add t2 <- t0, t1;
output __out[x][y*2+1][0] <- t0;
output __out[x][y*2][0] <- t2;
)"},
                                     IoCase{"ComponentOfEachLane", R"(
and.s t0 <- x, 3;
input t1 <- __in[x+1][y+1][t0];
output __out[x][y][0] <- t1;
)"},
                                     IoCase{"InABlock", R"(
input t0 <- __in[x][y][0];
if handle0, null, t1 <- null, spt, t0;
  input t2 <- __in[x+1][y][0];
endif null, null, t3 <- handle0, null, t2;
output __out[x][y][0] <- t3;
)"}),
                     testing::Values(Storage::kLineBuffers,
                                     Storage::kRepository, Storage::kLanes)),
    NameOf);

TEST(InputOutputTest, SharesWhatWasLoaded) {
  PassCase pass_case = PassCaseFor(R"(
input.s t0 <- __in[x+1][y+2][0];
input.s t1 <- __in[x+-1][y][0];
add.s t2 <- t1, t1;
sub.s t3 <- t0, t2;
output.s __out[x][y][0] <- t3;
)",
                                   Storage::kLineBuffers);
  // t0 is 10y + x + 21 and t1 is 10y + x - 1, so t0 - 2 * t1 leaves 23 - 10y - x.
  pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    return 23 - 10 * y - x;
  };
  // One load serves both reads: the sheet at (-1, 0) is shifted by 2 rows and then by 2 columns to
  // reach (1, 2).
  pass_case.code = ContainsRegex(
      "\nldsheet[^;]*;\nstall[^;]*;\nmmov[^;]*;\nshift[^;]*, 0, 2;\n"
      "shift[^;]*, 2, 0;\nadd");
  CheckPass(pass_case);
}

TEST(InputOutputTest, ComputesWithRegistersWhereOthersReadSheets) {
  PassCase pass_case = PassCaseFor(R"(
input sheet0 <- __in[x+1][y][0];
input t1 <- __in[x][y][0];
mmov t0 <- sheet0;
mad t2 <- t0, 3, t1;
output __out[x][y][0] <- t2;
)",
                                   Storage::kLineBuffers);
  pass_case.code = Not(ContainsRegex("mad[^;]*sheet"));
  CheckPass(pass_case);
}

TEST(InputOutputTest, SheetsFarAwayAreLoadedThere) {
  PassCase pass_case = PassCaseFor(R"(
input.s t0 <- __in[x+-6][y][0];
input.s t1 <- __in[x+6][y+5][0];
input.s t2 <- __in[x+2][y+-5][0];
add.s t3 <- t0, t1;
add.s t4 <- t3, t2;
output.s __out[x][y][0] <- t4;
)",
                                   Storage::kDistantSheets);
  CheckPass(pass_case);
}

// Whatever order the dependencies allow.
TEST(InputOutputTest, BarriersKeepReadsAndWritesApart) {
  for (const Storage storage : {Storage::kLineBuffers, Storage::kRepository}) {
    for (uint32_t seed = 0; seed < 10; ++seed) {
      PassCase pass_case = PassCaseFor(R"(
input t0 <- __own[x][y][0];
membarall;
output __own[x][y][0] <- 5;
membarall;
output __own[x][y][0] <- 7;
membarall;
input t1 <- __own[x][y][0];
membarall;
and t5 <- x, 1;
input t2 <- __own[x][y][t5];
mad t3 <- t0, 10, t1;
mad t4 <- t3, 10, t2;
output __out[x][y][0] <- t4;
)",
                                       storage);
      pass_case.pictures["__own"] = [](int64_t, int64_t, int64_t) { return 3; };
      // Reads give 3 at first and 7 after both writes. The last one takes component x & 1, which
      // is 7 for 0 and the untouched 3 for 1: (3 * 10 + 7) * 10 + 7 = 377, or 373 for odd x.
      pass_case.results["__out"] = [](int64_t x, int64_t, int64_t) {
        return x % 2 == 0 ? 377 : 373;
      };
      // Takes the former pass by copy before the field is overwritten. Dependencies are inserted
      // before the translation, and the shuffle comes last so that it reorders the translated
      // instructions.
      pass_case.pass = [pass = pass_case.pass, seed](Program* program) {
        IODependencyInsertion(program).Translate();
        pass(program);
        ShuffleInstructions(program, seed);
      };
      CheckPass(pass_case);
    }
  }
}

TEST(InputOutputTest, WaitsForWhatTheAccessHasWaitedFor) {
  PassCase pass_case = PassCaseFor(R"(
output __between[x][y][0], dep0 <- 5;
input t0 <- __between[x][y][0], dep0;
output __out[x][y][0] <- t0;
)",
                                   Storage::kLineBuffers);
  // The stall has to stand directly before the load, and the load has to name a dependency.
  pass_case.code = ContainsRegex(
      "stall (dep[0-9]+) <- [^;]*;\nldsheet[^;]*__between[^;]*dep");
  CheckPass(pass_case);
}

}  // namespace
}  // namespace korvane::translation
