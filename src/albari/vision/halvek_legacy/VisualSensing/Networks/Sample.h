#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_SAMPLE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_SAMPLE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectStack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WayPoint.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Image.h"

FACE_NAMESPACE_BEGIN

class eim_ByteImage;

// What networks see of an image: its pixels from about -1 to 1.

// How the network of a tracer looks at a way point.
struct vin_SampleView {
  vin_ImageSize size;  // Of the sample.
  // What it covers of the image. 0 for as much as the sample has.
  vin_ImageSize area = {};
  // With the scale and the roll of the way point. Else with neither.
  bool warped = false;
  bool coordAdjust = false;  // See eim_filterWarp.
};

// With the way point in the middle. Where the image ends, its border goes on.
template <typename Image>
void vin_cutSample(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA,
                   const vin_SampleView& viewA, Image& sampleA);

// Without scaling, from a corner that may lie outside of the image.
template <typename Image>
void vin_cutTile(const eim_ByteImage& imageA, int64 xA, int64 yA,
                 const vin_ImageSize& sizeA, Image& tileA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_SAMPLE_H_
