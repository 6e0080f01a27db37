#ifndef KORVANE_BASE_INDEXED_LIST_H_
#define KORVANE_BASE_INDEXED_LIST_H_

#include <cstddef>
#include <list>
#include <map>

namespace base {

// A list that keeps its order and finds its members quickly. A value may stand
// in it several times:
//
//   IndexedList<Instruction*> consumers;
//   consumers.push_back(add);
//   consumers.push_back(add);
//   consumers.EraseOne(add);  // The first of the two.
//
// Only the iterators of erased members become invalid.
template <typename T>
class IndexedList {
 public:
  using value_type = T;
  using const_iterator = typename std::list<T>::const_iterator;

  IndexedList() = default;
  IndexedList(const IndexedList&) = delete;
  IndexedList& operator=(const IndexedList&) = delete;

  bool empty() const { return list_.empty(); }
  size_t size() const { return list_.size(); }
  const T& front() const { return list_.front(); }
  const_iterator begin() const { return list_.begin(); }
  const_iterator end() const { return list_.end(); }

  size_t count(const T& value) const { return index_.count(value); }
  bool contains(const T& value) const { return index_.count(value) > 0; }

  void push_back(const T& value) {
    index_.emplace(value, list_.insert(list_.end(), value));
  }

  // Erases the first member with this value. False if there is none.
  bool EraseOne(const T& value) {
    // A multimap keeps equal keys in the order of their insertion.
    const auto found = index_.lower_bound(value);
    if (found == index_.end() || found->first != value) return false;
    list_.erase(found->second);
    index_.erase(found);
    return true;
  }

  // Erases all members with this value, and says how many they were.
  size_t EraseAll(const T& value) {
    size_t erased = 0;
    while (EraseOne(value)) ++erased;
    return erased;
  }

 private:
  std::list<T> list_;
  std::multimap<T, const_iterator> index_;
};

}  // namespace base

#endif  // KORVANE_BASE_INDEXED_LIST_H_
