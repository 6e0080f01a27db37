#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_TEST_NETS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_TEST_NETS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/NetStack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TileTracer.h"

FACE_NAMESPACE_BEGIN

// The face detector's network of a stage, with the weights and the picture that
// tests of its pipelines take, too: nobody trained them, but they are the same
// everywhere. Those of the stages 1 to 4 end in a tangent.
vin_Int8NetStack detectorNet(int32 stageA);
eim_ByteImage hashedImage(int32 widthA, int32 heightA);

// A network that multiplies the number of a single pixel by each of these.
vin_NetStack factorNet(std::initializer_list<float> factorsA);

// Sees bright squares of 24 x 24 pixels on a dark ground, with a quarter of the
// template in each tile.
vin_TileMergeScanTracer squareTracer();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_TEST_NETS_H_
