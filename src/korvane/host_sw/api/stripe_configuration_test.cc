/*
 * Checks how a line buffer with more readers than the pool allows is split over it and the next
 * one. The lambda turns an error into an empty configuration, so the size alone tells a refusal
 * from a success.
 */
#include "korvane/host_sw/api/stripe_configuration.h"

#include "gtest/gtest.h"

namespace korvane {
namespace {

TEST(ChainLineBuffersTest, SharesReadersWithTheNextOne) {
  common::hardware::LineBufferPoolDescription pool;
  pool.lbp_version = common::hardware::LbpVersion::MIRLOX;
  pool.max_num_line_buffers = 8;
  pool.max_num_line_buffer_consumers = 4;
  const auto chain = [&pool](int32_t id, int32_t num_consumers) {
    StripeConfig config;
    config.linebuffer_configurations[{1, id}].num_consumers = num_consumers;
    return ChainLineBuffers(pool, &config).ok() ? config : StripeConfig();
  };
  EXPECT_EQ(chain(2, 4).linebuffer_configurations.size(), 1u);
  // Five readers are one too many for one buffer: four stay at {1, 2} and the fifth moves to {1,
  // 3}.
  const StripeConfig config = chain(2, 5);
  ASSERT_EQ(config.linebuffer_configurations.size(), 2u);
  const auto& first = config.linebuffer_configurations.at({1, 2});
  const auto& second = config.linebuffer_configurations.at({1, 3});
  EXPECT_TRUE(first.enable_chaining);
  EXPECT_EQ(first.num_consumers, 4);
  EXPECT_EQ(second.num_consumers, 1);
  // The pool can only do it with pairs.
  EXPECT_TRUE(chain(3, 5).linebuffer_configurations.empty());
  EXPECT_TRUE(chain(2, 9).linebuffer_configurations.empty());
}

}  // namespace
}  // namespace korvane
