/*
 * Stores and compares string arrays and string lists. Both classes share the templates below for
 * searching, comparing and reading a counted run of strings. The array writes a version and its
 * size, while the list writes no version and ends its text form with a closing word or starts its
 * binary form with a mark. Readers empty the container first and then append string by string.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TextList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kArrVersion = 100;
// In front of a list in binary form.
constexpr int32 kBlockMark = 0;

template <typename Strings>
int32 findIn(const Strings& stringsA, const ebs_String& stringA) {
  const auto found = std::find(stringsA.begin(), stringsA.end(), stringA);
  // Without a match this is the distance to the end, which is the size.
  return static_cast<int32>(std::distance(stringsA.begin(), found));
}

template <typename Strings>
bool equal(const Strings& aA, const Strings& bA) {
  // With both ends given, containers of different lengths are unequal and neither is read past its
  // end.
  return std::equal(aA.begin(), aA.end(), bA.begin(), bA.end());
}

template <typename Strings>
void readString(esm_InStream& inA, Strings& stringsA) {
  ebs_String string;
  inA >> string;
  stringsA.append(string);
}

// The count, then the strings.
template <typename Strings>
void readStrings(esm_InStream& inA, Strings& stringsA) {
  // Each string takes at least one byte, its closing zero, so a count above the bytes that are
  // left is refused before the loop.
  const int32 size = inA.readCount(1);
  for (int32 i = 0; i < size; ++i) {
    // A string ends quietly at the end of the data, so the loss shows only here. With a count of 3
    // and the bytes "a b", the first string takes them all, and at i = 1 the message says 2 of 3.
    if (inA.eof()) {
      inA.raiseParseError("%i of %i strings are missing", size - i, size);
    }
    readString(inA, stringsA);
  }
}

}  // namespace

ebs_Object& ebs_StringArr::operator=(const ebs_Object& objectA) {
  // The converted object has this very class, so the defaulted assignment is chosen and this one
  // does not call itself.
  return *this = ebs_convert<ebs_StringArr>(objectA);
}

bool ebs_StringArr::operator==(const ebs_Object& objectA) const {
  const auto* const other = ebs_cast<ebs_StringArr>(objectA);
  return other != nullptr && equal(*this, *other);
}

int32 ebs_StringArr::find(const ebs_String& stringA) const {
  return findIn(*this, stringA);
}

esm_OutStream& ebs_StringArr::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, classId(), kArrVersion, true);
  if (outA.isText()) {
    outA << "size = " << size() << "\n";
    for (const ebs_String& string : *this) outA << string << "\n";
    return outA;
  }
  outA << size();
  for (const ebs_String& string : *this) outA << string;
  return outA;
}

esm_InStream& ebs_StringArr::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_version(inA, classId(), kArrVersion, true);
  free();
  // The form with braces has no count. If the closing brace is missing, the next string finds no
  // opening quote and raises.
  if (inA.isText() && inA.accept("{")) {
    while (!inA.accept("}")) readString(inA, *this);
    return inA;
  }
  if (inA.isText()) inA.expect("size =");
  readStrings(inA, *this);
  return inA;
}

bool ebs_StringList::operator==(const ebs_StringList& listA) const {
  return equal(*this, listA);
}

void ebs_StringList::append(const ebs_StringList& listA) {
  // Without the copy, the loop would walk a list that grows under it.
  const ebs_StringList copy = listA;  // It may be this one.
  for (const ebs_String& string : copy) append(string);
}

int32 ebs_StringList::find(const ebs_String& stringA) const {
  return findIn(*this, stringA);
}

esm_OutStream& ebs_StringList::writeBlock(esm_OutStream& outA) const {
  if (outA.isText()) {
    outA << "\n";
    for (const ebs_String& string : *this) outA << string << "\n";
    return outA << "end_of_list\n";
  }
  // readBlock() expects this order, the mark before the count.
  outA << kBlockMark << size();
  for (const ebs_String& string : *this) outA << string;
  return outA;
}

esm_InStream& ebs_StringList::readBlock(esm_InStream& inA) {
  clear();
  // accept() takes "size =" out of the stream when it matches, which leaves the count next for
  // readStrings() below.
  if (inA.isText() && !inA.accept("size =")) {
    ebs_readTextList(inA, [&] { readString(inA, *this); });
    return inA;
  }
  if (!inA.isText()) {
    int32 mark;
    inA >> mark;
    // The mark is tested before the count, so data in another form is not taken for a number of
    // strings.
    if (mark != kBlockMark) {
      throw ert_Error(
          "esm_InStream& ebs_StringList::readBlock( esm_InStream& inA ): "
          "binary detection failed");
    }
  }
  readStrings(inA, *this);
  return inA;
}

esm_InStream& ebs_StringList::readLines(esm_InStream& inA) {
  clear();
  while (!inA.eof()) {
    ebs_String line;
    line.readLine(inA);
    // An empty line counts only if more data follows, so an empty one at the very end adds no
    // string.
    if (line.length() > 0 || !inA.eof()) append(line);
  }
  return inA;
}

ebs_Object& ebs_StringListObj::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ebs_StringListObj>(objectA);
}

bool ebs_StringListObj::operator==(const ebs_Object& objectA) const {
  const auto* const other = ebs_cast<ebs_StringListObj>(objectA);
  return other != nullptr && list == other->list;
}

esm_OutStream& ebs_StringListObj::write(esm_OutStream& outA) const {
  // No version follows the object header here, unlike in ebs_StringArr, so the block comes
  // directly after it.
  ebs_Object::write(outA);
  return list.writeBlock(outA);
}

esm_InStream& ebs_StringListObj::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  return list.readBlock(inA);
}

FACE_NAMESPACE_END
