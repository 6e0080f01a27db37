#ifndef UTIL_RANDOM_MT_RANDOM_H_
#define UTIL_RANDOM_MT_RANDOM_H_

#include <cstdint>
#include <memory>
#include <random>

#include "util/random/random_base.h"

// A Mersenne twister that spreads its seed with an older multiplier than
// std::mt19937 does: the same seed gives other numbers.
class MTRandom final : public RandomBase {
 public:
  explicit MTRandom(uint32_t seed) : engine_(seed) {}

  std::unique_ptr<RandomBase> Clone() const override;

  // Hands out the bytes of one number from low to high before drawing the next.
  uint8_t NextUint8() override;
  // Two bytes, the first one high.
  uint16_t NextUint16() override;
  uint32_t NextUint32() override { return engine_(); }

 private:
  std::mersenne_twister_engine<uint32_t, 32, 624, 397, 31, 0x9908B0DF, 11,
                               0xFFFFFFFF, 7, 0x9D2C5680, 15, 0xEFC60000, 18,
                               1664525>
      engine_;
  uint32_t byte_buffer_ = 0;
  int bytes_left_ = 0;
};

#endif  // UTIL_RANDOM_MT_RANDOM_H_
