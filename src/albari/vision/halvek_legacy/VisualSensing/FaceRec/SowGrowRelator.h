#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SOWGROWRELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SOWGROWRELATOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ClusterRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrowClusterer.h"

FACE_NAMESPACE_BEGIN

// Relators that also group cues, from before there were clusterers and cluster
// relators. They still work, but to read one raises: the error tells owners of
// old modules which one to use.

class vfr_AdvancedSowGrowRelator
    : public ebs_TmplRecord<vfr_AdvancedSowGrowRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfr_AdvancedSowGrowRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    auto& settings = selfA.settings;
    auto& relator = selfA.clusterRelatorE;
    visitA("sim thr =                    ", settings.thresholds.sim);
    visitA("max sim thr =                ", settings.thresholds.maxSim);
    visitA("fuse thr =                   ", settings.thresholds.fuse);
    visitA("create clusters pairs cap =  ", settings.createClustersPairsCap);
    visitA("assign clusters pairs cap =  ", settings.assignClustersPairsCap);
    visitA("compare clusters pairs cap = ", relator.compareClustersPairsCap);
    visitA("compare clusters norm =      ", relator.compareClustersNorm);
    visitA("compare to cluster norm =    ", relator.compareToClusterNorm);
  }

  esm_InStream& read(esm_InStream& inA) override;

  int32 createClusters(const ebs_ObjectCollection& cueArrA,
                       const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA, int32 maxClusterSizeA) const;
  int32 assignClusters(const ebs_ObjectCollection& cueArrA,
                       const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA) const;
  // These leave it to the cues how similar they are.
  float compareClusters(const ebs_ObjectCollection& cluster1A,
                        const ebs_ObjectCollection& cluster2A) const;
  float compareToCluster(const evc_Cue& cueA,
                         const ebs_ObjectCollection& clusterA) const;

  vfr_SowGrowSettings settings;

 private:
  vfr_StdClusterRelator clusterRelatorE;
};

// Even older: it compares all cues with each other, however many there are.
class vfr_SowGrowClusterRelator
    : public ebs_TmplRecord<vfr_SowGrowClusterRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfr_SowGrowClusterRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("min sow sim thr = ", selfA.minSowSimThr);
    visitA("max sow sim thr = ", selfA.maxSowSimThr);
    visitA("grow sim thr =    ", selfA.growSimThr);
  }

  esm_InStream& read(esm_InStream& inA) override;

  int32 createClusters(const ebs_ObjectCollection& cueArrA,
                       const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA, int32 maxClusterSizeA) const;
  // Here, cues that only reach the threshold are similar enough.
  int32 assignClusters(const ebs_ObjectCollection& cueArrA,
                       const evc_Relator& relatorA, ebs_IntArr& idArrA,
                       float thrA) const;

  float minSowSimThr = 0.7f;
  float maxSowSimThr = 0.98f;
  float growSimThr = 0.7f;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SOWGROWRELATOR_H_
