#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_WAYPOINT_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_WAYPOINT_H_

#include <map>
#include <memory>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectStack.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec2D.h"

FACE_NAMESPACE_BEGIN

class vlf_Tracer;

// What a tracer has seen of all tiles of an image.
struct vlf_Tiling {
  virtual ~vlf_Tiling() = default;
};

// A place where a face may be. Tracers pass it on, each from where the last one
// moved it to:
//
//   vlf_WayPoint wayPoint;
//   wayPoint.reset(tileCentre);
//   if (tracer.evaluate(image, wayPoint) == 0) found(wayPoint.pos);
class vlf_WayPoint : public ebs_TmplRecord<vlf_WayPoint> {
 public:
  FACE_CLASS_ID(vlf_WayPoint)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("pos =        ", selfA.pos);
    visitA("activity =   ", selfA.activity);
    visitA("stage =      ", selfA.stage);
    visitA("status =     ", selfA.status);
    visitA("confidence = ", selfA.confidence);
    visitA("l scale =    ", selfA.lScale);
    visitA("roll =       ", selfA.roll);
    visitA("tilt =       ", selfA.tilt);
    visitA("pan =        ", selfA.pan);
  }

  // Starts again at another place. Scale and angles stay. Raises while there
  // are objects on the stack.
  void reset(const ets_Float2DVec& posA);

  ets_Float2DVec pos;  // In pixels of the image that tracers look at.
  float activity = 0;
  int32 stage = 0;   // How many stages it passed.
  int32 status = 0;  // 0 until a tracer rejects it.
  float confidence = 0;
  float lScale = 0;  // The decimal logarithm of the scale.
  float roll = 0;    // These three in degrees.
  float tilt = 0;
  float pan = 0;
  // Working memory of tracers, which leave it empty.
  ebs_Temporary<ebs_ObjectStack> objectStack;
  // By the tracers that were prepared for the image.
  ebs_Temporary<std::map<const vlf_Tracer*, std::unique_ptr<vlf_Tiling>>>
      tilings;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_WAYPOINT_H_
