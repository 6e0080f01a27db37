#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_CLUSTERRELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_CLUSTERRELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Clusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ClusterSizeMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Settings.h"

FACE_NAMESPACE_BEGIN

// Compares clusters by the similarities of their cues, of which it takes the
// largest one, the mean or the root mean square.
class vfr_StdClusterRelator
    : public ebs_TmplRecord<vfr_StdClusterRelator, evc_ClusterRelator> {
 public:
  FACE_CLASS_ID(vfr_StdClusterRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("compare clusters pairs cap = ", selfA.compareClustersPairsCap);
    visitA("compare clusters norm =      ", selfA.compareClustersNorm);
    visitA("compare to cluster norm =    ", selfA.compareToClusterNorm);
  }

  float compareClusters(const evc_Relator& relatorA,
                        const ebs_ObjectCollection& cluster1A,
                        const ebs_ObjectCollection& cluster2A) const override;
  float compareToCluster(const evc_Relator& relatorA, const evc_Cue& cueA,
                         const ebs_ObjectCollection& clusterA) const override;

  // Of clusters with as many pairs or more, it compares just so many, always
  // the same ones. -1 is no limit.
  int32 compareClustersPairsCap = 10000;
  vfr_SimNorm compareClustersNorm = vfr_SIM_NORM_RMS;
  vfr_SimNorm compareToClusterNorm = vfr_SIM_NORM_MAX;
};

// Corrects what another relator says about clusters by their size.
class vfr_SimMapClusterRelator
    : public ebs_TmplRecord<vfr_SimMapClusterRelator, evc_ClusterRelator> {
 public:
  FACE_CLASS_ID(vfr_SimMapClusterRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    auto& sizeMap = selfA.sizeMap;
    visitA("cluster relator =           ", selfA.clusterRelator);
    visitA("apply to compareClusters =  ", selfA.applyToCompareClusters);
    visitA("apply to compareToCluster = ", selfA.applyToCompareToCluster);
    visitA("cluster size cap =          ", sizeMap.clusterSizeCap);
    visitA("a =     ", sizeMap.a);
    visitA("b =     ", sizeMap.b);
    visitA("t min = ", sizeMap.tMin);
    visitA("t max = ", sizeMap.tMax);
  }

  // Raises if the settings make no sense, as the default ones do.
  esm_InStream& read(esm_InStream& inA) override;
  void checkConsistency() const;

  float compareClusters(const evc_Relator& relatorA,
                        const ebs_ObjectCollection& cluster1A,
                        const ebs_ObjectCollection& cluster2A) const override;
  float compareToCluster(const evc_Relator& relatorA, const evc_Cue& cueA,
                         const ebs_ObjectCollection& clusterA) const override;

  ebs_ObjectRef clusterRelator;
  bool applyToCompareClusters = false;
  bool applyToCompareToCluster = false;
  vfr_ClusterSizeMap sizeMap;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_CLUSTERRELATOR_H_
