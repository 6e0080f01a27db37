/*
 * Puts votes through LowerVote in two ways. Small pictures go to CheckPass with both instruction
 * sets, both kinds of vote and four conditions, together with the pass as a lambda. A single
 * voteor is then lowered directly, to see the order of its instructions in the code.
 */
#include "korvane/compiler/machine_specific/lower_vote.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/picture_case.h"

namespace korvane::translation {
namespace {

using common::hardware::IsaVersion;
using common::hardware::StencilProcessorDescription;

StencilProcessorDescription ProcessorWith(IsaVersion isa_version) {
  StencilProcessorDescription processor;
  processor.isa_version = isa_version;
  // Lower counts cycles from 1 while they are below this, so that 3 gives two snops before
  // srdstat, as WaitsForTheResult expects.
  processor.vote_delay_cycles = 3;
  return processor;
}

// The pictures lie at different distances from the image's edges, so that all
// lanes, some of them or none agree.
TEST(LowerVoteTest, AgreesAsTheLanesDo) {
  for (const IsaVersion isa_version : {IsaVersion::TAVIK, IsaVersion::PELMAR}) {
    for (const char* const vote : {"voteand", "voteor"}) {
      for (const char* const condition :
           {"slt p0 <- x, 16", "slt p0 <- x, 17", "sne p0 <- x, 20",
            "seq p0 <- x, 37"}) {
        PassCase agreement = PictureCase(std::string(condition) + "; " + vote +
                                         " sp0 <- p0; sel t9 <- sp0, x, 7");
        agreement.isa_version = isa_version;
        agreement.pass = [isa_version](Program* program) {
          LowerVote(program, ProcessorWith(isa_version)).Translate();
        };
        // A vote that the pass had left alone would bring no srdstat into the code.
        agreement.code = testing::HasSubstr("srdstat");
        CheckPass(agreement);
      }
    }
  }
}

TEST(LowerVoteTest, WaitsForTheResult) {
  const auto program = ReadCode("voteor sp0 <- p0; terminate;");
  LowerVote(program.get(), ProcessorWith(IsaVersion::PELMAR)).Translate();
  EXPECT_THAT(CodeOf(*program),
              testing::ContainsRegex(
                  "pnot.*\nvoteand.*\nsnop.*\nsnop.*\nsrdstat.*\nseq sp0 "));
}

}  // namespace
}  // namespace korvane::translation
