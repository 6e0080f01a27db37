#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_COMPILEDSTAGES_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_COMPILEDSTAGES_H_

#include <memory>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

class eim_ByteImage;
class vin_HmsTracer;
class vin_ImageSize;
class vin_Int8Image;
class vin_Int8Net;
class vlf_Tracer;
class vlf_WayPoint;
class ets_Int2DVec;

// The face tracker runs the networks of the face detector as compiled
// pipelines, much faster than layer by layer. These know the layers, see
// detector_nets.h, and only get the weights. What does not fit them, or fails,
// is left to the layers.

// Looks at all tiles of an image with the network of the first stage. Returns
// whether the results are there.
bool vin_runTileStage(const vin_Int8Net& netA, const eim_ByteImage& imageA,
                      const ets_Int2DVec& originA, const vin_ImageSize& tilesA,
                      vin_Int8Image& resultsA);

// The weights of a tracer for one of the stages 1 to 4. It needs the tracer.
struct vin_CompiledStage;
using vin_CompiledStagePtr = std::shared_ptr<const vin_CompiledStage>;

// Null unless the tracer is a vin_HmsTracer with the network of that stage.
vin_CompiledStagePtr vin_compileStage(int32 stageA, const vlf_Tracer& tracerA);
// Does what the tracer's own evaluate() would do. Returns whether it did.
bool vin_runStage(const vin_CompiledStage& stageA, const eim_ByteImage& imageA,
                  vlf_WayPoint& wayPointA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_COMPILEDSTAGES_H_
