#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_IMAGEPROJECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_IMAGEPROJECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// Cuts a face out of an image, so that its landmarks lie where a reference face
// has them, and maps its pixels:
//
//   ets_FloatVec features;
//   projector.project(photo, landmarks, features);
class vfs_ImageProjector : public ebs_TmplRecord<vfs_ImageProjector> {
 public:
  FACE_CLASS_ID(vfs_ImageProjector)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =  ", selfA.width);
    visitA("height = ", selfA.height);
    visitA("graph =  ", selfA.graph);
    visitA("vector map = ", selfA.vectorMap, 101);
    visitA("normalize landmarks = ", selfA.normalizeLandmarks, 102);
  }
  esm_InStream& read(esm_InStream& inA) override;

  void project(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
               ets_FloatVec& outVecA) const;

  int32 width = 64;  // Of the face, in pixels.
  int32 height = 64;
  egp_SpatialGraph graph;   // The reference face, in these pixels.
  ebs_ObjectRef vectorMap;  // An ets_VectorMap.
  // Whether the landmarks lie exactly there, or the face only comes close.
  bool normalizeLandmarks = true;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_IMAGEPROJECTOR_H_
