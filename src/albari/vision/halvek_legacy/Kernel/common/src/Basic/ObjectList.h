#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTLIST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTLIST_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplList.h"

FACE_NAMESPACE_BEGIN

// A list of references to objects of any class. References to its elements stay
// valid until these are removed.
class ebs_ObjectList : public ebs_ObjectCollection,
                       public ert_TmplList<ebs_ObjectRef> {
 public:
  FACE_CLASS_ID(ebs_ObjectList)

  ebs_ObjectList() = default;
  ebs_ObjectList(const ebs_ObjectList&) = default;

  ebs_ObjectList& operator=(const ebs_ObjectList&) = default;
  // Takes arrays and file lists, too, and the names of files, which it loads.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  ebs_Object& copy(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  // Reads whatever it can be assigned from.
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { clear(); }

  int32 size() const override { return ert_TmplList::size(); }
  const ebs_ObjectPtr& element(int32 positionA) const override {
    return (*this)[positionA].ptr;
  }
  using ebs_ObjectCollection::index;
  int32 index(const ebs_Object& objectA) const override;

  using ert_TmplList::append;
  ebs_Object& append(const ebs_Object& objectA) {
    return append().set(objectA);
  }

 protected:
  // Assigns to the object that is there, if there is one.
  ebs_Object& setElement(int32 positionA, const ebs_Object& objectA) override;

 private:
  ebs_ObjectList& take(const ebs_ObjectCollection& collectionA,
                       ebs_TakeMode modeA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTLIST_H_
