#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_DAMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_DAMAGE_H_

#include <algorithm>
#include <random>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

// Calls functionA( data, ioType ) with the stored forms of a value: cut off at
// every byte, and in binary form also with wrong numbers at every byte.
template <typename T, typename Function>
void forDamagedData(const T& valueA, const Function& functionA) {
  const std::string text = written(valueA);
  for (size_t size = 0; size < text.size(); ++size) {
    functionA(text.substr(0, size), esm_IO_TEXT);
  }
  const std::string binary = written(valueA, esm_IO_BINARY);
  for (size_t i = 0; i < binary.size(); ++i) {
    functionA(binary.substr(0, i), esm_IO_BINARY);
    for (const char* const number :
         {"\xFF\xFF\xFF\xFF", "\0\0\0\0", "\xFF\xFF\xFF\x7F"}) {
      functionA(std::string(binary).replace(i, 4, number, 4), esm_IO_BINARY);
    }
  }
}

// Stored data with a fault somewhere: cut off, or with another number in place
// of what was there.
inline std::string damaged(std::string dataA, esm_IOType ioTypeA,
                           std::mt19937& randomA) {
  if (dataA.empty()) return dataA;
  const size_t place = randomA() % dataA.size();
  if (randomA() % 16 == 0) return dataA.substr(0, place);
  static constexpr int32 kNumbers[] = {
      0,          1,          2,     3,       7,       100,
      -1,         -2,         1000,  0x10000, 1000000, 0x7FFFFFFF,
      0x3FFFFFFF, 0x20000001, 40000, -40000,  -100000, 0x7F800000 /* inf */,
      0x7FC00000 /* NaN */};
  const int32 number = kNumbers[randomA() % std::size(kNumbers)];
  if (ioTypeA == esm_IO_BINARY) {
    return dataA.replace(place, sizeof(number),
                         reinterpret_cast<const char*>(&number),
                         sizeof(number));
  }
  constexpr char kBlanks[] = " \n";
  const size_t start = dataA.find_last_of(kBlanks, place) + 1;
  const size_t end =
      std::min(dataA.find_first_of(kBlanks, place), dataA.size());
  return dataA.replace(start, std::max(end, start) - start,
                       std::to_string(number));
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_DAMAGE_H_
