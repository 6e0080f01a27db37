/*
 * Seeds a generator from the system's random device, and clones one by copying its state.
 */
#include "vision/sfm/numeric/std_mt_random.h"

namespace vision::sfm {

StdMTRandom::StdMTRandom() : engine_(std::random_device("/dev/urandom")()) {}

std::unique_ptr<RandomBase> StdMTRandom::Clone() const {
  return std::make_unique<StdMTRandom>(*this);
}

}  // namespace vision::sfm
