/*
 * Stores values in sheets of 32 by 32 places that come into being with the first write to them,
 * and within a sheet allocates only the columns in use. A bit for each row tells written values
 * from untouched ones. Reads try the written value first, then the source, and then report a fault
 * and give 0.
 */
#include "korvane/simulator/sparse_memory.h"

#include <tuple>

#include "absl/strings/str_cat.h"

namespace korvane {
namespace {

uint32_t BitOf(int32_t row) { return uint32_t{1} << row; }

}  // namespace

bool SparseMemory::Place::operator<(const Place& other) const {
  return std::tie(index, y, x) < std::tie(other.index, other.y, other.x);
}

void SparseMemory::Clear() {
  sheets_.clear();
  // The recent sheets point into sheets_, so they would dangle if they were kept.
  recent_sheets_.fill({});
}

int64_t SparseMemory::Read(int32_t index, int32_t x, int32_t y,
                           const char* caller) {
  const Place place = Translate({index, x, y});
  if (const int64_t* const written = FindWritten(place)) return *written;
  // The source is asked with the translated place, not the caller's.
  const std::optional<int64_t> value =
      source_ == nullptr ? std::nullopt : source_(place);
  if (!value) {
    on_fault_(absl::StrCat(caller, " reads ", place.index, " at (", place.x,
                           ", ", place.y, "), where nothing was written"));
  }
  return value.value_or(0);
}

void SparseMemory::Write(int32_t index, int32_t x, int32_t y, int64_t value,
                         const char*) {
  const Place place = Translate({index, x, y});
  const Key key = KeyOf(place);
  Sheet* sheet = FindSheet(key);
  // Growing an unordered_map doesn't move its elements, so the pointers among the recent sheets
  // stay valid.
  if (sheet == nullptr) sheet = &sheets_[key];
  std::unique_ptr<Column>& column = sheet->columns[InSheet(place.x)];
  if (column == nullptr) column = std::make_unique<Column>();
  const int32_t row = InSheet(place.y);
  column->is_written |= BitOf(row);
  column->values[row] = value;
}

bool SparseMemory::IsInitialized(int32_t index, int32_t x, int32_t y) const {
  const Place place = Translate({index, x, y});
  return FindWritten(place) != nullptr ||
         (source_ != nullptr && source_(place).has_value());
}

std::map<SparseMemory::Place, int64_t> SparseMemory::Contents() const {
  std::map<Place, int64_t> contents;
  for (const auto& [key, sheet] : sheets_) {
    for (int32_t x = 0; x < kSize; ++x) {
      const Column* const column = sheet.columns[x].get();
      for (int32_t y = 0; column != nullptr && y < kSize; ++y) {
        if ((column->is_written & BitOf(y)) == 0) continue;
        // Also holds for negative places: -1 was stored as column 31 of sheet -1, and -1 * 32 + 31
        // = -1.
        contents[{key.index, key.x * kSize + x, key.y * kSize + y}] =
            column->values[y];
      }
    }
  }
  return contents;
}

}  // namespace korvane
