/*
 * Makes the searcher classes known to the object catalogue. The setup runs once, however often it
 * is called, and sets up the visual cue library before it registers vcs_create.
 */
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Exhaustive.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/RandomFlatCluster.h"

FACE_NAMESPACE_BEGIN

void vcs_initLib() {
  static ebs_Once once;
  once.run([] {
    evc_initLib();
    ebs_registerCatalogued("vcs", &vcs_create);
  });
}

ebs_Object* vcs_create(uint32 classIdA) {
  return ebs_createOneOf<vcs_Exhaustive, vcs_RandomFlatCluster>("vcs_create",
                                                                classIdA);
}

FACE_NAMESPACE_END
