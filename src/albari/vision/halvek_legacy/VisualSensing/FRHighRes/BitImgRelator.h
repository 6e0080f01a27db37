#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITIMGRELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITIMGRELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgCue.h"

FACE_NAMESPACE_BEGIN

// Two ways to compare bit images. Both search for the patches of a grid on the
// first face in the second one. The same face moves as a whole, whereas patches
// of another one end up anywhere: the similarity is the part of the grid that
// moved together.

// Has its grid on landmarks.
class vfh_BitImgRelator
    : public ebs_TmplRecord<vfh_BitImgRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfh_BitImgRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =  ", selfA.patchWidth);
    visitA("search width = ", selfA.searchWidth);
    visitA("max dev =      ", selfA.maxDev);
    visitA("ref graph =    ", selfA.refGraph);
    visitA("patch bit =    ", selfA.patchBit);
    visitA("cols =         ", selfA.cols);
  }

  // The first cue needs its graph.
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;

  int32 patchWidth = 32;   // 16 or 32 pixels.
  int32 searchWidth = 96;  // Of the window of places, which is a square.
  // From this difference on, in pixels, neighbours did not move together.
  int32 maxDev = 0;
  ebs_ObjectRef refGraph;  // An egp_SpatialGraph, with the grid row by row.
  int32 patchBit = 12;     // The group of the grid's nodes, -1 for all nodes.
  int32 cols = 0;

 private:
  std::vector<ets_Int2DVec> grid(const vfh_BitImgCue& cueA) const;
  ets_Int2DVec displacement(const ets_Int2DVec& centerA,
                            const vfh_BitImgCue& cue1A,
                            const vfh_BitImgCue& cue2A) const;
};

// Has a grid of adjoining blocks of 32 x 32 pixels, which it finds up to 32
// pixels away.
class vfh_BitImgRigid32Relator
    : public ebs_TmplRecord<vfh_BitImgRigid32Relator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfh_BitImgRigid32Relator)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("xb =    ", selfA.xb);
    visitA("yb =    ", selfA.yb);
    visitA("cols = ", selfA.cols);
    visitA("rows = ", selfA.rows);
    visitA("max dev = ", selfA.maxDev);
    visitA("symmetric = ", selfA.symmetric, 101);
  }

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;

  // The grid, in blocks. There has to be one more on every side.
  int32 xb = 0;
  int32 yb = 0;
  int32 cols = 0;
  int32 rows = 0;
  int32 maxDev = 0;        // As above.
  bool symmetric = false;  // Also searches the other way round.

 private:
  float oneWaySim(const vfh_BitImgCue& cue1A, const vfh_BitImgCue& cue2A) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITIMGRELATOR_H_
