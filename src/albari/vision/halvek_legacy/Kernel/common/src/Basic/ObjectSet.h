#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTSET_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTSET_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplList.h"

FACE_NAMESPACE_BEGIN

// Objects under integer ids, in the order of these. As a collection, too, it
// takes ids where others take positions:
//
//   set.set(0xB001, image);      // Stores a copy.
//   set.set(0xB002).ptr = ptr;   // Shares the object.
//   for (const auto& [id, ref] : set) use(id, ref.object());
class ebs_ObjectSet : public ebs_ObjectCollection {
 public:
  struct Entry {
    int32 id;
    ebs_ObjectRef ref;
  };

  FACE_CLASS_ID(ebs_ObjectSet)

  ebs_ObjectSet() = default;
  ebs_ObjectSet(const ebs_ObjectSet&) = default;

  ebs_ObjectSet& operator=(const ebs_ObjectSet&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  ebs_Object& copy(const ebs_Object& objectA) override;
  // The same ids with the very objects.
  void assignShared(const ebs_ObjectSet& setA) { take(setA, ebs_SHARE); }
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override;
  void free() override { entriesE.clear(); }

  int32 size() const override { return entriesE.size(); }
  const ebs_ObjectPtr& element(int32 positionA) const override {
    return entriesE[positionA].ref.ptr;
  }
  auto begin() const { return entriesE.begin(); }
  auto end() const { return entriesE.end(); }

  bool contains(int32 idA) const { return holdsAt(placeOf(idA), idA); }
  const ebs_ObjectRef& objectRef(int32 idA) const;
  ebs_ObjectRef& objectRef(int32 idA);
  // The element with that id, which is empty if it is new. It stays where it is
  // while others come and go.
  ebs_ObjectRef& set(int32 idA);
  // The object with that id if it is of the class, otherwise a new one.
  ebs_Object& set(int32 idA, const ebs_ClassId& cidA);
  // Keeps the object that is there if it is of the same class.
  ebs_Object& set(int32 idA, const ebs_Object& objectA);
  // Nothing happens if there is no such id.
  void remove(int32 idA);

 protected:
  const ebs_ObjectPtr& elementWithId(int32 idA) const override {
    return objectRef(idA).ptr;
  }
  ebs_Object& setElement(int32 idA, const ebs_Object& objectA) override {
    return objectRef(idA).set(objectA);
  }

 private:
  // The position of an id, or the one where it would have to be inserted.
  int32 placeOf(int32 idA) const;
  bool holdsAt(int32 positionA, int32 idA) const {
    return positionA < size() && entriesE[positionA].id == idA;
  }
  // Raises if the id is in use.
  ebs_ObjectRef& addId(int32 idA);
  void take(const ebs_ObjectSet& setA, ebs_TakeMode modeA);

  ert_TmplList<Entry> entriesE;  // In the order of the ids.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTSET_H_
