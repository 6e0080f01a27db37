#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_UTIL_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"

FACE_NAMESPACE_BEGIN

// What a value or an object looks like in a stream.
template <typename T>
std::string written(const T& valueA, esm_IOType ioTypeA = esm_IO_TEXT) {
  esm_OutMemStream out(ioTypeA);
  out << valueA;
  return std::string(static_cast<const char*>(out.data()), out.length());
}

// Reads into an existing value.
template <typename T>
void readFrom(const std::string& dataA, T& valueA,
              esm_IOType ioTypeA = esm_IO_TEXT) {
  esm_InMemStream in(dataA.data(), static_cast<int64>(dataA.size()), ioTypeA);
  in >> valueA;
}

// A new one.
template <typename T>
T readFrom(const std::string& dataA, esm_IOType ioTypeA = esm_IO_TEXT) {
  T value;
  readFrom(dataA, value, ioTypeA);
  return value;
}

// The text of the error that a function raises; empty if it raises none.
template <typename Function>
std::string errorOf(const Function& function) {
  try {
    function();
  } catch (const ert_Error& error) {
    return error.text();
  }
  return "";
}

// Every kind of warning that a function gives, one a line.
template <typename Function>
std::string warningsOf(const Function& function) {
  static std::string warnings;
  warnings.clear();
  ert_setWarningHandler(
      [](const char* textA) { warnings += textA + std::string("\n"); });
  function();
  ert_setWarningHandler(nullptr);
  return warnings;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_UTIL_H_
