#ifndef UTIL_RANDOM_RANDOM_BASE_H_
#define UTIL_RANDOM_RANDOM_BASE_H_

#include <cstdint>
#include <memory>
#include <string>

// A source of random numbers:
//
//   MTRandom random(0);
//   const int32_t dice = 1 + random.UniformInt32(6);
//
// A generator's seed decides all that it ever yields. Derived classes give the
// raw bits; which of them a number is made of is fixed here.
class RandomBase {
 public:
  virtual ~RandomBase() = default;

  // A generator that will yield what this one will.
  virtual std::unique_ptr<RandomBase> Clone() const = 0;

  virtual uint8_t NextUint8() = 0;
  virtual uint16_t NextUint16() = 0;
  virtual uint32_t NextUint32() = 0;
  uint64_t NextUint64();

  std::string RandomBytes(int32_t desired_len);

  // All of 0 ... n-1 are equally likely. n = 0 yields 0, and uses up a number.
  int32_t UniformInt32(int32_t n);
  uint64_t UniformUint64(uint64_t n);
  // Slightly favours small values, but always uses up exactly one number.
  uint32_t FastUniform(uint32_t n);

  // At least 0, below 1.
  float NextFloat();
  double NextDouble();

  uint32_t Draw() { return NextUint32(); }
  uint32_t Draw(uint32_t n) { return FastUniform(n); }
};

#endif  // UTIL_RANDOM_RANDOM_BASE_H_
