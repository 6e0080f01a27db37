#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_ATTRIBUTES_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_ATTRIBUTES_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

// What classifiers and scorers take from a data carrier. Attributes are numbers
// with names: "pan", "eye-dist", "lm-conf".

// The face in the carrier, as an image, in colour if asked to and if there is
// any, and its landmarks. Without them, makes both of the pre-cue.
void vcl_getImageGraph(const epi_CommonDCR& dcrA, eim_ImagePtr& imagePtrA,
                       ert_TmplPtr<egp_SpatialGraph>& graphPtrA,
                       bool colorImagePreferredA);

// All that is known of the face: pose, distance of the eyes, light, age, and
// what modules before have filed.
void vcl_getAllAttributes(const epi_CommonDCR& dcrA, ebs_ObjectSSet& outSetA,
                          vde_EulerConvention conventionA);

// One number for each ebs_ObjectSSet of the selection:
//
//   "type" = "pan"         the name of the attribute
//   "map" = "abs(x)"       a formula or an ets_ScalarOperator for its value
//   "default" = 0          what to take, unmapped, without such an attribute
//
// Raises if there is neither the attribute nor a default.
ets_FloatVec vcl_attrVec(const ebs_ObjectSSet& attrSetA,
                         const ebs_ObjectCollection& selectionA);

void vcl_setAttribute(ebs_ObjectSSet& setA, const ebs_String& nameA,
                      float valueA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_ATTRIBUTES_H_
