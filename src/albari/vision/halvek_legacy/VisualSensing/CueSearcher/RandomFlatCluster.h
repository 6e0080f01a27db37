#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_RANDOMFLATCLUSTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_RANDOMFLATCLUSTER_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Searcher.h"

FACE_NAMESPACE_BEGIN

// Compares a cue with the centres of clusters, and then with what is in the
// best of them. It has no way to make clusters: all that would prepare a search
// raises. Classes derived from it can bring them.
class vcs_RandomFlatCluster
    : public ebs_TmplRecord<vcs_RandomFlatCluster, evc_Searcher> {
 public:
  FACE_CLASS_ID(vcs_RandomFlatCluster)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("random seed =    ", selfA.randomSeed);
    visitA("clusters =       ", selfA.clusters);
    visitA("search density = ", selfA.searchDensity);
  }

  void assign(const ebs_ObjectCollection& cueArrA,
              const evc_Relator& relatorA) override;
  int32 clusterStep(float* progressPtrA) override;
  void saveClusterData(esm_OutStream& outA) const override;
  void loadClusterData(esm_InStream& inA) override;
  int32 search(const evc_Cue& probeA, int32 sizeA, ebs_IntArr& idxArrA,
               ebs_FloatArr& simArrA) const override;

  uint32 randomSeed = 0;
  int32 clusters = 0;
  float searchDensity = 0;  // The part of the clusters to look into.

 protected:
  struct Prepared {
    ebs_ObjectRef relator;
    std::vector<const evc_Cue*> cues;
    // All cues, by index: first the centres of the clusters, then the others of
    // each one. These begin at its start and end at the next.
    ebs_IntArr memberIndices;
    ebs_IntArr clusterStarts;
    int32 centreCount = 0;
    bool isReady = true;
  };

  ebs_Temporary<Prepared> preparedE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_RANDOMFLATCLUSTER_H_
