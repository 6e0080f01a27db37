/*
 * Writes and reads lists of objects for any list type with the methods used here. Binary data has
 * a count in front, text an end mark. Reading first peeks at the class: a list of the expected
 * type is read element by element, and anything else is read as what it is and then assigned.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_LISTSTREAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_LISTSTREAM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Path.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TextList.h"

FACE_NAMESPACE_BEGIN

// The stream form of ebs_ObjectList and ebs_ObjectFList.

template <typename List>
esm_OutStream& ebs_writeList(esm_OutStream& outA, const List& listA) {
  listA.classId().write(outA);
  if (outA.isText()) {
    for (const auto& element : listA) outA << "\n" << element;
    return outA << "\nend_of_list\n";
  }
  outA << listA.size();
  for (const auto& element : listA) outA << element;
  return outA;
}

// Reads whatever the list can be assigned from. Text may name the file that has
// the list, or consist of nothing but the names of files.
template <typename List>
esm_InStream& ebs_readList(esm_InStream& inA, List& listA) {
  ebs_ClassId classId;
  classId.peek(inA);
  // The class was only peeked at, so the branches below still find the input complete.
  if (!classId.isDerivedFrom(List::staticClassId())) {
    if (classId.number == 0 && inA.isText()) {
      ebs_StringListObj fileNames;
      fileNames.list.readLines(inA);
      listA = fileNames;
    } else {
      ebs_ObjectRef ref;
      inA >> ref;
      // A reference without an object empties the list.
      if (ref.ptr) {
        listA = *ref.ptr;
      } else {
        listA.free();
      }
    }
    return inA;
  }

  listA.free();
  classId.read(inA);
  if (!inA.isText()) {
    const int32 size = inA.readCount(ebs_minElementSize<ebs_ObjectRef>);
    // Each element is appended first and then read in place, so a failure leaves the list partly
    // filled.
    for (int32 i = 0; i < size; ++i) inA >> listA.append();
  } else if (inA.accept("load")) {
    ebs_String fileName;
    inA >> fileName;
    // Has to stay in scope during readFile(), since a file that is loaded may itself name another.
    const ebs_LoadDepth depth;
    listA.readFile(esm_findDataFile(fileName, nullptr));
  } else {
    ebs_readTextList(inA, [&] { inA >> listA.append(); });
  }
  return inA;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_LISTSTREAM_H_
