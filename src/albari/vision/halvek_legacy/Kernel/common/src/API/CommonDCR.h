#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_COMMONDCR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_COMMONDCR_H_

#include <type_traits>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/DCRID.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DataCarrier.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"

FACE_NAMESPACE_BEGIN

class ets_FloatRect;

// What travels through processing modules: an image, all that is known about
// it, and the results, each an object under an epi_DCRID.
//
//   epi_CommonDCR carrier;
//   carrier.set(epi_MAIN_BYTE_IMAGE).ptr = imagePtr;  // Shared, not copied.
//   carrier.setTopFlag(true);                         // Approved: go on.
//   module.in(carrier);
//   carrier = module.out();
//   use(carrier.confidence(), carrier.object<egp_SpatialGraph>(
//                                 epi_MAIN_SPATIAL_GRAPH));
//
// Copies share their entries: what one of them sets, all have. Only copy() and
// clone() make a carrier of its own, without the temporary entries.
class epi_CommonDCR : public ebs_DataCarrier {
 public:
  FACE_CLASS_ID(epi_CommonDCR)

  epi_CommonDCR();
  epi_CommonDCR(const epi_CommonDCR&) = default;

  epi_CommonDCR& operator=(const epi_CommonDCR&) = default;
  // As copy().
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Keeps the entries that the other one has not.
  ebs_Object& copy(const ebs_Object& objectA) override;
  // Without the temporary entries.
  esm_OutStream& write(esm_OutStream& outA) const override;
  // Takes carriers with the old ids, too.
  esm_InStream& read(esm_InStream& inA) override;
  // Those that shared the entries keep them.
  void free() override;
  // Leaves the carrier with entries of its own, which still hold the very
  // objects.
  void unshareEntries();

  const ebs_ObjectSet& entries() const { return *entriesE; }

  bool contains(int32 dcrIdA) const { return entriesE->contains(dcrIdA); }
  // Raises if there is none.
  const ebs_Object& object(int32 dcrIdA) const {
    return entriesE->object(dcrIdA);
  }
  ebs_Object& object(int32 dcrIdA) { return entriesE->object(dcrIdA); }
  // These also raise if it is no T.
  template <typename T>
  const T& object(int32 dcrIdA) const {
    return *check(find<T>(dcrIdA), dcrIdA);
  }
  template <typename T>
  T& object(int32 dcrIdA) {
    return *check(find<T>(dcrIdA), dcrIdA);
  }
  // Null if there is no T.
  template <typename T>
  const T* find(int32 dcrIdA) const;
  template <typename T>
  T* find(int32 dcrIdA) {
    return const_cast<T*>(std::as_const(*this).find<T>(dcrIdA));
  }

  // The same, held: setting an entry may replace its object.
  template <typename T>
  ert_TmplPtr<T> share(int32 dcrIdA) {
    return ert_TmplPtr<T>(&object<T>(dcrIdA));
  }

  // The entry, which is empty if it is new.
  ebs_ObjectRef& set(int32 dcrIdA);
  // The object if it is of this very class, otherwise a new one.
  ebs_Object& set(int32 dcrIdA, const ebs_ClassId& cidA);
  template <typename T>
  T& set(int32 dcrIdA) {
    return static_cast<T&>(set(dcrIdA, T::staticClassId()));
  }
  // Stores a copy.
  ebs_Object& set(int32 dcrIdA, const ebs_Object& objectA);
  // The object as one that no other carrier shares, which may thus change: what
  // is there, a copy of it if others hold it, too, or a new one.
  template <typename T>
  T& own(int32 dcrIdA);
  void remove(int32 dcrIdA) { entriesE->remove(dcrIdA); }
  // Removes what was found out about a face.
  void clearDetections();

  // These stand in entries of their own, in the image's information, or in
  // both; they raise if there is neither. Setting them keeps both in step, and
  // the id of an evc_IdCue, in objects that no other carrier shares.
  int32 imageID() const;
  void imageID(int32 imageIdA);
  int32 imageNr() const;  // Only in the information.
  void imageNr(int32 imageNrA);
  const ebs_String& imageTag() const;
  void imageTag(const ebs_String& imageTagA);
  float confidence() const;
  void confidence(float confidenceA);
  double acquisitionTime() const;  // In seconds.

  // Of the face. Raises if there is none.
  const ets_FloatRect& boundingBox() const;
  int32 trackIdOrMinusOne() const;

  // Keeps the bits of one mask and flips those of the other.
  void changeStatus(ebs_BitField andA, ebs_BitField xorA);

 private:
  template <typename T>
  T* check(T* objectPtrA, int32 dcrIdA) const {
    if (objectPtrA == nullptr) {
      raiseWrongClass(dcrIdA, T::staticClassId(), std::is_const_v<T>);
    }
    return objectPtrA;
  }
  [[noreturn]] void raiseWrongClass(int32 dcrIdA, const ebs_ClassId& cidA,
                                    bool isConstA) const;
  void convertOldIds();

  ert_TmplPtr<ebs_ObjectSet> entriesE;
};

template <typename T>
T& epi_CommonDCR::own(int32 dcrIdA) {
  T* const old = find<T>(dcrIdA);
  if (old != nullptr && old->refCount == 1) return *old;
  set(dcrIdA) =
      old != nullptr ? ebs_ObjectRef(*old) : ebs_ObjectRef(T::staticClassId());
  return object<T>(dcrIdA);
}

template <typename T>
const T* epi_CommonDCR::find(int32 dcrIdA) const {
  if (!contains(dcrIdA)) return nullptr;
  const ebs_ObjectPtr& ptr = entriesE->objectPtr(dcrIdA);
  return ptr ? ebs_cast<T>(*ptr) : nullptr;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_COMMONDCR_H_
