#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_SIMCACHE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_SIMCACHE_H_

#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/IdxSimArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/PairFilter.h"

FACE_NAMESPACE_BEGIN

// Remembers which records are similar to each other, row by row, until its
// memory is used up:
//
//   vcr_SimCache cache;
//   cache.maxCacheBytes = 1000000;
//   cache.create(0.7f, base);
//   for (const vcr_IdxSim& neighbour : cache.rows[0]) ...
//
// Files and copies hold the settings only.
class vcr_SimCache : public ebs_TmplRecord<vcr_SimCache> {
 public:
  FACE_CLASS_ID(vcr_SimCache)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    auto& filter = selfA.filter;
    visitA("max cache bytes =       ", selfA.maxCacheBytes);
    visitA("skip both clustered =   ", filter.skipBothClustered);
    visitA("skip equal cluster id = ", filter.skipEqualClusterId);
    visitA("skip unequal cluster id = ", filter.skipUnequalClusterId);
  }

  // Similarities have to be above the threshold.
  void create(float thrA, const vcr_CueInfoBase& baseA);
  void free() override { rows.clear(); }
  int64 bytes() const;

  int64 maxCacheBytes = -1;  // No limit. The last row may exceed it.
  vcr_PairFilter filter;

  // Of the first records. Each has all neighbours in ascending order.
  ebs_Temporary<std::vector<vcr_IdxSimArr>> rows;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_SIMCACHE_H_
