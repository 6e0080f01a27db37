#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTARR_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"

FACE_NAMESPACE_BEGIN

// An array of references to objects of any class:
//
//   ebs_ObjectArr arr;
//   arr.append().set(object);  // Holds a copy.
//   arr.setSize(3);            // The other two are empty.
//   arr[1].ptr = ptr;          // Shares the object.
class ebs_ObjectArr : public ebs_ObjectCollection {
 public:
  FACE_CLASS_ID(ebs_ObjectArr)

  ebs_ObjectArr() = default;
  ebs_ObjectArr(const ebs_ObjectArr&) = default;
  ebs_ObjectArr(const ebs_ObjectCollection& collectionA, ebs_TakeMode modeA) {
    assign(collectionA, modeA);
  }

  ebs_ObjectArr& operator=(const ebs_ObjectArr& arrA) {
    assign(arrA, ebs_CLONE);
    return *this;
  }
  // Takes lists and, like copy(), keyed sets, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  ebs_Object& copy(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { refsE.clear(); }

  int32 size() const override { return static_cast<int32>(refsE.size()); }
  const ebs_ObjectPtr& element(int32 positionA) const override;

  ebs_ObjectRef& operator[](int32 positionA) { return refsE[positionA]; }
  const ebs_ObjectRef& operator[](int32 positionA) const {
    return refsE[positionA];
  }
  auto begin() { return refsE.begin(); }
  auto end() { return refsE.end(); }
  auto begin() const { return refsE.begin(); }
  auto end() const { return refsE.end(); }

  // Keeps the first elements. New ones are empty.
  void setSize(int32 sizeA);
  ebs_ObjectRef& append() { return refsE.emplace_back(); }
  // Puts a new object of that class into every element.
  void createAll(const ebs_ClassId& cidA);
  void assign(const ebs_ObjectCollection& collectionA, ebs_TakeMode modeA);
  // Only the elements at these positions, in this order.
  void select(const ebs_ObjectCollection& collectionA,
              const ebs_IntArr& positionsA, ebs_TakeMode modeA);

 protected:
  // Keeps the object that is there if it is of the same class.
  ebs_Object& setElement(int32 positionA, const ebs_Object& objectA) override;

 private:
  std::vector<ebs_ObjectRef> refsE;
};

// What files may hold in place of an array: one, or a keyed set, which is
// registered as an array but in C++ is none. Null for other objects.
const ebs_ObjectCollection* ebs_castToArray(const ebs_Object& objectA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTARR_H_
