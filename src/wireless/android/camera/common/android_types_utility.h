#ifndef WIRELESS_ANDROID_CAMERA_COMMON_ANDROID_TYPES_UTILITY_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_ANDROID_TYPES_UTILITY_H_

#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace wireless_android_camera {
namespace common {

// How the camera host names the type of the values in a buffer. It may send any
// number, so functions take the code as an int32_t.
enum ElementTypeCode : int32_t {
  kUint8Code = 0,
  kInt32Code = 1,
  kFloatCode = 2,
  kInt64Code = 3,
  kDoubleCode = 4,
  kStringViewCode = 5,
  kUint32Code = 6,
  kUint64Code = 7,
  kBoolCode = 8,
  kReferenceCode = 9,  // Frames and pointers; their values are never copied.
};

// Characters that somebody else keeps. Part of the host's interface.
struct StringView {
  const char* data = nullptr;
  size_t length = 0;
};

// The code of a type that values in buffers can have; kReferenceCode for
// others.
template <typename T>
constexpr ElementTypeCode TypeCodeOf() {
  if (std::is_same_v<T, bool>) return kBoolCode;
  if (std::is_same_v<T, uint8_t>) return kUint8Code;
  if (std::is_same_v<T, float>) return kFloatCode;
  if (std::is_same_v<T, double>) return kDoubleCode;
  if (std::is_same_v<T, StringView>) return kStringViewCode;
  if (std::is_integral_v<T> && sizeof(T) == 4) {
    return std::is_signed_v<T> ? kInt32Code : kUint32Code;
  }
  if (std::is_integral_v<T> && sizeof(T) == 8) {
    return std::is_signed_v<T> ? kInt64Code : kUint64Code;
  }
  return kReferenceCode;
}

// Converts `count` values as 32-bit ARM does: floating-point numbers lose their
// fraction and stop at the ends of an integer type, NaN becomes 0, and integers
// keep their low bits. Strings go only to strings, and only as views.
//
// The offsets count values of each side's own type. The buffers need no
// alignment; they must not overlap, except that values of one type may be
// copied onto themselves.
//
// False, with the reason in the log and the destination untouched, for null
// buffers and for types that do not convert.
bool ArrayStaticCastCopy(const void* source, int32_t source_type,
                         void* destination, int32_t destination_type, int count,
                         int source_offset, int destination_offset);

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_ANDROID_TYPES_UTILITY_H_
