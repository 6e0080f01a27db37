/*
 * Measures the bright pixels around a given place and moves landmarks to their centre. Spot does
 * all the counting as it is built, and both classes only judge the result: the tracer refuses a
 * spot that reaches the rim of its square, while the detector takes it. vpe_initLib() registers
 * the class table together with create(), which makes the objects from their ids.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_spots.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Status.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detection.h"

FACE_NAMESPACE_BEGIN

namespace {

// A library that the catalogue leaves empty.
constexpr ebs_LibType kLibrary = 1053;

// The ids are library times 4096 plus position: 1053 * 4096 is 0x41D000. staticClassId() picks
// entries by position, and vpe_initLib() passes their number, so both must follow a change here.
ebs_ClassId classIds[] = {{0x41D000, "vpe_NoClass", "vpe_NoClass"},
                          {0x41D001, "vpe_SpotTracer", "vlf_Tracer"},
                          {0x41D002, "vpe_SpotDetector", "vtp_Detector"}};

ebs_Object* create(uint32 classIdA) {
  return ebs_createOneOf<vpe_SpotTracer, vpe_SpotDetector>("vpe_create",
                                                           classIdA);
}

// The bright pixels of a square about a place.
struct Spot {
  Spot(const eim_ByteImage& imageA, const ets_Float2DVec& placeA,
       int32 radiusA) {
    const ets_Int2DVec middle(placeA);
    // The offsets run from -radiusA to radiusA - 1, so a radius of 14 covers 28 x 28 pixels.
    for (int32 dy = -radiusA; dy < radiusA; ++dy) {
      for (int32 dx = -radiusA; dx < radiusA; ++dx) {
        const ets_Int2DVec pixel(middle.x + dx, middle.y + dy);
        // The test of the rectangle comes first, so that no pixel outside the image is read.
        if (!imageA.rect().contains(pixel) ||
            imageA.pixel(pixel.x, pixel.y) <= 127) {
          continue;
        }
        ++count;
        // Half a pixel is added because the centre of pixel 3 lies at 3.5.
        center += ets_Float2DVec(pixel) + ets_Float2DVec(0.5f, 0.5f);
        const auto [least, most] = std::minmax(dx, dy);
        // A spot on the outermost rows or columns may go on outside the square, and its centre
        // would then be off.
        touchesRim |= least == -radiusA || most == radiusA - 1;
      }
    }
    if (count > 0) center *= 1.0f / count;
  }

  int32 count = 0;
  ets_Float2DVec center;
  bool touchesRim = false;
};

}  // namespace

const ebs_ClassId& vpe_SpotTracer::staticClassId() { return classIds[1]; }

ebs_Object& vpe_SpotTracer::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<vpe_SpotTracer>(objectA);
}

void vpe_SpotTracer::getRefGraph(egp_SpatialGraph& graphA) const {
  graphA = egp_SpatialGraph();
  graphA.addNode(0, {-5, 0, 0});
  graphA.addNode(1, {5, 0, 0});
  graphA.addNode(2, {0, 8, 0});
}

void vpe_SpotTracer::getSpecs(vlf_Specs& specsA) const {
  specsA = vlf_Specs();
  // Has to agree with getRefGraph(), where nodes 0 and 1 lie at x = -5 and 5.
  specsA.refDistance = {0, 1, 10};
}

int32 vpe_SpotTracer::evaluate(const eim_ByteImage& imageA,
                               vlf_WayPoint& wayPointA) const {
  const Spot spot(imageA, wayPointA.pos, 14);
  // A rejected way point keeps its position, scale, confidence and stage.
  if (spot.count == 0 || spot.touchesRim) {
    return wayPointA.status = vbs_REJECTED;
  }
  wayPointA.pos = spot.center;
  // The root of the count is the side of a square spot: 14 x 14 pixels give log10(14 / 14) = 0,
  // and 7 x 7 give log10(0.5), about -0.3.
  wayPointA.lScale = std::log10(std::sqrt(static_cast<float>(spot.count)) / 14);
  wayPointA.confidence += 2;
  wayPointA.stage += 1;
  return wayPointA.status = vbs_PASSED;
}

const ebs_ClassId& vpe_SpotDetector::staticClassId() { return classIds[2]; }

ebs_Object& vpe_SpotDetector::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<vpe_SpotDetector>(objectA);
}

float vpe_SpotDetector::process(const eim_Image& imageA,
                                const egp_SpatialGraph& graphA,
                                vtp_Detection& detectionA) const {
  const eim_ByteImage image(imageA);
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const int32 index = detectionA.idArr.find(graphA.node(i).id);
    const Spot spot(image, ets_Float2DVec(graphA.position(i)), 12);
    // find() gives the size for an id that is not there. Such landmarks, and those without a
    // bright pixel, get no entry.
    if (index == detectionA.idArr.size() || spot.count == 0) continue;
    detectionA.add(index, spot.center.x, spot.center.y, 1, 0, 1);
  }
  return 1;
}

void vpe_initLib() {
  static ebs_Once once;
  once.run([] {
    vlf_initLib();
    vbs_registerLib(kLibrary, classIds, 3, &create);
  });
}

FACE_NAMESPACE_END
