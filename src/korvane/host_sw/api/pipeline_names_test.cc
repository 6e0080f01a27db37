/*
 * Checks how names are split and recognised, including names that are nothing but an ending or too
 * short for one.
 */
#include "korvane/host_sw/api/pipeline_names.h"

#include <string>
#include <utility>

#include "gtest/gtest.h"

namespace imx_internal {
namespace {

TEST(PipelineNamesTest, SymbolsTellWhoseTheyAre) {
  const std::pair<const char*, const char*> kBases[] = {
      {"__blur.input.left.lo", "__blur.input.left"},
      {"gain.hi", "gain"},
      {".lo", ""},
      {"lo", "lo"}};
  for (const auto& [name, base] : kBases) {
    EXPECT_EQ(BaseSymbolName(name), base);
    // A name is split exactly if its base differs, as ".lo" does from "".
    EXPECT_EQ(IsSplitSymbolName(name), std::string(name) != base);
  }
  EXPECT_TRUE(IsGeneratedSymbolName("__blur.start.0"));
  EXPECT_TRUE(IsGeneratedSymbolName("blur.ipu_params"));
  EXPECT_FALSE(IsGeneratedSymbolName("gain.hi"));
}

}  // namespace
}  // namespace imx_internal
