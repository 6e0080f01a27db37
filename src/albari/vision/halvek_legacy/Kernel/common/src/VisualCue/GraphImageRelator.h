#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_GRAPHIMAGERELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_GRAPHIMAGERELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// Lays a cue graph on a cue image and tells how well it fits there, and where
// its nodes would fit better:
//
//   relator.assign(graph);
//   relator.assign(cueImage);
//   for (int32 i = 0; i < 5; ++i) {
//     relator.disp(positions, offsets, sims);
//     for (int32 node = 0; node < positions.size(); ++node) {
//       positions[node] += offsets[node];
//     }
//   }
//
// The similarity is that of the nodes on average, unless the graph says how to
// put them together. What concerns the assigned graph and image raises without
// them. Copies and files don't take them over.
class evc_GraphImageRelator
    : public ebs_TmplRecord<evc_GraphImageRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(evc_GraphImageRelator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};

  bool isCue1Class(const ebs_ClassId& classIdA) const override;
  bool isCue2Class(const ebs_ClassId& classIdA) const override;

  virtual void assign(const evc_CueGraphPtr& graphPtrA);
  virtual void assign(const evc_CueImagePtr& imagePtrA);

  using evc_Relator::disp;
  using evc_Relator::sim;
  // Where the graph is.
  float sim(const evc_Cue& cueGraphA, const evc_Cue& cueImageA) const override;
  virtual float sim(const evc_CueGraph& graphA, const ege_Cluster2D& clusterA,
                    const evc_CueImage& imageA) const;
  float sim(const ege_Cluster2D& clusterA) const {
    return sim(graph(), clusterA, image());
  }
  // Of one node.
  virtual float sim(int32 nodeA, const ets_Float2DVec& positionA) const;

  virtual float disp(const evc_CueGraph& graphA, const ege_Cluster2D& clusterA,
                     const evc_CueImage& imageA, ets_Float2DVecArr& vecArrA,
                     ebs_FloatArr& simArrA) const;
  virtual float disp(const ege_Cluster2D& clusterA, ets_Float2DVecArr& vecArrA,
                     ebs_FloatArr& simArrA) const {
    return disp(graph(), clusterA, image(), vecArrA, simArrA);
  }
  float disp(ets_Float2DVecArr& vecArrA, ebs_FloatArr& simArrA) const {
    return disp(graph().positions(), vecArrA, simArrA);
  }
  float disp(int32 nodeA, const ets_Float2DVec& positionA,
             ets_Float2DVec& vecA) const {
    return matchAssigned(nodeA, positionA, vecA);
  }

 protected:
  const evc_CueGraph& graph() const;
  const evc_CueImage& image() const;
  bool hasBoth() const { return assignedE.graph && assignedE.image; }

  // How well a node fits at a position, and where from there it fits better.
  virtual float match(const evc_CueGraph& graphA, int32 nodeA,
                      const evc_CueImage& imageA,
                      const ets_Float2DVec& positionA,
                      ets_Float2DVec& vecA) const;
  // The same for the assigned graph and image, of which results may be kept.
  virtual float matchAssigned(int32 nodeA, const ets_Float2DVec& positionA,
                              ets_Float2DVec& vecA) const {
    return match(graph(), nodeA, image(), positionA, vecA);
  }

 private:
  struct Assigned {
    evc_CueGraphPtr graph;
    evc_CueImagePtr image;
  };

  ebs_Temporary<Assigned> assignedE;
};

// Looks for a better place by trying all positions in a square around the given
// one, which is kept unless another one is truly better.
//
// With the cache, which works for a step of exactly 1, disp() of all assigned
// nodes compares those that move by whole pixels only where they have not been,
// and those that move by less than half a pixel not at all. Assign the image
// again after changing it.
class evc_ScanDispGraphImageRelator
    : public ebs_TmplRecord<evc_ScanDispGraphImageRelator,
                            evc_GraphImageRelator> {
 public:
  FACE_CLASS_ID(evc_ScanDispGraphImageRelator)
  static constexpr ebs_RecordTraits kRecord{101, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("scan width = ", selfA.scanWidth);
    visitA("scan step =  ", selfA.scanStep);
    visitA("use cache = ", selfA.useCache, 101);
  }

  void assign(const evc_CueGraphPtr& graphPtrA) override;
  void assign(const evc_CueImagePtr& imagePtrA) override;

  // Without places, these raise.
  using evc_GraphImageRelator::disp;
  float disp(const evc_CueGraph& graphA, const ege_Cluster2D& clusterA,
             const evc_CueImage& imageA, ets_Float2DVecArr& vecArrA,
             ebs_FloatArr& simArrA) const override;
  float disp(const ege_Cluster2D& clusterA, ets_Float2DVecArr& vecArrA,
             ebs_FloatArr& simArrA) const override;

  float scanWidth = 0;
  float scanStep = 0;
  bool useCache = false;

 protected:
  float match(const evc_CueGraph& graphA, int32 nodeA,
              const evc_CueImage& imageA, const ets_Float2DVec& positionA,
              ets_Float2DVec& vecA) const override;

 private:
  // The last scan of a node: similarities row by row, around a position that is
  // less than half a pixel away.
  struct Scan {
    ets_Float2DVec position;
    ert_TmplArr<float> sims;
    float best = 0;
    ets_Float2DVec vec;
  };

  int32 steps() const;
  // Tries the position and all others. simA( column, row, position ) gives the
  // similarities of these.
  template <typename Sim>
  float scan(const ets_Float2DVec& positionA, float simThereA,
             ets_Float2DVec& vecA, const Sim& simA) const;
  void clearCache();
  float matchCached(int32 nodeA, const ets_Float2DVec& positionA,
                    ets_Float2DVec& vecA) const;

  struct Cache {
    std::vector<Scan> nodes;  // None without cache.
    float scanWidth = 0;      // That they were made for.
  };

  mutable ebs_Temporary<Cache> cacheE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_GRAPHIMAGERELATOR_H_
