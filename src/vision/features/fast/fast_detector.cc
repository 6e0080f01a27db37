#include "vision/features/fast/fast_detector.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>
#include <utility>

#include "vision/features/common/exclusion.h"

namespace vision::features::fast {
namespace {

constexpr int kRadius = 3;
constexpr int kDarker = 1, kBrighter = 2;

// Marks the pixels of one row, from `first` to in front of `end`, that differ
// enough from the circle above or below, and from that on the left or right.
// All corners are among them, since the shortest arc spans half the circle. It
// is worth a pass of its own: without branches, the compiler does many at once.
void MarkCandidates(const uint8_t* row, int first, int end,
                    const std::array<int, 32>& circle, int threshold,
                    uint8_t* candidates) {
  constexpr int kBlock = 16;  // A constant, for the compiler's sake.
  // Below 0, even equal pixels differ enough.
  if (end - first < kBlock || threshold < 0) {
    std::fill(candidates + first, candidates + end, 1);
    return;
  }
  const uint8_t least_difference = std::min(threshold, 255);
  for (int start = first; start < end; start += kBlock) {
    start = std::min(start, end - kBlock);
    const uint8_t* const center = row + start;
    const uint8_t* const above = center + circle[0];
    const uint8_t* const right = center + circle[4];
    const uint8_t* const below = center + circle[8];
    const uint8_t* const left = center + circle[12];
    uint8_t block[kBlock];
    for (int i = 0; i < kBlock; ++i) {
      const uint8_t bright =
          std::min(std::max(above[i], below[i]), std::max(left[i], right[i]));
      const uint8_t dark =
          std::max(std::min(above[i], below[i]), std::min(left[i], right[i]));
      const uint8_t brighter = std::max(bright, center[i]) - center[i];
      const uint8_t darker = center[i] - std::min(dark, center[i]);
      block[i] = std::max(brighter, darker) > least_difference;
    }
    std::copy_n(block, kBlock, candidates + start);
  }
}

// The first marked pixel from x on, or the width.
int FindMark(const std::vector<uint8_t>& marks, int x) {
  const void* const found = std::memchr(&marks[x], 1, marks.size() - x);
  return found == nullptr ? marks.size()
                          : static_cast<const uint8_t*>(found) - marks.data();
}

// By how much the first complete arc exceeds the threshold, 0 without one.
int ArcStrength(const uint8_t* pixel, const std::array<int, 32>& circle,
                int arc_length, int side, int threshold) {
  int length = 0, sum = 0;
  for (int k = 0; k < 16 + arc_length - 1; ++k) {
    const int difference = pixel[circle[k]] - *pixel;
    const int excess =
        (side == kBrighter ? difference : -difference) - threshold;
    if (excess <= 0) {
      length = sum = 0;
      continue;
    }
    sum += excess;
    if (++length == arc_length) return sum;
  }
  return 0;
}

// Features must be, and stay, sorted by rows.
void KeepStrongest(int radius, std::vector<Feature>* features) {
  // Whether a feature exceeds those from `other` on, until they are out of
  // reach.
  const auto exceeds = [radius](const Feature& feature, auto other, auto end) {
    for (; other != end && std::abs(other->y - feature.y) <= radius; ++other) {
      if (std::abs(other->x - feature.x) <= radius &&
          other->strength >= feature.strength) {
        return false;
      }
    }
    return true;
  };
  std::vector<Feature> strongest;
  for (auto it = features->begin(); it != features->end(); ++it) {
    if (exceeds(*it, it + 1, features->end()) &&
        exceeds(*it, std::make_reverse_iterator(it), features->rend())) {
      strongest.push_back(*it);
    }
  }
  *features = std::move(strongest);
}

}  // namespace

FastDetector::FastDetector(const FastDetectorOptions& options)
    : options_(options) {
  for (int difference = -255; difference <= 255; ++difference) {
    side_[difference + 255] = difference < -options.threshold  ? kDarker
                              : difference > options.threshold ? kBrighter
                                                               : 0;
  }
}

void FastDetector::Detect(const WImageC<uint8_t, 1>& image,
                          std::vector<Feature>* features) {
  DetectExcluding(image, {}, features);
}

void FastDetector::DetectExcluding(
    const WImageC<uint8_t, 1>& image,
    const std::vector<Feature>& features_to_exclude,
    std::vector<Feature>* features) {
  if (features == nullptr) return;
  features->clear();
  const int width = image.Width(), height = image.Height();
  if (std::min(width, height) <= 2 * kRadius) return;  // No circle fits.
  const bool use_mask = !features_to_exclude.empty();
  if (use_mask) {
    excluded_.Allocate(width, height);
    excluded_.SetZero();
    MarkNeighborhoods<uint8_t>(features_to_exclude,
                               std::max(kRadius, options_.suppression_radius),
                               0, 1, &excluded_);
  }
  const Circle circle = MakeCircle(image.WidthStep());
  std::vector<uint8_t> candidates(width);  // The border is never marked.
  for (int y = kRadius; y < height - kRadius; ++y) {
    const uint8_t* const row = image.Row(y);
    const uint8_t* const excluded = use_mask ? excluded_.Row(y) : nullptr;
    MarkCandidates(row, kRadius, width - kRadius, circle, options_.threshold,
                   candidates.data());
    for (int x = kRadius; (x = FindMark(candidates, x)) < width; ++x) {
      if (use_mask && excluded[x]) continue;
      const int strength = Strength(row + x, circle);
      if (strength > 0) {
        features->push_back({static_cast<float>(x), static_cast<float>(y),
                             static_cast<float>(strength)});
      }
    }
  }
  if (options_.suppression_radius > 0) {
    KeepStrongest(options_.suppression_radius, features);
  }
}

FastDetector::Circle FastDetector::MakeCircle(int width_step) {
  constexpr int kX[16] = {0, 1,  2,  3,  3,  3,  2,  1,
                          0, -1, -2, -3, -3, -3, -2, -1};
  constexpr int kY[16] = {-3, -3, -2, -1, 0, 1,  2,  3,
                          3,  3,  2,  1,  0, -1, -2, -3};
  Circle circle;
  for (int k = 0; k < 32; ++k) circle[k] = kY[k % 16] * width_step + kX[k % 16];
  return circle;
}

int FastDetector::Strength(const uint8_t* pixel, const Circle& circle) const {
  const bool long_arc = options_.detector_type == 1;
  const int sides =
      long_arc ? SidesOfArc12(pixel, circle) : SidesOfArc9(pixel, circle);
  for (const int side : {kDarker, kBrighter}) {
    if ((sides & side) == 0) continue;
    const int strength =
        ArcStrength(pixel, circle, long_arc ? 12 : 9, side, options_.threshold);
    if (strength > 0) return strength;  // There is no room for a second arc.
  }
  return 0;
}

// An arc of 9 holds one of each two opposite pixels.
int FastDetector::SidesOfArc9(const uint8_t* pixel,
                              const Circle& circle) const {
  const uint8_t* const side = side_.data() + 255 - *pixel;
  int sides = kDarker | kBrighter;
  for (const int k : {0, 2, 4, 6, 1, 3, 5, 7}) {
    sides &= side[pixel[circle[k]]] | side[pixel[circle[k + 8]]];
    if (sides == 0) break;
  }
  return sides;
}

// An arc of 12 holds three of the pixels above, below, left and right.
int FastDetector::SidesOfArc12(const uint8_t* pixel,
                               const Circle& circle) const {
  const uint8_t* const side = side_.data() + 255 - *pixel;
  int darker = 0, brighter = 0;
  for (const int k : {0, 4, 8, 12}) {
    darker += side[pixel[circle[k]]] == kDarker;
    brighter += side[pixel[circle[k]]] == kBrighter;
  }
  return (darker >= 3 ? kDarker : 0) | (brighter >= 3 ? kBrighter : 0);
}

}  // namespace vision::features::fast
