#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_HITLOGGER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_HITLOGGER_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec2D.h"

FACE_NAMESPACE_BEGIN

// Where a detector believes that there is something.
class vlf_Hit : public ebs_TmplRecord<vlf_Hit> {
 public:
  FACE_CLASS_ID(vlf_Hit)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec =        ", selfA.vec);
    visitA("weight =     ", selfA.weight);
    visitA("parent idx = ", selfA.parentIdx);
    visitA("parent dev = ", selfA.parentDev);
    visitA("cluster id = ", selfA.clusterId);
  }

  vlf_Hit() = default;
  vlf_Hit(const ets_FloatVec& vecA, float weightA)
      : vec(vecA), weight(weightA) {}
  vlf_Hit(const ets_Float2DVec& positionA, float weightA);

  ets_FloatVec vec;  // Position and whatever else it is about.
  float weight = 0;
  // Of the logger: the closest hit of more weight, or else itself, and how far
  // that is. The cluster is -1 for those left out.
  int32 parentIdx = 0;
  float parentDev = 0;
  int32 clusterId = 0;
};

// Collects hits and makes one of those that lie together:
//
//   logger.clear();
//   for (...) logger.add(hit);
//   for (int32 i = 0, count = logger.cluster(); i < count; ++i) {
//     use(logger.avgHit(i));
//   }
//
// A hit belongs to the closest one of more weight, if that is not too far, and
// with it to all that this one belongs to. The strongest clusters come first.
class vlf_HitLogger : public ebs_TmplRecord<vlf_HitLogger> {
 public:
  FACE_CLASS_ID(vlf_HitLogger)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("collect distance = ", selfA.collectDistance);
    visitA("prune distance =   ", selfA.pruneDistance);
    visitA("min weight =       ", selfA.minWeight);
    visitA("pre alloc =        ", selfA.preAlloc);
  }

  vlf_HitLogger() = default;
  vlf_HitLogger(const vlf_HitLogger& loggerA) : vlf_HitLogger() {
    *this = loggerA;
  }
  // Takes the settings over, but neither hits nor the distance function.
  vlf_HitLogger& operator=(const vlf_HitLogger& loggerA);
  using ebs_TmplRecord::operator=;
  esm_InStream& read(esm_InStream& inA) override;

  void clear();
  // After cluster() it begins again.
  void add(const vlf_Hit& hitA);
  // Returns how many there are.
  int32 cluster();
  // The weighted mean of a cluster, with the weight of all.
  vlf_Hit avgHit(int32 clusterIndexA) const;

  float collectDistance = 0;
  float pruneDistance = -1;  // From a cluster's strongest; negative for any.
  float minWeight = std::numeric_limits<float>::lowest();
  int32 preAlloc = 16;  // How many hits to expect.
  // Gives the square of the distance. Without one the vectors do.
  float (*distance)(const vlf_Hit& hit1A, const vlf_Hit& hit2A) = nullptr;

 private:
  float dist(const vlf_Hit& hit1A, const vlf_Hit& hit2A) const;

  std::vector<vlf_Hit> hitsE;
  std::vector<int32> orderE;  // Their places, by falling weight.
  std::vector<std::vector<int32>> clustersE;  // Each with its strongest first.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_HITLOGGER_H_
