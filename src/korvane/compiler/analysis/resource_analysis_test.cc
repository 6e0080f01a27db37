#include "korvane/compiler/analysis/resource_analysis.h"

#include <memory>
#include <string>

#include "base/check.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"

namespace korvane::translation {
namespace {

// One addition in two loops.
constexpr char kLoops[] = R"([loops]
!pisa
.buffer __table CONST[0].b16 1/1:1/1 [0..0][0..0][0..9][0..-1][0..-1] 0 10 16
.buffer __picture LOCAL[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 30 16
set st0 <- 0;
loop handle0, st1, null, null <- null, st0, 4, 1;
loop handle1, st2, null, null <- null, st0, 64, 1;
add st3 <- st2, 1;
endloop null, st4, null, null <- handle1, st2, 64, 1;
endloop null, st5, null, null <- handle0, st1, 4, 1;
)";

struct Case {
  const char* name;
  Bounds outer, inner;
  const char* cycles;
};

TEST(ResourceAnalysisTest, CountsWordsAsOftenAsTheirLoopsRun) {
  const Case kCases[] = {
      {"known", {0, 3}, {0, 63}, "776"},
      {"only the outer one known", {0, 3}, {}, "11"},
      {"only the inner one known", {}, {0, 63}, "192"},
      {"unknown", {}, {}, "3"},
  };
  for (const Case& c : kCases) {
    auto parsed = ParseProgramFromString(kLoops);
    CHECK(parsed.ok()) << parsed.status();
    const std::unique_ptr<Program> program = *std::move(parsed);
    const Bounds* bounds = &c.outer;
    for (const Instruction* word : program->instructions()) {
      for (const Instruction* part : word->Children()) {
        if (part->Opcode() != OPCODE_loop) continue;
        program->inferred_values().SetBounds(part->Output(1), *bounds);
        bounds = &c.inner;
      }
    }
    const ProgramResources resources = AnalyzeResources(*program);
    EXPECT_EQ(PropertiesToString(resources.properties),
              std::string("kernel:loops, cycles:") + c.cycles +
                  ", iram:6, scalar_ram:10, vector_ram:30")
        << c.name;
    ASSERT_EQ(resources.profile.size(), 6u);
    EXPECT_EQ(resources.profile[3].level, 3);
  }
}

}  // namespace
}  // namespace korvane::translation
