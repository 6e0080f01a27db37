#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_DAMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_DAMAGE_H_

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

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_DAMAGE_H_
