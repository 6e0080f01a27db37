#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CLUSTERERCACHE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CLUSTERERCACHE_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/IdxSimArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/PairFilter.h"

FACE_NAMESPACE_BEGIN

// Which records are similar to each other, found out in parts, wherever there
// is time for it:
//
//   part.createPartialCache(0.7f, base, 2, 4);  // The third quarter.
//   ...
//   cache.mergeFrom(part);  // All four of them.
//   cache.symmetrize();
//
// Parts come from other processes. So what they hold is checked before it is
// used.
class vcr_ClustererCache : public ebs_TmplRecord<vcr_ClustererCache> {
 public:
  FACE_CLASS_ID(vcr_ClustererCache)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    auto& filter = selfA.filter;
    visitA("skip both clustered =     ", filter.skipBothClustered);
    visitA("skip equal cluster id =   ", filter.skipEqualClusterId);
    visitA("skip unequal cluster id = ", filter.skipUnequalClusterId);
    visitA("rows =                    ", selfA.rows);
    visitA("cached offset =           ", selfA.cachedOffset);
    visitA("cached rows =             ", selfA.cachedRows);
    visitA("cached values =           ", selfA.cachedValues);
    visitA("merging =                 ", selfA.merging);
    visitA("symmetric =               ", selfA.symmetric);
    visitA("data =                    ", selfA.data);
  }

  void free() override;
  void clear();  // Keeps the filter.

  // A part of all pairs, counted from 0. Parts of one count take about the same
  // time. Returns how many pairs are above the threshold.
  int64 createPartialCache(float thrA, const vcr_CueInfoBase& baseA,
                           int64 partIndexA, int64 partsA);
  // The same for some of the rows that the cache is meant to hold.
  int64 createRawCache(float thrA, const vcr_CueInfoBase& baseA, int32 rowOffsA,
                       int32 rowsA);
  // Takes over what a part has found, and empties it. If that raises, both stay
  // as they are.
  void mergeFrom(vcr_ClustererCache& partialCacheA);
  bool isComplete() const;
  // Before, rows hold the neighbours with lower indices, then all of them, both
  // in ascending order. Raises if the cache is not complete.
  void symmetrize();

  // Each row. Raises if one is missing.
  std::vector<const vcr_IdxSimArr*> rowPtrs() const;

  vcr_PairFilter filter;
  // Of all records. Parts with other numbers are refused, unless this is 0.
  int32 rows = 0;
  // Only some of them may be here.
  int32 cachedOffset = 0;
  int32 cachedRows = 0;
  int64 cachedValues = 0;  // Once the cache is symmetric.
  bool merging = false;    // Whether the data has room for all rows.
  bool symmetric = false;
  ebs_ObjectArr data;

 private:
  void checkPairs() const;
  void checkMergeable(const vcr_ClustererCache& partialCacheA) const;
  void checkRange() const;
  void makeRoomForAll(int32 rowsA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CLUSTERERCACHE_H_
