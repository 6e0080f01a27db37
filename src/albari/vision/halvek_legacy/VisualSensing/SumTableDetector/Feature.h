#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_FEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_FEATURE_H_

#include <array>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Element.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;
class vpf_Variants;

// The pixels of a window, by its upper left corner.
struct vpf_Pixels {
  const uint8* row(int32 yA) const { return data + int64{yA} * stride; }

  const uint8* data;
  int32 stride;  // From one row to the next.
};

// A window that is kept with what its pixels have in common.
class vpf_Sample : public ebs_TmplRecord<vpf_Sample> {
 public:
  FACE_CLASS_ID(vpf_Sample)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("data =    ", selfA.data);
    visitA("avg =     ", selfA.mean);
    visitA("inv dev = ", selfA.invDev);
  }

  ebs_ByteArr data;  // Row by row, as wide as the feature's patch.
  float mean = 0;
  float invDev = 0;
};

// Looks at a window of a grey image for a face or a landmark, and tells by its
// activity how much it sees: below 0 there is none. Windows are given by their
// pixels or, which takes less time, by the sums of these; features may know
// only one of the two. Callers tell by what the pixels have to be multiplied to
// have a standard deviation of 1.
class vpf_Feature : public ebs_TmplInterface<vpf_Feature> {
 public:
  FACE_CLASS_ID(vpf_Feature)

  // Of the window.
  virtual int32 patchWidth() const = 0;
  virtual int32 patchHeight() const = 0;
  // The landmarks in the window. Raises without.
  virtual bool hasGraph() const { return false; }
  virtual const egp_SpatialGraph& graph() const;
  // Whether it was made for several rolls.
  virtual bool hasRollFeatures() const { return false; }

  virtual float activity(const vbs_Window& windowA, float invDevA) const;
  virtual float activity(const vpf_Pixels& pixelsA, float meanA,
                         float invDevA) const;
  // The same of several windows side by side, of which this is the first. Some
  // features look at all of them at once.
  static constexpr int32 kNeighbours = 8;
  using Neighbours = std::array<float, kNeighbours>;
  virtual Neighbours activities(const vbs_Window& windowA,
                                const Neighbours& invDevsA) const;
  float activity(const vpf_Pixels& pixelsA) const;
  // Raises unless the sample has as many pixels as the window.
  float activity(const vpf_Sample& sampleA) const;

  // Changes what it looks for.
  virtual void turn(vbs_Turn turnA);
  // Null if each search makes them anew.
  virtual const vpf_Variants* keptVariants() const { return nullptr; }

 protected:
  // As errors call it.
  static const char* nameOf(vbs_Turn turnA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_FEATURE_H_
