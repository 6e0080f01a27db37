#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_DISPRELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_DISPRELATOR_H_

#include <tuple>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/GraphImageRelator.h"

FACE_NAMESPACE_BEGIN

// Compares the jets of two faces, each two where they fit best, and takes the
// mean of their similarities. Those below the threshold count as 0.
class egc_DispCueArrThrRelator
    : public ebs_TmplRecord<egc_DispCueArrThrRelator, evc_DispSimRelator> {
 public:
  FACE_CLASS_ID(egc_DispCueArrThrRelator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("threshold = ", selfA.threshold);
  }

  // Both take egc_APhHomCueArr.
  bool isCue1Class(const ebs_ClassId& classIdA) const override;
  bool isCue2Class(const ebs_ClassId& classIdA) const override;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;

  float threshold = 0;
};

// The same with a factor for each node, before the threshold. Nodes without one
// count as they are.
class egc_DispCueArrThrWgtRelator
    : public ebs_TmplRecord<egc_DispCueArrThrWgtRelator, evc_DispSimRelator> {
 public:
  FACE_CLASS_ID(egc_DispCueArrThrWgtRelator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("threshold = ", selfA.threshold);
    visitA("node weight arr = ", selfA.nodeWeightArr);
  }

  bool isCue1Class(const ebs_ClassId& classIdA) const override;
  bool isCue2Class(const ebs_ClassId& classIdA) const override;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;

  float threshold = 0;
  ebs_FloatArr nodeWeightArr;
};

// Lays an egc_APhBunchGraph on an image. See evc_GraphImageRelator.
class egc_DispGraphImageRelator
    : public ebs_TmplRecord<egc_DispGraphImageRelator, evc_GraphImageRelator> {
 public:
  FACE_CLASS_ID(egc_DispGraphImageRelator)
  static constexpr ebs_RecordTraits kRecord{100,
                                            ebs_REC_NAME | ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("fast disp fraction = ", selfA.fastDispFraction);
    visitA("ignore high levels = ", selfA.ignoreHighLevels);
    visitA("ignore low levels =  ", selfA.ignoreLowLevels);
    visitA("cached positions =   ", selfA.cachedPositions);
  }

  bool isCue1Class(const ebs_ClassId& classIdA) const override;
  // Raises for other graphs.
  void assign(const evc_CueGraphPtr& graphPtrA) override;
  void assign(const evc_CueImagePtr& imagePtrA) override;

  float sim(const evc_CueGraph& graphA, const ege_Cluster2D& clusterA,
            const evc_CueImage& imageA) const override;
  float sim(int32 nodeA, const ets_Float2DVec& positionA) const override;
  using evc_GraphImageRelator::sim;

  // How many of a node's jets are tried, see egc_APhBunchCue::fastDisp().
  float fastDispFraction = 1;
  // Of frequencies.
  int32 ignoreHighLevels = 0;
  int32 ignoreLowLevels = 0;
  // For how many positions of each node results are kept, until another graph
  // or image is assigned.
  int32 cachedPositions = 1;

 protected:
  float match(const evc_CueGraph& graphA, int32 nodeA,
              const evc_CueImage& imageA, const ets_Float2DVec& positionA,
              ets_Float2DVec& vecA) const override;
  float matchAssigned(int32 nodeA, const ets_Float2DVec& positionA,
                      ets_Float2DVec& vecA) const override;

 private:
  struct Match {
    ets_Float2DVec position;
    ets_Float2DVec vec;
    float sim;
  };
  struct Cache {
    std::vector<std::vector<Match>> nodes;
    // With which fraction and levels they were found.
    std::tuple<float, int32, int32> settings;
  };

  mutable ebs_Temporary<Cache> cacheE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_DISPRELATOR_H_
