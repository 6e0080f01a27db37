#ifndef KORVANE_SIMULATOR_SPARSE_MEMORY_H_
#define KORVANE_SIMULATOR_SPARSE_MEMORY_H_

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>

#include "korvane/compiler/representation/memory.h"

namespace korvane {

// A memory of any size that knows what was written. Only that can be read, and
// what a source supplies:
//
//   memory.set_source(
//       [](const Place& place) { return 10 * place.y + place.x; });
class SparseMemory final : public Memory {
 public:
  struct Place {
    int32_t index;
    int32_t x;
    int32_t y;

    bool operator<(const Place& other) const;
  };
  // Nothing where the source has no value.
  using Source = std::function<std::optional<int64_t>(const Place& place)>;
  using Fault = std::function<void(const std::string& message)>;

  // Learns of reads from where nothing is. These give 0.
  explicit SparseMemory(Fault on_fault) : on_fault_(std::move(on_fault)) {}
  SparseMemory(const SparseMemory&) = delete;
  SparseMemory& operator=(const SparseMemory&) = delete;

  void set_source(Source source) { source_ = std::move(source); }
  // Moves every access to another place.
  using Translation = std::function<Place(const Place& place)>;
  void set_translation(Translation translation) {
    translation_ = std::move(translation);
  }

  int64_t Read(int32_t index, int32_t x, int32_t y,
               const char* caller) override;
  void Write(int32_t index, int32_t x, int32_t y, int64_t value,
             const char* caller) override;
  bool IsReadable(int32_t, int32_t, int32_t) const override { return true; }
  bool IsInitialized(int32_t index, int32_t x, int32_t y) const override;

  // All that was written.
  std::map<Place, int64_t> Contents() const;
  void Clear();

 private:
  // A value for each lane of a register, as many as are together in an array
  // with its halo.
  static constexpr int32_t kSize = 32;
  struct Column {
    uint32_t is_written = 0;  // One bit for each row.
    int64_t values[kSize];
  };
  struct Sheet {
    std::array<std::unique_ptr<Column>, kSize> columns;
  };
  struct Key {
    int32_t index, x, y;  // The latter two in units of kSize.

    bool operator==(const Key& other) const {
      return index == other.index && x == other.x && y == other.y;
    }
  };
  struct KeyHash {
    // Neighbouring registers never share a place among the recent ones.
    size_t operator()(const Key& key) const {
      return static_cast<uint32_t>(key.index) +
             17 * static_cast<uint32_t>(key.x) +
             31 * static_cast<uint32_t>(key.y);
    }
  };

  // Lanes use the same few registers in turn.
  struct RecentSheet {
    Key key;
    Sheet* sheet = nullptr;
  };

  // Simulated programs spend much of their time in these, so they are inline.
  static int32_t InSheet(int32_t position) {
    return static_cast<int32_t>(static_cast<uint32_t>(position) % kSize);
  }
  static Key KeyOf(const Place& place) {
    const auto sheet_of = [](int32_t position) {
      return static_cast<int32_t>((int64_t{position} - InSheet(position)) /
                                  kSize);
    };
    return {place.index, sheet_of(place.x), sheet_of(place.y)};
  }

  Place Translate(const Place& place) const {
    return translation_ == nullptr ? place : translation_(place);
  }
  // Null if nothing was written there.
  Sheet* FindSheet(const Key& key) const {
    RecentSheet& recent =
        recent_sheets_[KeyHash()(key) % recent_sheets_.size()];
    if (recent.sheet == nullptr || !(recent.key == key)) {
      const auto found = sheets_.find(key);
      if (found == sheets_.end()) return nullptr;
      recent = {key, const_cast<Sheet*>(&found->second)};
    }
    return recent.sheet;
  }
  const int64_t* FindWritten(const Place& place) const {
    const Sheet* const sheet = FindSheet(KeyOf(place));
    if (sheet == nullptr) return nullptr;
    const Column* const column = sheet->columns[InSheet(place.x)].get();
    const int32_t row = InSheet(place.y);
    return column != nullptr && (column->is_written >> row & 1) != 0
               ? &column->values[row]
               : nullptr;
  }

  std::unordered_map<Key, Sheet, KeyHash> sheets_;
  mutable std::array<RecentSheet, 64> recent_sheets_;
  Source source_;
  Translation translation_;
  const Fault on_fault_;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SPARSE_MEMORY_H_
