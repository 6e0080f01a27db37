#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_INPUT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_INPUT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// What modules need before they can work. Errors begin with functionA, the
// signature of the function that asks.

// Raises if the carrier has no such entry. whatA says what it would be.
void epi_requireInput(const epi_CommonDCR& carrierA, epi_DCRID dcrIdA,
                      const char* whatA, const char* functionA);

// Raises if the carrier has none, or one whose nodes have no positions.
egp_SpatialGraph& epi_inputGraph(epi_CommonDCR& carrierA, epi_DCRID dcrIdA,
                                 const char* functionA);

// Null if there is none, or its file cannot be read.
ebs_Object* epi_accessibleObject(const ebs_ObjectFRef& refA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_INPUT_H_
