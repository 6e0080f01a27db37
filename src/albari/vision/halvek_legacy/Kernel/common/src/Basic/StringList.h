/*
 * Declares strings in an array and in a linked list, each with a stored form. The array is itself
 * an object that streams can write and read. The list is a plain container, and ebs_StringListObj
 * wraps it where an object is needed, passing writing and reading on to the list's block form.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STRINGLIST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STRINGLIST_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplList.h"

FACE_NAMESPACE_BEGIN

class ebs_StringArr : public ebs_Object, public ert_TmplArr<ebs_String> {
 public:
  FACE_CLASS_ID(ebs_StringArr)

  ebs_StringArr() = default;
  ebs_StringArr(const ebs_StringArr&) = default;
  ebs_StringArr& operator=(const ebs_StringArr&) = default;
  // Takes an object through ebs_convert and then uses the assignment above.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { clear(); }

  // Test the result against size() before using it as an index.
  int32 find(const ebs_String& stringA) const;  // The size if there is none.
};

class ebs_StringList : public ert_TmplList<ebs_String> {
 public:
  bool operator==(const ebs_StringList& listA) const;

  using ert_TmplList::append;
  // The append() without arguments adds an element and returns it to be filled. It is visible only
  // through the using declaration, as the overloads here would hide it.
  void append(const ebs_String& stringA) { append() = stringA; }
  void append(const ebs_StringList& listA);
  int32 find(const ebs_String& stringA) const;  // The size if there is none.

  // The strings in quotes, or in binary form.
  esm_OutStream& writeBlock(esm_OutStream& outA) const;
  // Replaces the strings held so far. Also takes text with a count after "size =", which
  // writeBlock() does not produce.
  esm_InStream& readBlock(esm_InStream& inA);
  // One string from each line of the rest.
  esm_InStream& readLines(esm_InStream& inA);
};

// The list as an object.
class ebs_StringListObj : public ebs_Object {
 public:
  FACE_CLASS_ID(ebs_StringListObj)

  ebs_StringListObj() = default;
  ebs_StringListObj(const ebs_StringListObj&) = default;
  ebs_StringListObj& operator=(const ebs_StringListObj&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { list.clear(); }

  // Open to callers, who change the strings directly.
  ebs_StringList list;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STRINGLIST_H_
