/*
 * Answers two questions about a tracer's model, its graph and its specs, from two public
 * references that the derived class or its user fills. Both getters pass their reference to one
 * helper, which copies the object out or raises an error.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_MODELTRACER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_MODELTRACER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tracer.h"

FACE_NAMESPACE_BEGIN

// A tracer that keeps what it can tell about its model. Self is the class
// derived from this one.
template <typename Self>
class vin_TmplModelTracer : public ebs_TmplRecord<Self, vlf_Tracer> {
 public:
  void getRefGraph(egp_SpatialGraph& graphA) const override {
    tell("getRefGraph( egp_SpatialGraph& graphA )", "ref graph", refGraphRef,
         graphA);
  }
  void getSpecs(vlf_Specs& specsA) const override {
    tell("getSpecs( vlf_Specs& specsA )", "specs", specsRef, specsA);
  }

  ebs_ObjectRef refGraphRef;  // An egp_SpatialGraph.
  ebs_ObjectRef specsRef;     // A vlf_Specs.

 private:
  static void tell(const char* functionA, const char* nameA,
                   const ebs_ObjectRef& fromA, ebs_Object& toA) {
    // Without this check the assignment below would go through a null pointer. toA is still
    // untouched when the error leaves, and the text names Self and the getter, ending for example
    // in "no ref graph specified".
    if (!fromA.ptr) {
      throw ert_Error("void %s::%s const:\nno %s specified",
                      Self::staticClassId().name, functionA, nameA);
    }
    toA = *fromA.ptr;
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_MODELTRACER_H_
