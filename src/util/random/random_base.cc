/*
 * Builds wider numbers, ranges and fractions from the draws of a derived generator. The order and
 * count of draws are part of the result, since they decide what later calls yield.
 */
#include "util/random/random_base.h"

#include "absl/base/casts.h"
#include "base/check.h"

namespace {

// Rejects the lowest (2^bits mod n) draws: as many remain for each result.
template <typename T, typename DrawFunction>
T Uniform(T n, DrawFunction draw) {
  if (n == 0) {
    draw();
    return 0;
  }
  // A power of two divides the range of draws evenly, so no draw is rejected.
  if ((n & (n - 1)) == 0) return draw() & (n - 1);
  // This is 2^bits mod n, computed without overflow. For n = 6 and 32 bits, 4294967295 % 6 + 1 =
  // 4, so draws 0 to 3 are repeated.
  const T limit = static_cast<T>(-1) % n + 1;
  T value;
  do {
    value = draw();
  } while (value < limit);
  return value % n;
}

}  // namespace

uint64_t RandomBase::NextUint64() {
  // Drawn in its own statement so that the first number is surely the high half.
  const uint64_t high = NextUint32();
  return high << 32 | NextUint32();
}

std::string RandomBase::RandomBytes(int32_t desired_len) {
  CHECK_GE(desired_len, 0);
  std::string bytes(desired_len, '\0');
  for (char& byte : bytes) byte = static_cast<char>(NextUint8());
  return bytes;
}

int32_t RandomBase::UniformInt32(int32_t n) {
  CHECK_LE(0, n);
  return Uniform<uint32_t>(n, [this] { return NextUint32(); });
}

uint64_t RandomBase::UniformUint64(uint64_t n) {
  return Uniform<uint64_t>(n, [this] { return NextUint64(); });
}

uint32_t RandomBase::FastUniform(uint32_t n) {
  const uint32_t value = NextUint32();
  return n == 0 ? 0 : value % n;
}

// Random mantissas give numbers from 1 to 2.

float RandomBase::NextFloat() {
  constexpr uint32_t kOne = 0x3F800000;
  return absl::bit_cast<float>(kOne | (NextUint32() & 0x007FFFFF)) - 1.0f;
}

double RandomBase::NextDouble() {
  constexpr uint64_t kOne = 0x3FF0000000000000;
  constexpr uint64_t kMantissa = 0x000FFFFFFFFFFFFF;
  return absl::bit_cast<double>(kOne | (NextUint64() & kMantissa)) - 1.0;
}
