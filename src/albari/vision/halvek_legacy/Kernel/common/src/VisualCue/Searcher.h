#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_SEARCHER_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_SEARCHER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// Finds those of many stored cues that are most similar to a new one:
//
//   searcher.assign(stored, relator);
//   for (float progress = 0; progress < 1;) searcher.clusterStep(&progress);
//   searcher.search(seen, 10, indices, similarities);
class evc_Searcher : public ebs_TmplInterface<evc_Searcher> {
 public:
  FACE_CLASS_ID(evc_Searcher)

  virtual void assign(const ebs_ObjectCollection& cueArrA,
                      const evc_Relator& relatorA);
  // Prepares a part of the search. Tells how much is done, if asked to.
  virtual int32 clusterStep(float* progressPtrA);
  // What was prepared.
  virtual void saveClusterData(esm_OutStream&) const {}
  virtual void loadClusterData(esm_InStream&) {}

  // The best ones, up to sizeA, and how similar they are.
  virtual int32 search(const evc_Cue& probeA, int32 sizeA, ebs_IntArr& idxArrA,
                       ebs_FloatArr& simArrA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_SEARCHER_H_
