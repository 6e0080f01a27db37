#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTFLIST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTFLIST_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplList.h"

FACE_NAMESPACE_BEGIN

// A list of objects that may stand in files of their own, which are loaded when
// the objects are first wanted. A missing file raises only then. A text with
// one file name on each line is such a list, too.
class ebs_ObjectFList : public ebs_ObjectCollection,
                        public ert_TmplList<ebs_ObjectFRef> {
 public:
  FACE_CLASS_ID(ebs_ObjectFList)

  ebs_ObjectFList() = default;
  ebs_ObjectFList(const ebs_ObjectFList&) = default;

  ebs_ObjectFList& operator=(const ebs_ObjectFList&) = default;
  // Takes lists of objects and of file names, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  ebs_Object& copy(const ebs_Object& objectA) override;
  // Objects that have a file are only named.
  esm_OutStream& write(esm_OutStream& outA) const override;
  // Reads whatever it can be assigned from.
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { clear(); }
  // Afterwards no object has a file any more.
  void collectivate() override;

  int32 size() const override { return ert_TmplList::size(); }
  const ebs_ObjectPtr& element(int32 positionA) const override {
    return (*this)[positionA].frPtr.ptr();
  }
  void unload(int32 positionA, bool recursiveA) override;

 protected:
  // Assigns to the object that is there, if there is one.
  ebs_Object& setElement(int32 positionA, const ebs_Object& objectA) override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTFLIST_H_
