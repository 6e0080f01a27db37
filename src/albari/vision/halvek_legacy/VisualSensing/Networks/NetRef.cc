/*
 * Resolves the network of a tracer, which is either the referenced object itself or, if that is a
 * string, an object of this name in a shared set. The shared object is only pointed to, so
 * setSharedData has to come before use and releaseSharedData before the set goes.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/NetRef.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

vin_NetRef& vin_NetRef::operator=(const vin_NetRef& refA) {
  // Assigning to itself must not lose the shared network that is already found.
  if (&refA == this) return *this;
  ebs_ObjectRef::operator=(refA);
  // It belonged to the former name.
  sharedE = nullptr;
  return *this;
}

esm_InStream& vin_NetRef::read(esm_InStream& inA) {
  ebs_ObjectRef::read(inA);
  sharedE = nullptr;
  return inA;
}

const ebs_Object* vin_NetRef::anyNet() const {
  const bool isName = ptr && ebs_cast<ebs_StringObj>(*ptr) != nullptr;
  return isName ? sharedE : object();
}

void vin_NetRef::setSharedData(const ebs_Object* dataA) {
  if (const ebs_Object* const found = findIn(dataA)) sharedE = found;
}

void vin_NetRef::releaseSharedData(const ebs_Object* dataA) {
  // Compares first, so that the release of another set leaves the network in place.
  if (sharedE == findIn(dataA)) sharedE = nullptr;
}

const ebs_Object* vin_NetRef::findIn(const ebs_Object* dataA) const {
  if (!ptr || dataA == nullptr) return nullptr;
  const auto* const name = ebs_cast<ebs_StringObj>(*ptr);
  const auto* const set = ebs_cast<ebs_ObjectSSet>(*dataA);
  if (name == nullptr || set == nullptr) return nullptr;
  const int32 position = set->find(name->value);
  return position < 0 ? nullptr : set->element(position).objectPtr;
}

FACE_NAMESPACE_END
