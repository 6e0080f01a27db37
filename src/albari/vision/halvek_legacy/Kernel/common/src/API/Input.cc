/*
 * Fetches what modules need from a carrier or a file reference. A missing entry and a graph
 * without positions give different errors, while an unreadable file gives null.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Input.h"

#include <unistd.h>

FACE_NAMESPACE_BEGIN

void epi_requireInput(const epi_CommonDCR& carrierA, epi_DCRID dcrIdA,
                      const char* whatA, const char* functionA) {
  if (carrierA.contains(dcrIdA)) return;
  throw ert_Error("%s: input %s '%s' not found in data carrier", functionA,
                  whatA, epi_name(dcrIdA));
}

egp_SpatialGraph& epi_inputGraph(epi_CommonDCR& carrierA, epi_DCRID dcrIdA,
                                 const char* functionA) {
  epi_requireInput(carrierA, dcrIdA, "graph", functionA);
  // The entry is known to exist, so null here means that it is of another class.
  auto* const graph = carrierA.find<egp_SpatialGraph>(dcrIdA);
  if (graph == nullptr) {
    throw ert_Error("%s: cannot determine node positions from input RAW graph",
                    functionA);
  }
  return *graph;
}

ebs_Object* epi_accessibleObject(const ebs_ObjectFRef& refA) {
  // The file is tested first, so an unreadable one does not get as far as object().
  return refA.frPtr.isAccessible(R_OK) ? refA.object() : nullptr;
}

FACE_NAMESPACE_END
