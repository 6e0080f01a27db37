#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_NETREF_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_NETREF_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"

FACE_NAMESPACE_BEGIN

// The network of a tracer: its own, or the name of one that tracers share.
class vin_NetRef : public ebs_ObjectRef {
 public:
  vin_NetRef() = default;
  // Copies know only the name of what is shared.
  vin_NetRef(const vin_NetRef& refA) : ebs_ObjectRef(refA) {}
  vin_NetRef& operator=(const vin_NetRef& refA);
  esm_InStream& read(esm_InStream& inA);

  // Null as long as only the name is known, and if it is no such network.
  template <typename Net>
  const Net* net() const {
    const ebs_Object* const object = anyNet();
    return object == nullptr ? nullptr : ebs_cast<Net>(*object);
  }
  const ebs_Object* anyNet() const;

  // Takes the network from an ebs_ObjectSSet that has one of its name. Other
  // data changes nothing.
  void setSharedData(const ebs_Object* dataA);
  // The same set, before that is gone.
  void releaseSharedData(const ebs_Object* dataA);

 private:
  const ebs_Object* findIn(const ebs_Object* dataA) const;

  const ebs_Object* sharedE = nullptr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_NETREF_H_
