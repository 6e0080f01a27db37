#ifndef VISION_SFM_NUMERIC_STD_MT_RANDOM_H_
#define VISION_SFM_NUMERIC_STD_MT_RANDOM_H_

#include <cstdint>
#include <memory>
#include <random>

#include "util/random/random_base.h"

namespace vision::sfm {

// The standard Mersenne twister. Every draw takes a fresh 32-bit number.
class StdMTRandom final : public RandomBase {
 public:
  // Seeds from "/dev/urandom"; throws std::runtime_error without it.
  StdMTRandom();
  explicit StdMTRandom(uint32_t seed) : engine_(seed) {}

  std::unique_ptr<RandomBase> Clone() const override;

  uint8_t NextUint8() override { return NextUint32(); }
  uint16_t NextUint16() override { return NextUint32(); }
  uint32_t NextUint32() override { return engine_(); }

 private:
  std::mt19937 engine_;
};

}  // namespace vision::sfm

#endif  // VISION_SFM_NUMERIC_STD_MT_RANDOM_H_
