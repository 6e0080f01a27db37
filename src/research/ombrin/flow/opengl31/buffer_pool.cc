#include "research/ombrin/flow/opengl31/buffer_pool.h"

#include <algorithm>
#include <unordered_map>

namespace research::ombrin::flow::opengl {
namespace {

class BufferPool {
 public:
  // The index of a free buffer of that size at least. The one whose size comes
  // closest is made larger if need be.
  uint32_t Take(size_t size) {
    size_t best = sizes_.size();
    for (size_t i = 0; i < sizes_.size(); ++i) {
      if (!is_free_[i]) continue;
      if (best == sizes_.size() ||
          Distance(sizes_[i], size) < Distance(sizes_[best], size)) {
        best = i;
      }
    }
    if (best == sizes_.size()) {
      sizes_.push_back(size);
      is_free_.push_back(false);
    }
    sizes_[best] = std::max(sizes_[best], size);
    is_free_[best] = false;
    return best;
  }

  void Release(uint32_t index) { is_free_[index] = true; }

  const std::vector<size_t>& sizes() const { return sizes_; }

 private:
  static size_t Distance(size_t a, size_t b) { return a < b ? b - a : a - b; }

  std::vector<size_t> sizes_;
  std::vector<bool> is_free_;
};

}  // namespace

std::vector<size_t> ShareBuffers(
    std::vector<std::vector<BufferRef>>* programs) {
  std::unordered_map<uint32_t, size_t> last_use;  // By id: a program's index.
  for (size_t i = 0; i < programs->size(); ++i) {
    for (const BufferRef& ref : (*programs)[i]) last_use[ref.id] = i;
  }

  BufferPool pool;
  std::unordered_map<uint32_t, uint32_t> shared;  // By id: its shared buffer.
  for (size_t i = 0; i < programs->size(); ++i) {
    std::vector<uint32_t> finished;
    for (BufferRef& ref : (*programs)[i]) {
      const uint32_t id = ref.id;
      const auto [entry, is_new] = shared.try_emplace(id);
      if (is_new) entry->second = pool.Take(ref.size_in_bytes);
      ref.id = entry->second;
      if (last_use[id] == i) finished.push_back(ref.id);
    }
    // Only now: the program uses all of its buffers at the same time.
    for (const uint32_t index : finished) pool.Release(index);
  }
  return pool.sizes();
}

}  // namespace research::ombrin::flow::opengl
