/*
 * Copies runs of values between buffers whose element types are known only as numbers at run time.
 * Two nested switches turn the source and destination codes into C++ types, which pick an instance
 * of ConvertRun; it loads, converts and stores value by value through memcpy, so neither buffer
 * has to be aligned. Floating-point values are brought into range before a cast to an integer
 * type, because C++ leaves the cast undefined outside it.
 */
#include "wireless/android/camera/common/android_types_utility.h"

#include <cstring>
#include <limits>
#include <type_traits>

#include "base/log.h"

namespace wireless_android_camera {
namespace common {
namespace {

static_assert(sizeof(void*) != 4 || sizeof(StringView) == 8);

template <typename T>
T Load(const char* from) {
  // A host's bool can be any byte, and reading another one than 0 or 1 as bool
  // is undefined.
  std::conditional_t<std::is_same_v<T, bool>, uint8_t, T> value;
  std::memcpy(&value, from, sizeof(value));
  return static_cast<T>(value);
}

// An ARM processor saturates here, others do as they like.
template <typename To, typename From>
To Truncate(From value) {
  constexpr To kMin = std::numeric_limits<To>::min();
  constexpr To kMax = std::numeric_limits<To>::max();
  // The first value too large is a power of two, which From holds exactly: for int32_t, 1073741824
  // * 2 = 2147483648, whereas kMax itself would be rounded as a float.
  constexpr From kEnd = From{2} * static_cast<From>(kMax / 2 + 1);
  // NaN fails both comparisons below and would reach the cast, which is undefined for it.
  if (value != value) return 0;
  if (value <= static_cast<From>(kMin)) return kMin;
  if (value >= kEnd) return kMax;
  return static_cast<To>(value);
}

template <typename To, typename From>
To Convert(From value) {
  if constexpr (std::is_same_v<To, From>) {
    return value;
  } else if constexpr (std::is_same_v<To, bool>) {
    // NaN differs from zero and becomes true, and so does 0.5, which a cast to an integer would
    // lose.
    return value != From{0};
  } else if constexpr (std::is_integral_v<From> ||
                       std::is_floating_point_v<To>) {
    return static_cast<To>(value);
  } else if constexpr (std::is_same_v<To, uint8_t>) {
    // Bytes saturate as int32_t and then keep the low bits: 300.7 gives 300 and then 44, 1e10
    // gives 2147483647 and then 255.
    return static_cast<uint8_t>(Truncate<int32_t>(value));
  } else {
    return Truncate<To>(value);
  }
}

template <typename From, typename To>
bool ConvertRun(const void* source, int source_offset, void* destination,
                int destination_offset, int count) {
  const char* from =
      static_cast<const char*>(source) + source_offset * sizeof(From);
  char* to = static_cast<char*>(destination) + destination_offset * sizeof(To);
  // The offsets are already applied, so separate parts of one buffer still convert.
  if (from == to && !std::is_same_v<From, To>) {
    LOG(ERROR) << "ArrayStaticCastCopy do not support inplace casting.";
    return false;
  }
  for (int i = 0; i < count; ++i) {
    const To value = Convert<To>(Load<From>(from + i * sizeof(From)));
    std::memcpy(to + i * sizeof(To), &value, sizeof(To));
  }
  return true;
}

// Calls `function` with a number of the type that `code` names; false if it
// names none.
template <typename Function>
bool WithNumberOfType(int32_t code, Function function) {
  switch (code) {
    case kUint8Code:
      return function(uint8_t{});
    case kInt32Code:
      return function(int32_t{});
    case kFloatCode:
      return function(float{});
    case kInt64Code:
      return function(int64_t{});
    case kDoubleCode:
      return function(double{});
    case kUint32Code:
      return function(uint32_t{});
    case kUint64Code:
      return function(uint64_t{});
    case kBoolCode:
      return function(bool{});
    default:
      return false;
  }
}

}  // namespace

bool ArrayStaticCastCopy(const void* source, int32_t source_type,
                         void* destination, int32_t destination_type, int count,
                         int source_offset, int destination_offset) {
  if (source == nullptr || destination == nullptr) {
    LOG(ERROR) << "ArrayStaticCastCopy gets nullptr!";
    return false;
  }
  // WithNumberOfType knows no strings, so this pair is handled before it; a string on one side
  // only falls through and is refused.
  if (source_type == kStringViewCode && destination_type == kStringViewCode) {
    return ConvertRun<StringView, StringView>(
        source, source_offset, destination, destination_offset, count);
  }
  bool converted = false;
  // Kept apart from `converted`, so that a refused in-place run is not also logged as a type
  // mismatch.
  const bool compatible = WithNumberOfType(source_type, [&](auto from) {
    return WithNumberOfType(destination_type, [&](auto to) {
      converted = ConvertRun<decltype(from), decltype(to)>(
          source, source_offset, destination, destination_offset, count);
      return true;
    });
  });
  if (!compatible) {
    LOG(ERROR) << "Call ArrayStaticCastCopy with imcompatible types: "
               << source_type << " vs. " << destination_type;
  }
  return converted;
}

}  // namespace common
}  // namespace wireless_android_camera
