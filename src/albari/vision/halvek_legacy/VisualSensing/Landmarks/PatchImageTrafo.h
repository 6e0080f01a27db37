#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCHIMAGETRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCHIMAGETRAFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

// Cuts a face out of an image so that it lies as a reference graph does:
// upright, and in the same size. It keeps its tilt and pan. For byte images,
// and for chroma images as long as faces are not bent.
//
//   vlf_PatchImageTrafo trafo;
//   trafo.refGraph.set(meanFace);
//   trafo.refDistance = {kLeftEye, kRightEye, 20};
//   eim_ByteImage patch(64, 64);
//   trafo.process(photo, face, patch);
class vlf_PatchImageTrafo
    : public ebs_TmplRecord<vlf_PatchImageTrafo, vde_ImageTrafo> {
 public:
  FACE_CLASS_ID(vlf_PatchImageTrafo)
  static constexpr ebs_RecordTraits kRecord{105};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =            ", selfA.refGraph);
    visitA("pose vec =             ", selfA.poseVec, 104);
    visitA("node id map =          ", selfA.nodeIdMap, 103);
    visitA("enforce positive pan = ", selfA.enforcePositivePan, 103);
    visitA("depth fit =            ", selfA.depthFit, 102);
    visitA("full warp =            ", selfA.fullWarp);
    visitA("width =                ", selfA.width);
    visitA("height =               ", selfA.height);
    visitA("ref distance =         ", selfA.refDistance);
    visitA("offset =               ", selfA.offset);
    visitA("hist equalization =    ", selfA.histEqualization);
    visitA("filter warp coord adjust = ", selfA.filterWarpCoordAdjust, 105);
  }

  // Text may do without most fields.
  esm_InStream& read(esm_InStream& inA) override;

  bool accepts(const ebs_ClassId& inClassA,
               const ebs_ClassId& outClassA) const override;
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
               eim_Image& outImageA) const override;
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
               eim_Image& outImageA,
               egp_SpatialGraph& outGraphA) const override;

  ebs_ObjectRef refGraph;  // An egp_SpatialGraph.
  ets_Float3DVec poseVec;  // How the reference is turned; 0 for as it is.
  // An ebs_IntArr of the ids of partners, or an ebs_IntAssoc of all names. With
  // it, faces that look to the other side may be taken for their mirror images.
  ebs_ObjectRef nodeIdMap;
  bool enforcePositivePan = false;
  bool depthFit = true;   // Or else take heads for turned as the reference is.
  bool fullWarp = false;  // Bend the face until all its landmarks fit.
  int32 width = -1;  // Of the patch. Negative for that of the output image.
  int32 height = -1;
  vde_RefDistance refDistance;  // In the patch.
  ets_Float2DVec offset;        // Of the face from the middle of the patch.
  bool histEqualization = false;
  bool filterWarpCoordAdjust = false;

 private:
  // What comes of the graph, too, if there is a place for it.
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
               eim_Image& outImageA, egp_SpatialGraph* outGraphPtrA) const;
  egp_SpatialGraph centeredReference() const;
  void warp(const eim_Image& inImageA, const ets_Float2DAlt& altA, int32 widthA,
            int32 heightA, eim_Image& outImageA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCHIMAGETRAFO_H_
