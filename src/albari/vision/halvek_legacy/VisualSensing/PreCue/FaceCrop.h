#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_FACECROP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_FACECROP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// The brightness of a picture. Raises in the name of a function if it is
// neither a byte image nor a segmented one.
const eim_ByteImage& vpt_requireGray(const eim_Image& imageA,
                                     const char* functionA);

// The whole pixels of a crop. Raises in the name of a function if it would be
// larger than any face needs.
ets_Int2DVec vpt_requireCropSize(const ets_Float2DVec& sizeA,
                                 const char* functionA);

// How a reference graph lies on the face in a picture.
struct vpt_FaceFit {
  // Raises in the name of a function if the graphs have too few common nodes.
  vpt_FaceFit(const egp_SpatialGraph& refGraphA, const egp_SpatialGraph& graphA,
              const char* functionA);

  // The size of a rectangle of the reference when it is cut out along the
  // borders of the picture: a face that lies on its side needs more width and
  // less height.
  ets_Float2DVec cropSize(float widthA, float heightA) const;

  ets_Float3DAlt alt;  // From the reference to the picture.
  double scale;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_FACECROP_H_
