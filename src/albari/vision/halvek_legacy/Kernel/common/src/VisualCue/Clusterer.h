#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CLUSTERER_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CLUSTERER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

class ebs_Processor;

// Puts cues that a relator finds similar into clusters, such as all pictures of
// one person:
//
//   ebs_IntArr clusters;
//   clusters.size(cues.size(), false);
//   clusters.fill(-1);  // None has a cluster yet.
//   clusterer.createClusters(cues, relator, clusters, 0.7f);
//
// Two cues belong together from the similarity thrA on. What a clusterer does
// not support raises.
class evc_Clusterer : public ebs_TmplInterface<evc_Clusterer> {
 public:
  FACE_CLASS_ID(evc_Clusterer)

  virtual int32 threads() const { return 1; }
  virtual void setThreads(int32 threadsA);
  // In bytes. -1 is no limit, and unknown usage.
  virtual int64 memoryLimit() const { return -1; }
  virtual int64 memoryUsage() const { return -1; }
  virtual void setMemoryLimit(int64 bytesA);
  // -1 if unknown.
  virtual float efficiency() const { return -1; }
  virtual float minEfficiency() const { return 0; }
  virtual void setMinEfficiency(float efficiencyA);
  virtual bool hasProcessorSupport() const { return false; }
  virtual void setProcessor(ebs_Processor* processorPtrA);

  // Take the cluster of each cue, -1 for none, and replace it by the new one.
  // assignClusters() only adds to clusters that there are. A maximum below 0 is
  // none.
  virtual int32 createClusters(const ebs_ObjectCollection& cueArrA,
                               const evc_Relator& relatorA, ebs_IntArr& idArrA,
                               float thrA = -1,
                               int32 maxClusterSizeA = -1) const;
  virtual int32 assignClusters(const ebs_ObjectCollection& cueArrA,
                               const evc_Relator& relatorA, ebs_IntArr& idArrA,
                               float thrA) const;
  // The indices of up to so many cues that stand for all, and how many they
  // are.
  virtual int32 createClusterSubSet(const ebs_ObjectCollection& cueArrA,
                                    const evc_Relator& relatorA, int32 countA,
                                    ebs_IntArr& indexArrA) const = 0;

  // The same with more to say about each cue.
  virtual bool hasCueInfoSupport() const { return false; }
  virtual int32 createClusters(const evc_Relator& relatorA, float thrA,
                               evc_CueInfoArr& cueInfoArrA) const;
  virtual int32 assignClusters(const evc_Relator& relatorA, float thrA,
                               evc_CueInfoArr& cueInfoArrA) const;
  virtual int32 mergeClusters(const evc_Relator& relatorA, float thrA,
                              evc_CueInfoArr& cueInfoArrA) const;
};

// Compares whole clusters, by way of a relator for their cues.
class evc_ClusterRelator : public ebs_TmplInterface<evc_ClusterRelator> {
 public:
  FACE_CLASS_ID(evc_ClusterRelator)

  virtual float compareClusters(
      const evc_Relator& relatorA, const ebs_ObjectCollection& cluster1A,
      const ebs_ObjectCollection& cluster2A) const = 0;
  virtual float compareToCluster(
      const evc_Relator& relatorA, const evc_Cue& cueA,
      const ebs_ObjectCollection& clusterA) const = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CLUSTERER_H_
