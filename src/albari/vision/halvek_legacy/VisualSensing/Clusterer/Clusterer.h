#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CLUSTERER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CLUSTERER_H_

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/CueInfoClusterer.h"

FACE_NAMESPACE_BEGIN

// Groups cues by person, here and now. It remembers the similarities that the
// memory has room for, and measures others again:
//
//   vcr_Clusterer clusterer;
//   clusterer.setMemoryLimit(100000000);
//   clusterer.createClusters(relator, 0.7f, cueInfos);
class vcr_Clusterer
    : public ebs_TmplRecord<vcr_Clusterer, vcr_CueInfoClusterer> {
 public:
  FACE_CLASS_ID(vcr_Clusterer)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("min sim thr =        ", selfA.minSimThr);
    visitA("max sim thr =        ", selfA.maxSimThr);
    visitA("threads =            ", selfA.threadCount);
    visitA("memory limit =       ", selfA.memoryLimitE);
    visitA("min cache coverage = ", selfA.minCacheCoverageE);
    visitA("cache =              ", selfA.cache);
    visitA("fallback clusterer = ", selfA.fallbackClusterer);
  }

  int64 memoryLimit() const override { return memoryLimitE; }
  void setMemoryLimit(int64 bytesA) override { memoryLimitE = bytesA; }
  // The part of the cues whose similarities had room. With less than the
  // minimum, operations don't begin.
  float efficiency() const override { return coverageE.value; }
  float minEfficiency() const override { return minCacheCoverageE; }
  void setMinEfficiency(float efficiencyA) override {
    minCacheCoverageE = efficiencyA;
  }

 protected:
  bool findNeighbours(vcr_ClusterFunction functionA,
                      const vcr_CueInfoBase& cueInfoBaseA,
                      vcr_Neighbours& neighboursA) const override;

 private:
  int64 memoryLimitE = -1;
  float minCacheCoverageE = 0;
  mutable vcr_LastValue<float> coverageE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CLUSTERER_H_
