/*
 * Turns an image about the center of its graph by the graph's roll, and the graph by the same
 * angle. All input is fetched from the carrier before the results are set, so input and output ids
 * may be equal. The image info gets its box, polygon and matrix from the turned graph.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PosCorCnv.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Input.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

eim_UVByteImage rotated(const eim_UVByteImage& colorsA, float angleA,
                        const ets_Int2DVec& centerA) {
  // Copied for its size; both parts of each pixel are overwritten below.
  eim_UVByteImage result = colorsA;
  eim_ByteImage channel(colorsA.width(), colorsA.height());
  for (uint8 ebs_UVByte::*const part : {&ebs_UVByte::u, &ebs_UVByte::v}) {
    std::transform(colorsA.begin(), colorsA.end(), channel.begin(),
                   [part](const ebs_UVByte& uvA) { return uvA.*part; });
    // Only single bytes are turned, so u and v go through the same channel one after the other.
    // The copy back counts on the size staying the same.
    channel.rotate(channel, angleA, centerA);
    const uint8* byte = channel.begin();
    for (ebs_UVByte& uv : result) uv.*part = *byte++;
  }
  return result;
}

}  // namespace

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
  // The graph must turn about the very pixel the image turns about: a center of (100.4, 57.6)
  // becomes (100, 58) for both.
  center.x = static_cast<float>(pixel.x);
  center.y = static_cast<float>(pixel.y);
  const float angle = graph.roll();
  // A new image, because others may share the old one.
  eim_ByteImagePtr upright;
  upright.create();
  // With no roll, or a center outside the image, image and graph go out unturned.
  if (std::abs(angle) >= 1e-20f && image->rect().contains(pixel)) {
    upright->rotate(*image, angle, pixel);
    graph.rotate(-angle, center, graph);
    const auto* const colors = carrier.find<eim_UVByteImage>(epi_MAIN_UV_IMAGE);
    // The colors belong to the main byte image and must stay as they are if the result goes
    // elsewhere.
    if (colors != nullptr && outImageId == epi_MAIN_BYTE_IMAGE) {
      // They may be fewer.
      const ets_Int2DVec middle(pixel.x * colors->width() / image->width(),
                                pixel.y * colors->height() / image->height());
      carrier.set(epi_MAIN_UV_IMAGE).set(rotated(*colors, angle, middle));
    }
  } else {
    *upright = *image;
  }
  info.boundingBox = graph.boundingBox();
  info.boundingPolygon = graph.convexHull();
  info.principalMatrix = graph.principalMat;
  carrier.set(outImageId).ptr = upright.objectPtr;
  carrier.set(outImageInfoId).set(info);
  carrier.set(outGraphId).set(graph);
}

FACE_NAMESPACE_END
