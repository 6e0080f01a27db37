#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_CUEINFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_CUEINFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"

FACE_NAMESPACE_BEGIN

// A place on a model of faces, and what to look at there: wavelets or a patch.
//
// The wavelets have several levels, of which each has the same directions. The
// spin tells how many there are, and is negative if they turn against the
// clock. That and the angle mirror a cue.
class vfv_CueInfo : public ebs_TmplRecord<vfv_CueInfo> {
 public:
  FACE_CLASS_ID(vfv_CueInfo)
  static constexpr ebs_RecordTraits kRecord{103};
  // In binary form. Text has all on one line, in another order.
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("", selfA.position);
    visitA("", selfA.surface);
    visitA("", selfA.k);
    visitA("", selfA.factor);
    visitA("", selfA.sigma);
    visitA("", selfA.radius, 102);
    visitA("", selfA.ang, 102);
    visitA("", selfA.axp, 102);
    visitA("", selfA.levels);
    visitA("", selfA.spin);
    visitA("", selfA.prec);
    visitA("", selfA.score);
    visitA("", selfA.ivmap, 103);
    visitA("", selfA.map, 102);
  }
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  // How many values its wavelets give.
  int32 jetSize() const { return levels * directions(); }
  int32 directions() const { return std::abs(spin); }
  // Of the logarithm to which the wavelets fade. Raises in the name of a
  // function if they would grow.
  float logPrecision(const char* functionA) const;
  // How far the largest wavelet reaches on the model.
  float effRadius() const;

  // Turns the direction of the camera into that of the surface. A cue without
  // one faces the camera.
  ets_Float3DMat surfaceRotation() const;
  // At a vertical line.
  vfv_CueInfo& mirror(float xCenterA);

  ets_Float3DVec position;
  ets_Float3DVec surface;  // Its direction; (0, 0, -1) faces the camera.

  float k = 0;       // Of the first level, in radians to a unit of the model.
  float factor = 0;  // From each level to the next.
  float sigma = 0;   // How slowly the wavelets fade.
  float ang = 0;     // Of the first direction, in degrees.
  float axp = 0;     // Halves the angle between directions so often.
  int32 levels = 0;
  int32 spin = 0;
  float prec = 0;  // They end where 1/prec is left; 0 stands for 100.

  float radius = 0;     // Half the side of the patch.
  ebs_ObjectRef ivmap;  // What turns the patch into features, if anything.
  ebs_ObjectRef map;    // And what then changes these.

  float score = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_CUEINFO_H_
