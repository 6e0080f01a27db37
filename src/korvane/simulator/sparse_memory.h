#ifndef KORVANE_SIMULATOR_SPARSE_MEMORY_H_
#define KORVANE_SIMULATOR_SPARSE_MEMORY_H_

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>

#include "korvane/compiler/representation/memory.h"

namespace korvane {

// A memory of any size that knows what was written. Only that can be read, and
// what a source supplies:
//
//   memory.set_source([](const Place& place) { return 10 * place.y + place.x;
//   });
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
  // Lanes run from top to bottom, so these lie together.
  static constexpr int32_t kRows = 32;
  struct Column {
    uint32_t is_written = 0;  // One bit for each row.
    int64_t values[kRows];
  };
  using Key = std::pair<int64_t, int32_t>;  // Index and x, y / kRows.
  struct KeyHash {
    size_t operator()(const Key& key) const;
  };

  // Lanes read the same few registers in turn.
  struct RecentColumn {
    Key key;
    Column* column = nullptr;
  };

  static Key KeyOf(int32_t index, int32_t x, int32_t y);
  Place Translate(const Place& place) const;
  // Null if nothing was written there.
  Column* FindColumn(const Key& key) const;
  // Nothing where nothing was written.
  std::optional<int64_t> Find(const Place& place) const;

  std::unordered_map<Key, Column, KeyHash> columns_;
  mutable std::array<RecentColumn, 64> recent_columns_;
  Source source_;
  Translation translation_;
  const Fault on_fault_;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SPARSE_MEMORY_H_
