/*
 * Checks that a view's strides address the owner's memory and that a default view is empty.
 */
#include "pellux/base/image_view.h"

#include <vector>

#include "gtest/gtest.h"

namespace pellux {
namespace {

TEST(ImageViewTest, StridesLeadToTheSamplesOfTheOwner) {
  // A row has 20 samples but 4 pixels of 3 channels fill only 12; num_samples() counts the other
  // 8, too.
  std::vector<float> samples(2 * 20);
  const ReadWriteTImageView<float> view(4, 2, 3, 20, samples.data());
  EXPECT_EQ(view.num_samples(), samples.size());
  // 1 * 20 + 3 * 3 + 2 * 1 = 31.
  view.data()[1 * view.row_stride() + 3 * view.sample_stride() +
              2 * view.channel_stride()] = 5;
  EXPECT_EQ(samples[31], 5);
  const ReadOnlyTImageView<float>& read_only = view;
  EXPECT_EQ(read_only.data(), samples.data());
}

TEST(ImageViewTest, EmptyViewHasNoSamples) {
  const ReadWriteTImageView<float> view;
  EXPECT_EQ(view.width(), 0);
  EXPECT_EQ(view.num_samples(), 0u);
  EXPECT_EQ(view.channel_stride(), 1u);
  EXPECT_EQ(view.data(), nullptr);
}

}  // namespace
}  // namespace pellux
