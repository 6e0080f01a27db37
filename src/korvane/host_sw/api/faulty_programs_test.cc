#include <cstdint>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/summing_graph.h"

// What authors of stage programs get wrong. Each mistake is an error that says
// what it is about, and the same process compiles the next program.
namespace imx_internal {
namespace {

using testing::Contains;
using testing::HasSubstr;

// The whole program, if it has a line that begins with "[".
struct Mistake {
  const char* name;
  std::string body;  // Between reading t0 from __in and writing it to __out.
  std::string error;
};

std::string Frame(const std::string& body) {
  if (body[0] == '[') return body;
  return absl::StrCat("[a]\n!visa\n", body[0] == '.' ? body : "",
                      "input t0 <- __in[x][y][0];\n",
                      body[0] == '.' ? "" : body,
                      "output __out[x][y][0] <- t0;\nterminate;\n");
}

std::string Option(const std::string& setting) {
  return absl::StrCat(".property __translator_option_", setting, "\n");
}

std::vector<Mistake> GetMistakes() {
  return {
      {"NoTerminate",
       "[a]\n!visa\ninput t0 <- __in[x][y][0];\n"
       "output __out[x][y][0] <- t0;\n",
       "terminate"},
      {"EndloopAlone", "endloop;\n", "endloop"},
      {"LoopAlone", "loop st0 <- 0, 3, 1;\n", "loop"},
      {"LoopClosedByEndif", "loop st0 <- 0, 3, 1;\nendif;\n", "loop"},
      {"NobodyWritesRegister", "add t0 <- t0, t5;\n", "t5"},
      {"DivisionByZero", "div t0 <- t0, 0;\n", "div"},
      {"DivisorZero", "input t0 <- __in[(x*3+0)/0][y][0];\n", "__in"},
      {"ScaleZero", "input t0 <- __in[x*0][y][0];\n", "__in"},
      {"TooFewInputs", "add t0 <- t0;\n", "add"},
      {"TooFewOutputs", "dmadnw t0 <- t0, t0, t0;\n", "dmadnw"},
      {"ConditionOfALane",
       "slt p0 <- t0, 5;\nif <- p0;\nadd t0 <- t0, 1;\nendif;\n", "if"},
      {"NoArrow", "add st0, st1, st2;\n", "add"},
      {"EndlessLoop", "loop st0 <- 0, 3, 0;\nadd t0 <- t0, 1;\nendloop;\n",
       "loop"},
      {"ComponentOfALane", "input t0 <- __in[x][y][t0];\n", "__in"},
      {"UnknownInstruction", "frobnicate t0 <- t0;\n", "Line 4"},
      {"StrideZero", Option("custom_stride_x=0"), "custom_stride_x"},
      {"StrideNegative", Option("custom_stride_y=-4"), "custom_stride_y"},
      {"StartAlignment", Option("start_address_alignment_x=0"),
       "start_address_alignment_x"},
  };
}

class FaultyProgramsTest : public testing::TestWithParam<Mistake> {};

TEST_P(FaultyProgramsTest, AreRefusedWithAWord) {
  const Mistake& mistake = GetParam();
  const SummingGraph summing;
  const SummingGraph::Images images(64, 48);
  base::LogCapture log;
  const GraphPtr graph = CreateGraph({Frame(mistake.body)}, {"__in", "__out"},
                                     {images.nodes()[0], images.nodes()[1]});
  if (graph != nullptr) {
    EXPECT_EQ(summing.Compile(graph), nullptr);
  }
  EXPECT_THAT(log.Errors(), Contains(HasSubstr(mistake.error)));
  EXPECT_NE(summing.Compile(images), nullptr);
}

INSTANTIATE_TEST_SUITE_P(Programs, FaultyProgramsTest,
                         testing::ValuesIn(GetMistakes()),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace imx_internal
