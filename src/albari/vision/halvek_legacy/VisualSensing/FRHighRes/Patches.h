#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_PATCHES_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_PATCHES_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// How to cut square patches out of a face.
struct vfh_PatchParam {
  const ebs_ObjectRef& refGraph;  // An egp_SpatialGraph.
  float eyeDistance;              // In the picture that patches come from.
  int32 width;                    // Of a patch, in pixels.
  int32 nodeBit;                  // See egp_nodeGroup().
  // Whether the face is bent until its landmarks lie where the reference has
  // them. Else the patches follow the landmarks.
  bool bendsFace;
};

// The patches around some nodes of the face on a carrier:
//
//   const vfh_Patches patches(carrier, param, signature);
//   for (int32 i = 0; i < patches.size(); ++i) patches.copyTo(i, patch);
//
// Errors begin with the signature, which is that of the caller.
class vfh_Patches {
 public:
  vfh_Patches(const epi_CommonDCR& carrierA, const vfh_PatchParam& paramA,
              const char* signatureA);

  int32 size() const { return centersE.size(); }
  void copyTo(int32 indexA, eim_Image& patchA) const;

 private:
  const int32 halfWidthE;
  eim_ByteImage faceE;
  ege_Cluster2D centersE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_PATCHES_H_
