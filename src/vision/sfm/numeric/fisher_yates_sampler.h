#ifndef VISION_SFM_NUMERIC_FISHER_YATES_SAMPLER_H_
#define VISION_SFM_NUMERIC_FISHER_YATES_SAMPLER_H_

#include <cstdint>
#include <memory>
#include <vector>

#include "util/random/random_base.h"

namespace vision::sfm {

// Draws distinct indices from 0 ... n-1:
//
//   FisherYatesSampler sampler(matches.size(), nullptr);
//   std::vector<int32_t> sample(4);
//   sampler.Sample(&sample);
//
// A draw costs as much as the sample is large, whatever n is.
class FisherYatesSampler {
 public:
  // `generator` must outlive the sampler. With null the sampler takes a
  // generator of its own, always with the same seed.
  FisherYatesSampler(int32_t n, RandomBase* generator);

  // Fills the vector, which keeps its size.
  void Sample(std::vector<int32_t>* samples);

 private:
  std::unique_ptr<RandomBase> own_generator_;
  RandomBase* const generator_;
  std::vector<int32_t> permutation_;  // 0 ... n-1 between calls.
};

}  // namespace vision::sfm

#endif  // VISION_SFM_NUMERIC_FISHER_YATES_SAMPLER_H_
