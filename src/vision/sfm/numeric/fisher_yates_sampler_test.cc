/*
 * Checks that samples are repeatable and distinct, that a borrowed generator is really the one
 * used, and that impossible sizes end the process.
 */
#include "vision/sfm/numeric/fisher_yates_sampler.h"

#include <cstdint>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "util/random/mt_random.h"

namespace vision::sfm {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

std::vector<int32_t> Draw(int size, FisherYatesSampler* sampler) {
  // -1 is no valid index, so a slot left unfilled would show.
  std::vector<int32_t> samples(size, -1);
  sampler->Sample(&samples);
  return samples;
}

TEST(FisherYatesSamplerTest, WithoutGeneratorSamplesAreAlwaysTheSame) {
  FisherYatesSampler sampler(10, nullptr);
  EXPECT_THAT(Draw(4, &sampler), ElementsAre(6, 3, 1, 0));
  // The generator runs on between calls, so the second sample differs from the first.
  EXPECT_THAT(Draw(4, &sampler), ElementsAre(2, 5, 7, 8));
}

TEST(FisherYatesSamplerTest, IndicesAreDistinct) {
  FisherYatesSampler sampler(6, nullptr);
  // Repeated full draws would show a permutation that was not restored after a call.
  for (int i = 0; i < 50; ++i) {
    EXPECT_THAT(Draw(6, &sampler), UnorderedElementsAre(0, 1, 2, 3, 4, 5));
  }
}

TEST(FisherYatesSamplerTest, BorrowsTheCallersGenerator) {
  MTRandom random(0), expected(0);
  FisherYatesSampler sampler(10, &random);
  // An empty sample takes no number from the generator; otherwise the next two expectations would
  // be one number off.
  EXPECT_THAT(Draw(0, &sampler), ElementsAre());
  EXPECT_THAT(Draw(1, &sampler), ElementsAre(expected.NextUint32() % 10));
  EXPECT_EQ(random.NextUint32(), expected.NextUint32());
}

TEST(FisherYatesSamplerDeathTest, ImpossibleSamplesEndTheProcess) {
  EXPECT_DEATH(FisherYatesSampler(-1, nullptr), "n cannot be negative");
  FisherYatesSampler sampler(3, nullptr);
  EXPECT_DEATH(Draw(4, &sampler), "larger than the sample range");
}

}  // namespace
}  // namespace vision::sfm
