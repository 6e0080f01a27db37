#include "korvane/simulator/sparse_memory.h"

#include <tuple>

#include "absl/strings/str_cat.h"
#include "korvane/base/integer_math.h"

namespace korvane {
namespace {

uint32_t RowBit(int32_t y, int32_t rows) {
  return uint32_t{1} << (static_cast<uint32_t>(y) % rows);
}

}  // namespace

bool SparseMemory::Place::operator<(const Place& other) const {
  return std::tie(index, y, x) < std::tie(other.index, other.y, other.x);
}

size_t SparseMemory::KeyHash::operator()(const Key& key) const {
  const uint64_t bits =
      static_cast<uint64_t>(key.first) * 31 + static_cast<uint64_t>(key.second);
  return static_cast<size_t>(bits * 0x9E3779B97F4A7C15 >> 20);
}

SparseMemory::Key SparseMemory::KeyOf(int32_t index, int32_t x, int32_t y) {
  return {int64_t{index} * (int64_t{1} << 32) + x,
          static_cast<int32_t>(base::FloorOfRatio(y, kRows))};
}

SparseMemory::Place SparseMemory::Translate(const Place& place) const {
  return translation_ == nullptr ? place : translation_(place);
}

void SparseMemory::Clear() {
  columns_.clear();
  recent_columns_.fill({});
}

SparseMemory::Column* SparseMemory::FindColumn(const Key& key) const {
  RecentColumn& recent =
      recent_columns_[KeyHash()(key) % recent_columns_.size()];
  if (recent.column == nullptr || recent.key != key) {
    const auto found = columns_.find(key);
    if (found == columns_.end()) return nullptr;
    recent = {key, const_cast<Column*>(&found->second)};
  }
  return recent.column;
}

std::optional<int64_t> SparseMemory::Find(const Place& place) const {
  const Column* const column = FindColumn(KeyOf(place.index, place.x, place.y));
  if (column != nullptr && (column->is_written & RowBit(place.y, kRows)) != 0) {
    return column->values[static_cast<uint32_t>(place.y) % kRows];
  }
  return source_ == nullptr ? std::nullopt : source_(place);
}

int64_t SparseMemory::Read(int32_t index, int32_t x, int32_t y,
                           const char* caller) {
  const Place place = Translate({index, x, y});
  const std::optional<int64_t> value = Find(place);
  if (!value) {
    on_fault_(absl::StrCat(caller, " reads ", place.index, " at (", place.x,
                           ", ", place.y, "), where nothing was written"));
  }
  return value.value_or(0);
}

void SparseMemory::Write(int32_t index, int32_t x, int32_t y, int64_t value,
                         const char*) {
  const Place place = Translate({index, x, y});
  const Key key = KeyOf(place.index, place.x, place.y);
  Column* column = FindColumn(key);
  if (column == nullptr) column = &columns_[key];
  column->is_written |= RowBit(place.y, kRows);
  column->values[static_cast<uint32_t>(place.y) % kRows] = value;
}

bool SparseMemory::IsInitialized(int32_t index, int32_t x, int32_t y) const {
  return Find(Translate({index, x, y})).has_value();
}

std::map<SparseMemory::Place, int64_t> SparseMemory::Contents() const {
  std::map<Place, int64_t> contents;
  for (const auto& [key, column] : columns_) {
    const auto x = static_cast<int32_t>(key.first);
    const auto index = static_cast<int32_t>((key.first - x) >> 32);
    for (int32_t row = 0; row < kRows; ++row) {
      if ((column.is_written & RowBit(row, kRows)) == 0) continue;
      contents[{index, x, key.second * kRows + row}] = column.values[row];
    }
  }
  return contents;
}

}  // namespace korvane
