#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_RENDERIMAGETRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_RENDERIMAGETRAFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

class vtp_Model;

// Shows the face of an image in another pose, in the middle of a new image and
// in a given size: for example from the front, so that faces can be compared.
class vtp_RenderImageTrafo
    : public ebs_TmplRecord<vtp_RenderImageTrafo, vde_ImageTrafo> {
 public:
  FACE_CLASS_ID(vtp_RenderImageTrafo)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref mesh =           ", selfA.refMesh);
    visitA("target mesh =        ", selfA.targetMesh);
    visitA("warp target mesh =   ", selfA.warpTargetMesh);
    visitA("target distance =    ", selfA.targetDistance);
    visitA("target pose =        ", selfA.targetPose);
    visitA("target offset =      ", selfA.targetOffset);
    visitA("width =              ", selfA.width);
    visitA("height =             ", selfA.height);
    visitA("renderer =           ", selfA.renderer);
    visitA("mirror light limit = ", selfA.mirrorLightLimit);
    visitA("mirror pan limit =   ", selfA.mirrorPanLimit);
  }

  // Any. What cannot be drawn to raises later.
  bool accepts(const ebs_ClassId& inClassA,
               const ebs_ClassId& outClassA) const override;
  // The graph tells the landmarks and the pose of the face.
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
               eim_Image& outImageA) const override;
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
               eim_Image& outImageA,
               egp_SpatialGraph& outGraphA) const override;

  ebs_ObjectRef refMesh;  // A vtp_Mesh, which has to be there.
  // Another shape to show, with the same nodes. It is moved to the face first,
  // or already looks ahead.
  ebs_ObjectRef targetMesh;
  bool warpTargetMesh = true;
  vde_RefDistance targetDistance;  // In the new image. Needs a value.
  ets_Float3DVec targetPose;       // In degrees: tilt, pan and roll.
  ets_Float2DVec targetOffset;     // From the middle of the new image.
  int32 width = 0;
  int32 height = 0;
  ebs_ObjectRef renderer;  // A vtp_Renderer, which has to be there.
  // Exchange the sides of the skin if the light comes from the left, or the
  // face looks there, by more than that. Only positive limits count.
  float mirrorLightLimit = -1;
  float mirrorPanLimit = -1;

 private:
  bool isMirrored(const vtp_Model& modelA,
                  const egp_SpatialGraph& graphA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_RENDERIMAGETRAFO_H_
