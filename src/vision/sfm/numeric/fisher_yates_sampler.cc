/*
 * Draws distinct indices by a partial shuffle of a stored permutation, then undoes the shuffle.
 */
#include "vision/sfm/numeric/fisher_yates_sampler.h"

#include <numeric>

#include "base/check.h"
#include "util/random/mt_random.h"

namespace vision::sfm {

FisherYatesSampler::FisherYatesSampler(int32_t n, RandomBase* generator)
    : own_generator_(generator == nullptr ? std::make_unique<MTRandom>(0)
                                          : nullptr),
      generator_(generator == nullptr ? own_generator_.get() : generator) {
  CHECK_GE(n, 0) << "n cannot be negative";
  permutation_.resize(n);
  std::iota(permutation_.begin(), permutation_.end(), 0);
}

void FisherYatesSampler::Sample(std::vector<int32_t>* samples) {
  CHECK(samples != nullptr);
  CHECK_LE(samples->size(), permutation_.size())
      << "Sample size cannot be larger than the sample range";
  std::vector<uint32_t> touched;
  touched.reserve(samples->size());
  uint32_t remaining = permutation_.size();
  for (int32_t& sample : *samples) {
    const uint32_t drawn = generator_->NextUint32() % remaining;
    sample = permutation_[drawn];
    // The last remaining index fills the gap, so no index comes twice: of 0 1 2 3, drawing slot 1
    // leaves 0 3 2.
    permutation_[drawn] = permutation_[--remaining];
    touched.push_back(drawn);
  }
  // Only drawn slots were overwritten, so resetting these restores the whole permutation.
  for (const uint32_t i : touched) permutation_[i] = i;
}

}  // namespace vision::sfm
