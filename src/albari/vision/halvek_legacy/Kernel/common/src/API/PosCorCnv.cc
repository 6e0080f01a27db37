#include "albari/vision/halvek_legacy/Kernel/common/src/API/PosCorCnv.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Input.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"

FACE_NAMESPACE_BEGIN

void epi_PosCorCnv::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  constexpr char kFunction[] = "void epi_PosCorCnv::inProcess() const";
  epi_requireInput(carrier, inImageId, "image", kFunction);
  epi_requireInput(carrier, inImageInfoId, "image info", kFunction);
  epi_requireInput(carrier, inGraphId, "graph", kFunction);
  const auto image = carrier.share<eim_Image>(inImageId);
  eim_ImageInfo info = carrier.object<eim_ImageInfo>(inImageInfoId);
  egp_SpatialGraph graph = carrier.object<egp_SpatialGraph>(inGraphId);

  ets_Float3DVec center = graph.center();
  ets_Int2DVec pixel;
  pixel.import(ets_Float2DVec(center), ebs_ROUND);
  center.x = static_cast<float>(pixel.x);
  center.y = static_cast<float>(pixel.y);
  const float angle = graph.roll();
  // A new image, because others may share the old one.
  eim_ByteImagePtr upright;
  upright.create();
  if (std::abs(angle) >= 1e-20f && image->rect().contains(pixel)) {
    upright->rotate(*image, angle, pixel);
    graph.rotate(-angle, center, graph);
  } else {
    *upright = *image;
  }
  info.boundingBox = graph.boundingBox();
  info.boundingPolygon = graph.convexHull();
  info.principalMatrix = graph.principalMat;
  carrier.set(outImageId).ptr = upright.objectPtr;
  carrier.set<eim_ImageInfo>(outImageInfoId) = info;
  carrier.set(outGraphId).set(graph);
}

FACE_NAMESPACE_END
