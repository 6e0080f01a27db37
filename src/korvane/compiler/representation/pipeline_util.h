#ifndef KORVANE_COMPILER_REPRESENTATION_PIPELINE_UTIL_H_
#define KORVANE_COMPILER_REPRESENTATION_PIPELINE_UTIL_H_

#include <algorithm>
#include <vector>

namespace korvane {

// For the short lists of stages and buffers that pipelines consist of.

template <typename T, typename U>
bool Contains(const std::vector<T>& list, const U& value) {
  return std::find(list.begin(), list.end(), value) != list.end();
}

// Every occurrence. False if there is none.
template <typename T, typename U>
bool Remove(const U& value, std::vector<T>* list) {
  const auto end = std::remove(list->begin(), list->end(), value);
  if (end == list->end()) return false;
  list->erase(end, list->end());
  return true;
}

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PIPELINE_UTIL_H_
