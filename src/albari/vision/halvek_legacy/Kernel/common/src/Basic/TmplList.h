#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLLIST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLLIST_H_

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <memory>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

// A list whose elements stay where they are in memory while others come and go.
template <typename Type>
class ert_TmplList {
  using Holders = std::vector<std::unique_ptr<Type>>;

  // Goes through the elements, not through what holds them.
  template <typename Element, typename Position>
  class Iterator {
   public:
    using iterator_category = std::bidirectional_iterator_tag;
    using value_type = Type;
    using difference_type = std::ptrdiff_t;
    using pointer = Element*;
    using reference = Element&;

    Iterator() = default;
    explicit Iterator(Position positionA) : positionE(positionA) {}

    Element& operator*() const { return **positionE; }
    Element* operator->() const { return positionE->get(); }
    Iterator& operator++() { return ++positionE, *this; }
    Iterator& operator--() { return --positionE, *this; }
    Iterator operator++(int) { return Iterator(positionE++); }
    Iterator operator--(int) { return Iterator(positionE--); }
    bool operator==(const Iterator& otherA) const {
      return positionE == otherA.positionE;
    }
    bool operator!=(const Iterator& otherA) const { return !(*this == otherA); }

   private:
    Position positionE;
  };

 public:
  using value_type = Type;
  using iterator = Iterator<Type, typename Holders::iterator>;
  using const_iterator = Iterator<const Type, typename Holders::const_iterator>;

  ert_TmplList() = default;
  ert_TmplList(const ert_TmplList& listA) {
    for (const Type& element : listA) append() = element;
  }
  ert_TmplList(ert_TmplList&&) noexcept = default;
  ert_TmplList& operator=(ert_TmplList&&) noexcept = default;
  // Elements that both lists have stay where they are, with other values.
  ert_TmplList& operator=(const ert_TmplList& listA) {
    ert_TmplList copy(listA);  // It may lie in one of the elements.
    setSize(copy.size());
    std::move(copy.begin(), copy.end(), begin());
    return *this;
  }

  int32 size() const { return static_cast<int32>(holdersE.size()); }
  // Positions that the list does not have raise.
  Type& operator[](int32 indexA) {
    return *holdersE[check(indexA, size() - 1)];
  }
  const Type& operator[](int32 indexA) const {
    return *holdersE[check(indexA, size() - 1)];
  }

  // A new element in front of the one at that position, or at the end.
  Type& insert(int32 indexA) {
    const auto position = holdersE.begin() + check(indexA, size());
    return **holdersE.insert(position, std::make_unique<Type>());
  }
  Type& append() { return insert(size()); }
  // Nothing happens if there is no such element.
  void remove(int32 indexA) {
    if (indexA < 0 || indexA >= size()) return;
    holdersE.erase(holdersE.begin() + indexA);
  }
  void clear() { holdersE.clear(); }
  // Appends new elements or removes the last ones.
  void setSize(int32 sizeA) {
    while (size() < sizeA) append();
    holdersE.resize(std::max(sizeA, 0));
  }

  iterator begin() { return iterator(holdersE.begin()); }
  iterator end() { return iterator(holdersE.end()); }
  const_iterator begin() const { return const_iterator(holdersE.begin()); }
  const_iterator end() const { return const_iterator(holdersE.end()); }

 private:
  static int32 check(int32 indexA, int32 maxIndexA) {
    if (indexA >= 0 && indexA <= maxIndexA) return indexA;
    throw ert_RangeError(
        "Type& ert_TmplList<Type>::element( int32 indexA ): indexA '%i' is "
        "out of range [0, %i]",
        indexA, maxIndexA);
  }

  Holders holdersE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLLIST_H_
