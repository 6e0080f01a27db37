#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITIMGCONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITIMGCONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Turns a face into a vfh_BitImgCue: cuts the rectangle between two nodes of a
// reference graph out of it, and tells bright from dark pixels there.
class vfh_BitImgConverter
    : public ebs_TmplRecord<vfh_BitImgConverter, epi_Module> {
 public:
  FACE_CLASS_ID(vfh_BitImgConverter)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("lm ref =        ", selfA.landmarker);
    visitA("ref graph =     ", selfA.refGraph);
    visitA("eye distance =  ", selfA.eyeDistance);
    visitA("warp image =    ", selfA.warpImage);
    visitA("warp graph =    ", selfA.warpGraph);
    visitA("ulc id =        ", selfA.upperLeftId);
    visitA("llc id =        ", selfA.lowerRightId);
    visitA("filter radius = ", selfA.filterRadius);
    visitA("store graph = ", selfA.storeGraph);
    visitA("min eye distance = ", selfA.minEyeDistance, 101);
    visitA("min confidence = ", selfA.minConfidence, 102);
  }

  ebs_ObjectRef landmarker;  // An epi_Module that runs first, if any.
  ebs_ObjectRef refGraph;    // An egp_SpatialGraph with both corners.
  float eyeDistance = 0;     // In the picture of the cue, in pixels.
  // Bends the face until its landmarks lie where the reference has them.
  bool warpImage = false;
  // Otherwise, bends the reference first, so that the rectangle fits the face.
  bool warpGraph = true;
  int32 upperLeftId = 0;
  int32 lowerRightId = 0;
  int32 filterRadius = 0;  // See vfh_BitImgCue::binarize().
  bool storeGraph = true;  // With the cue; vfh_BitImgRelator needs it.
  // Worse faces and smaller ones get no cue. -1 takes all.
  float minEyeDistance = -1;
  float minConfidence = -1;

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITIMGCONVERTER_H_
