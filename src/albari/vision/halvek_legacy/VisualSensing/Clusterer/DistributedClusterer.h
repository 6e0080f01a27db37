#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_DISTRIBUTEDCLUSTERER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_DISTRIBUTEDCLUSTERER_H_

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/CueInfoClusterer.h"

FACE_NAMESPACE_BEGIN

// Groups cues by person as vcr_Clusterer does, but may have a processor compare
// them, which can cut that job into parts and spread them over machines:
//
//   vcr_DistributedClusterer clusterer;
//   clusterer.setProcessor(&processor);
//   clusterer.createClusters(relator, 0.7f, cueInfos);
class vcr_DistributedClusterer
    : public ebs_TmplRecord<vcr_DistributedClusterer, vcr_CueInfoClusterer> {
 public:
  FACE_CLASS_ID(vcr_DistributedClusterer)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("min sim thr =        ", selfA.minSimThr);
    visitA("max sim thr =        ", selfA.maxSimThr);
    visitA("threads =            ", selfA.threadCount);
    visitA("cache =              ", selfA.cache);
    visitA("fallback clusterer = ", selfA.fallbackClusterer);
  }

  float efficiency() const override { return 1; }
  float minEfficiency() const override { return 1; }
  bool hasProcessorSupport() const override { return true; }
  // It stays the caller's. Null for none.
  void setProcessor(ebs_Processor* processorPtrA) override {
    processorE = processorPtrA;
  }

 protected:
  bool findNeighbours(vcr_ClusterFunction functionA,
                      const vcr_CueInfoBase& cueInfoBaseA,
                      vcr_Neighbours& neighboursA) const override;

 private:
  ebs_Processor* processorE = nullptr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_DISTRIBUTEDCLUSTERER_H_
