#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_EXHAUSTIVE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_EXHAUSTIVE_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Searcher.h"

FACE_NAMESPACE_BEGIN

// Compares a cue with all those assigned. These stay the caller's; neither
// copies nor files get them.
class vcs_Exhaustive : public ebs_TmplRecord<vcs_Exhaustive, evc_Searcher> {
 public:
  FACE_CLASS_ID(vcs_Exhaustive)

  void assign(const ebs_ObjectCollection& cueArrA,
              const evc_Relator& relatorA) override;
  int32 search(const evc_Cue& probeA, int32 sizeA, ebs_IntArr& idxArrA,
               ebs_FloatArr& simArrA) const override;

 private:
  struct Assigned {
    ebs_ObjectRef relator;
    std::vector<const evc_Cue*> cues;
  };

  ebs_Temporary<Assigned> assignedE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_EXHAUSTIVE_H_
