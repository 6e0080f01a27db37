#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLLIST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLLIST_H_

#include <algorithm>
#include <iterator>
#include <list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

// A list whose elements stay where they are in memory while others come and go.
//
// It remembers the position that was asked for last, and walks from there: one
// step for the next one. So even reading by position needs the list for one
// thread alone; iterating does not.
template <typename Type>
class ert_TmplList {
 public:
  using value_type = Type;
  using const_iterator = typename std::list<Type>::const_iterator;

  ert_TmplList() = default;
  ert_TmplList(const ert_TmplList& listA) : elementsE(listA.elementsE) {}
  ert_TmplList& operator=(const ert_TmplList& listA) {
    elementsE = listA.elementsE;
    cursorE = elementsE.begin();
    cursorIndexE = 0;
    return *this;
  }

  int32 size() const { return static_cast<int32>(elementsE.size()); }
  // Positions that the list does not have raise.
  Type& operator[](int32 indexA) { return *cursorAt(indexA, size() - 1); }
  const Type& operator[](int32 indexA) const {
    return *cursorAt(indexA, size() - 1);
  }

  // A new element in front of the one at that position, or at the end.
  Type& insert(int32 indexA) {
    cursorE = elementsE.emplace(cursorAt(indexA, size()));
    return *cursorE;
  }
  Type& append() { return insert(size()); }
  // Nothing happens if there is no such element.
  void remove(int32 indexA) {
    if (indexA < 0 || indexA >= size()) return;
    cursorE = elementsE.erase(cursorAt(indexA, size() - 1));
  }
  void clear() { *this = ert_TmplList(); }
  // Appends new elements or removes the last ones.
  void setSize(int32 sizeA) {
    while (size() < sizeA) append();
    while (size() > std::max(sizeA, 0)) remove(size() - 1);
  }

  auto begin() { return elementsE.begin(); }
  auto end() { return elementsE.end(); }
  auto begin() const { return elementsE.begin(); }
  auto end() const { return elementsE.end(); }

 private:
  using Cursor = typename std::list<Type>::iterator;

  Cursor cursorAt(int32 indexA, int32 maxIndexA) const {
    if (indexA < 0 || indexA > maxIndexA) {
      throw ert_RangeError(
          "Type& ert_TmplList<Type>::element( int32 indexA ): indexA '%i' is "
          "out of range [0, %i]",
          indexA, maxIndexA);
    }
    std::advance(cursorE, indexA - cursorIndexE);
    cursorIndexE = indexA;
    return cursorE;
  }

  std::list<Type> elementsE;
  mutable Cursor cursorE = elementsE.begin();
  mutable int32 cursorIndexE = 0;  // Up to size(), which is the end.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLLIST_H_
