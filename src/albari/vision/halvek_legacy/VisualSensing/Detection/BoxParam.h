#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_BOXPARAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_BOXPARAM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// How the box of a face follows from its landmarks. Its size is in units of how
// far these spread; shifts are in units of the box.
class vde_BoxParam : public ebs_TmplRecord<vde_BoxParam> {
 public:
  FACE_CLASS_ID(vde_BoxParam)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("aspect ratio = ", selfA.aspectRatio);
    visitA("scale =        ", selfA.scale);
    visitA("offset =       ", selfA.offset);
    visitA("pose offset =  ", selfA.poseOffset, 101);
  }

  // Text may have braces, and do without the last field.
  esm_InStream& read(esm_InStream& inA) override;

  // Empty at the origin if the graph is empty.
  ets_FloatRect box(const egp_SpatialGraph& graphA) const;

  float aspectRatio = 1;  // Of width to height.
  float scale = 1;
  ets_Float2DVec offset;      // In the image.
  ets_Float3DVec poseOffset;  // Turns with the head.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_BOXPARAM_H_
