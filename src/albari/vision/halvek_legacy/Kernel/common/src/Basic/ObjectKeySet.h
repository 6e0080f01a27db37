#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTKEYSET_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTKEYSET_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// Objects under keys: ebs_ObjectISet under 64-bit integers, ebs_ObjectSSet
// under strings without a double quote.
//
//   ebs_ObjectSSet set;
//   set.set("threshold", ebs_makeObj<ebs_FloatObj>(0.5f));  // Stores a copy.
//   set.set("model").ptr = ptr;  // Shares the object.
//   for (const auto& [key, ref] : set) use(key, ref.object());
//
// People write such sets by hand. After the word "interpret", plain values
// become objects, and 'key' stands for a copy of an earlier one:
//
//   ebs_ObjectSSet 1.00
//   interpret
//   {
//     "scale" = 1.5  "name" = "left eye"  "on" = true  "same" = 'scale'
//   }
//
// In memory and in files, the elements are a block in the order of the keys
// and, behind it, a shorter one of those that came last. So positions change as
// elements are added.
template <typename Key>
class ebs_TmplKeySet : public ebs_ObjectCollection {
 public:
  struct Entry {
    Key key;
    ebs_ObjectRef ref;
  };

  // With equal objects under the same keys.
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  int32 size() const override { return static_cast<int32>(entriesE.size()); }
  const ebs_ObjectPtr& element(int32 positionA) const override;
  auto begin() const { return entriesE.begin(); }
  auto end() const { return entriesE.end(); }
  const Key& key(int32 positionA) const { return entriesE[positionA].key; }

  int32 find(const Key& keyA) const;  // The position, or -1.
  // Whether there is an object under the key.
  bool contains(const Key& keyA) const;

  // These raise if there is no such key, object() also if there is no object.
  const ebs_ObjectRef& objectRef(const Key& keyA) const;
  ebs_ObjectRef& objectRef(const Key& keyA);
  const ebs_ObjectPtr& objectPtr(const Key& keyA) const {
    return objectRef(keyA).ptr;
  }
  const ebs_Object& object(const Key& keyA) const {
    return objectRef(keyA).object(ebs_Object::staticClassId());
  }
  ebs_Object& object(const Key& keyA) {
    return objectRef(keyA).object(ebs_Object::staticClassId());
  }

  // The element under the key, which is empty if it is new.
  ebs_ObjectRef& set(const Key& keyA);
  // The object under the key if it is of just that class, otherwise a new one.
  ebs_Object& set(const Key& keyA, const ebs_ClassId& cidA);
  // Keeps the object that is there if it is of the same class.
  ebs_Object& set(const Key& keyA, const ebs_Object& objectA);
  // Copies all elements of another set.
  void insert(const ebs_TmplKeySet& setA);
  // Nothing happens if there is no such key.
  void remove(const Key& keyA);
  // Puts all elements in the order of the keys.
  void mergeBlocks();

 protected:
  ebs_TmplKeySet() = default;
  ebs_TmplKeySet(const ebs_TmplKeySet&) = default;
  ebs_TmplKeySet& operator=(const ebs_TmplKeySet& setA);
  ebs_Object& setElement(int32 positionA, const ebs_Object& objectA) override;

 private:
  static constexpr int32 kFillMergeSize = 1024;

  void readBlocks(esm_InStream& inA);
  void readList(esm_InStream& inA);
  void readValue(esm_InStream& inA, const Key& keyA);

  std::vector<Entry> entriesE;
  int32 blockSizeE = 0;                   // Of the first block.
  int32 fillMergeSizeE = kFillMergeSize;  // When the second one joins it.
};

extern template class ebs_TmplKeySet<int64>;
extern template class ebs_TmplKeySet<ebs_String>;

// The values of stored objects convert into each other; what is no such value
// raises.

class ebs_ObjectISet : public ebs_TmplKeySet<int64> {
 public:
  FACE_CLASS_ID(ebs_ObjectISet)

  ebs_ObjectISet() = default;
  ebs_ObjectISet(const ebs_ObjectISet&) = default;
  ebs_ObjectISet& operator=(const ebs_ObjectISet&) = default;
  // Adds the elements of an ebs_ObjectSet, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  int32 toInt32(int64 idA) const;
  int32 indexedToInt32(int32 positionA) const;
  double indexedToDouble(int32 positionA) const;
};

class ebs_ObjectSSet : public ebs_TmplKeySet<ebs_String> {
 public:
  FACE_CLASS_ID(ebs_ObjectSSet)

  ebs_ObjectSSet() = default;
  ebs_ObjectSSet(const ebs_ObjectSSet&) = default;
  ebs_ObjectSSet& operator=(const ebs_ObjectSSet&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;

  double toDouble(const ebs_String& stringA) const;
  float toFloat(const ebs_String& stringA) const;
  bool toBool(const ebs_String& stringA) const;
  const ebs_String& toString(const ebs_String& stringA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTKEYSET_H_
