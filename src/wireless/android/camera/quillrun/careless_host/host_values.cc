/*
 * Holds a row of values of one type code as raw bytes, zeroed at the start, and writes and prints
 * them through that code. The constructor takes a heap block of the exact size for up to 65,536
 * values; a larger count gets the start of one mapping per thread, so large objects on the same
 * thread share their bytes. Set() and SetBits() find a value by index times element size and
 * ignore indexes past the count.
 */
#include "wireless/android/camera/quillrun/careless_host/host_values.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <sstream>

#include "wireless/android/camera/common/android_types_utility.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Of the type codes. References, and types that do not exist, are at most as
// large as strings.
size_t SizeOf(int32_t type_code) {
  switch (type_code) {
    case common::kUint8Code:
    case common::kBoolCode:
      return 1;
    case common::kInt32Code:
    case common::kUint32Code:
    case common::kFloatCode:
      return 4;
    case common::kInt64Code:
    case common::kUint64Code:
    case common::kDoubleCode:
      return 8;
    default:
      return sizeof(common::StringView);
  }
}

// More than this many come from addresses that the kernel only backs with
// memory where somebody writes.
constexpr uint32_t kMaxOwnedCount = 1 << 16;

// Maps room for 2^32 of the largest elements once per thread, more than a uint32_t count can ask
// for. Each call clears only the first 65,536 bytes, so what is written beyond them would still be
// there for the next large object.
uint8_t* VastMemory() {
  static thread_local void* const memory =
      mmap(nullptr, sizeof(common::StringView) << 32, PROT_READ | PROT_WRITE,
           MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (memory == MAP_FAILED) std::abort();
  constexpr size_t kMostEverWritten = 1 << 16;
  std::memset(memory, 0, kMostEverWritten);
  return static_cast<uint8_t*>(memory);
}

template <typename T>
void Store(T value, uint8_t* to) {
  std::memcpy(to, &value, sizeof(value));
}

// Casting a double that int64_t cannot hold is undefined, so values are clamped just inside its
// limit of about 9.22e18: 1e19 becomes 9e18.
int64_t ToInteger(double value) {
  return static_cast<int64_t>(std::clamp(value, -9e18, 9e18));
}

void StoreAs(int32_t type_code, double value, uint8_t* to) {
  switch (type_code) {
    case common::kUint8Code:
    case common::kBoolCode:
      // Keeps the low 8 bits: 300 is stored as 44 and -1 as 255.
      return Store(static_cast<uint8_t>(ToInteger(value)), to);
    case common::kInt32Code:
    case common::kUint32Code:
      // Serves both signs, as the bits are the same: 4294967295 is stored as the bits of -1.
      return Store(static_cast<int32_t>(ToInteger(value)), to);
    case common::kFloatCode:
      return Store(static_cast<float>(value), to);
    case common::kInt64Code:
    case common::kUint64Code:
      return Store(ToInteger(value), to);
    case common::kDoubleCode:
      return Store(value, to);
  }
}

template <typename T>
T Load(const uint8_t* from) {
  T value;
  std::memcpy(&value, from, sizeof(value));
  return value;
}

}  // namespace

HostValues::HostValues(int32_t type_code, uint32_t count)
    : type_code_(type_code), count_(count) {
  if (count <= kMaxOwnedCount) {
    owned_ = std::make_unique<uint8_t[]>(count * SizeOf(type_code));
  }
  // Even a count of 0 gets a non-null block, so null means a large count and nothing else.
  data_ = owned_ == nullptr ? VastMemory() : owned_.get();
}

void HostValues::Write(const std::vector<double>& values) const {
  for (size_t i = 0; i < values.size(); ++i) Set(i, values[i]);
}

void HostValues::Set(uint32_t index, double value) const {
  if (index >= count_) return;
  StoreAs(type_code_, value, data_ + index * SizeOf(type_code_));
}

void HostValues::SetBits(uint32_t index, uint64_t bits) const {
  // Elements wider than 8 bytes are left alone, since the copy would read past `bits`.
  if (index >= count_ || SizeOf(type_code_) > sizeof(bits)) return;
  std::memcpy(data_ + index * SizeOf(type_code_), &bits, SizeOf(type_code_));
}

std::string HostValues::Print() const {
  constexpr uint32_t kMaxPrinted = 12;
  std::ostringstream text;
  text << "{";
  for (uint32_t i = 0; i < std::min(count_, kMaxPrinted); ++i) {
    const uint8_t* const from = data_ + i * SizeOf(type_code_);
    text << (i == 0 ? "" : ", ");
    switch (type_code_) {
      case common::kUint8Code:
      case common::kBoolCode:
        text << int{*from};
        break;
      case common::kInt32Code:
      case common::kUint32Code:
        // Unsigned values print as signed ones, too: 4294967295 shows as -1.
        text << Load<int32_t>(from);
        break;
      case common::kFloatCode:
        text << Load<float>(from);
        break;
      case common::kDoubleCode:
        text << Load<double>(from);
        break;
      default:
        text << Load<int64_t>(from);
    }
  }
  text << (count_ > kMaxPrinted ? ", ...}" : "}");
  return text.str();
}

}  // namespace quillrun
}  // namespace wireless_android_camera
