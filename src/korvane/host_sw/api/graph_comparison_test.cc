/*
 * Checks the comparison of compiled graphs by the errors it logs. Both graphs start with equal
 * stripes; a test changes stripes_ and calls Compare, which hands them to the second graph and
 * returns the messages. No test sets a layout.
 */
#include <memory>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/imx.h"

namespace {

using korvane::StripeConfig;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// One symbol, one channel and one line buffer, so each kind of comparison has an entry to find.
StripeConfig MakeStripe(int32_t id) {
  StripeConfig stripe;
  stripe.stripe_id = id;
  stripe.stp_configurations[1]["__sum.end.0"] = 64;
  stripe.dma_channel_configurations[2].channel_id = 2;
  stripe.linebuffer_configurations[{0, 3}].image_width = 64;
  return stripe;
}

class GraphComparisonTest : public testing::Test {
 protected:
  GraphComparisonTest() : stripes_{MakeStripe(0), MakeStripe(1)} {
    for (ImxCompiledGraph* graph : {&one_, &two_}) {
      graph->stripes =
          std::make_shared<const ImxCompiledGraph::Stripes>(stripes_);
    }
  }

  // The stripes are copied here, so changes must come before the call. The first graph keeps the
  // copy from the constructor.
  std::vector<std::string> Compare() {
    two_.stripes = std::make_shared<const ImxCompiledGraph::Stripes>(stripes_);
    const base::LogCapture log;
    EXPECT_EQ(ImxCompareCompiledGraphs(&one_, &two_), IMX_SUCCESS);
    return log.Errors();
  }

  ImxCompiledGraph one_{"one"}, two_{"two"};
  ImxCompiledGraph::Stripes stripes_;  // Of the second graph.
};

TEST_F(GraphComparisonTest, PlacesInMemoryDoNotCount) {
  auto& line_buffer = stripes_[1].linebuffer_configurations[{0, 3}];
  line_buffer.fb_base_address = 512;
  line_buffer.enable_chaining = true;
  EXPECT_THAT(Compare(), IsEmpty());
}

// The order of the messages counts: by stripe, then symbols, channels and line buffers. Values of
// the first graph stand before "vs", hence 64 vs 32.
TEST_F(GraphComparisonTest, TellsEachDifference) {
  stripes_[0].stp_configurations[1]["__sum.end.0"] = 32;
  stripes_[0].stp_configurations[1]["__sum.start.0"] = 0;
  stripes_[1].dma_channel_configurations[2].sheet_size = {64, 4};
  stripes_[1].dma_channel_configurations[4] = {};
  stripes_[1].linebuffer_configurations[{0, 3}].fb_rows = 16;
  EXPECT_THAT(
      Compare(),
      ElementsAre(
          "Stripe 0 Symbol value different for 1: __sum.end.0: 64 vs 32",
          "Stripe 0 First stripe config doesn't have STP symbol: __sum.start.0",
          AllOf(HasSubstr("Stripe 1 DMA config different for 2"),
                HasSubstr(",sheet 0:0"), HasSubstr(",sheet 64:4")),
          "Stripe 1 DMA config missing in first config for channel 4",
          HasSubstr("Stripe 1 LB config different for buffer 3")));
}

// Two stripes against one: the comparison ends after this single message.
TEST_F(GraphComparisonTest, NeedsAsManyStripes) {
  stripes_.pop_back();
  EXPECT_THAT(Compare(), ElementsAre("STP configuration size different."));
}

}  // namespace
