#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SOWGROWCLUSTERER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SOWGROWCLUSTERER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Clusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrow.h"

FACE_NAMESPACE_BEGIN

// Groups collections of any size by sow and grow, in blocks that bound the time
// it takes. Clusters never span two blocks, unless they were there before.
struct vfr_SowGrowSettings {
  // As the operations of clusterers.
  int32 createClusters(const ebs_ObjectCollection& cueArrA,
                       const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA, int32 maxClusterSizeA,
                       bool keepImageApartA) const;
  int32 assignClusters(const ebs_ObjectCollection& cueArrA,
                       const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA, bool keepImageApartA) const;

  vfr_SowGrowThresholds thresholds;
  // Roughly as many pairs are compared in each block. -1 is no limit.
  int32 createClustersPairsCap = 25000000;
  int32 assignClustersPairsCap = 25000000;
};

// Chooses the cue that is most similar to all others first, and then always one
// that is neither close to those chosen nor an outlier.
int32 vfr_createClusterSubSet(const ebs_ObjectCollection& cueArrA,
                              const evc_Relator& relatorA, int32 countA,
                              ebs_IntArr& indexArrA);

template <typename Self, bool kKeepImageApart>
class vfr_TmplSowGrowClusterer : public ebs_TmplRecord<Self, evc_Clusterer> {
 public:
  template <typename Record, typename Visitor>
  static void forFields(Record& selfA, const Visitor& visitA) {
    auto& settings = selfA.settings;
    visitA("sim thr =                   ", settings.thresholds.sim);
    visitA("max sim thr =               ", settings.thresholds.maxSim);
    visitA("fuse thr =                  ", settings.thresholds.fuse);
    visitA("create clusters pairs cap = ", settings.createClustersPairsCap);
    visitA("assign clusters pairs cap = ", settings.assignClustersPairsCap);
  }

  int32 createClusters(const ebs_ObjectCollection& cueArrA,
                       const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA = -1,
                       int32 maxClusterSizeA = -1) const override {
    return settings.createClusters(cueArrA, relatorA, idArrA, thrA,
                                   maxClusterSizeA, kKeepImageApart);
  }
  int32 assignClusters(const ebs_ObjectCollection& cueArrA,
                       const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA) const override {
    return settings.assignClusters(cueArrA, relatorA, idArrA, thrA,
                                   kKeepImageApart);
  }
  int32 createClusterSubSet(const ebs_ObjectCollection& cueArrA,
                            const evc_Relator& relatorA, int32 countA,
                            ebs_IntArr& indexArrA) const override {
    return vfr_createClusterSubSet(cueArrA, relatorA, countA, indexArrA);
  }
  using evc_Clusterer::assignClusters;
  using evc_Clusterer::createClusters;

  vfr_SowGrowSettings settings;
};

class vfr_SowGrowClusterer
    : public vfr_TmplSowGrowClusterer<vfr_SowGrowClusterer, false> {
 public:
  FACE_CLASS_ID(vfr_SowGrowClusterer)
};

// Knows that one image shows nobody twice.
class vfr_SowGrowStampClusterer
    : public vfr_TmplSowGrowClusterer<vfr_SowGrowStampClusterer, true> {
 public:
  FACE_CLASS_ID(vfr_SowGrowStampClusterer)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SOWGROWCLUSTERER_H_
