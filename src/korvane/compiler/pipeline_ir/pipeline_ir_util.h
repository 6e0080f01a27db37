#ifndef KORVANE_COMPILER_PIPELINE_IR_PIPELINE_IR_UTIL_H_
#define KORVANE_COMPILER_PIPELINE_IR_PIPELINE_IR_UTIL_H_

#include <algorithm>
#include <vector>

#include "base/check.h"
#include "google/protobuf/map.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"

// Maps of stored pipelines. They iterate in an order of their own that changes
// from run to run, so whatever shows in a result walks sorted entries:
//
//   for (const auto* entry : SortedMapEntries(graph.stage_map())) {
//     Print(entry->first, entry->second);
//   }
namespace pipeline_ir {

// The value of a key, or null.
template <typename Key, typename Value>
const Value* FindOrNull(const google::protobuf::Map<Key, Value>& m,
                        const Key& key) {
  const auto it = m.find(key);
  return it == m.end() ? nullptr : &it->second;
}

// The value of a key that must be there.
template <typename Key, typename Value>
const Value& FindOrDie(const google::protobuf::Map<Key, Value>& m,
                       const Key& key) {
  const Value* const value = FindOrNull(m, key);
  CHECK(value != nullptr) << "Cannot find key: " << key;
  return *value;
}

// Pointers to the entries, by ascending key. They live as long as the map stays
// as it is.
template <typename Key, typename Value>
auto SortedMapEntries(const google::protobuf::Map<Key, Value>& m) {
  std::vector<const typename google::protobuf::Map<Key, Value>::value_type*>
      entries;
  entries.reserve(m.size());
  for (const auto& entry : m) entries.push_back(&entry);
  std::sort(entries.begin(), entries.end(),
            [](const auto* a, const auto* b) { return a->first < b->first; });
  return entries;
}

// Drops the binaries of all programs, which are most of a pipeline's size, once
// they are installed. Every program must have one.
void ClearPisaBinaries(PipelineIr* ir);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_PIPELINE_IR_UTIL_H_
