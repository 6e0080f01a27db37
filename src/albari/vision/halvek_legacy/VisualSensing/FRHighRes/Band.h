#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BAND_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BAND_H_

#include <functional>
#include <optional>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// Where a value lies between two limits: 0 at the lower one, 1 at the upper
// one. Between equal limits it is in the middle.
inline float vfh_position(float valueA, float lowerA, float upperA) {
  return lowerA == upperA ? 0.5f : (valueA - lowerA) / (upperA - lowerA);
}

// How twin relators make one similarity of two. The first one decides alone
// where it is clear, below or above a band. Inside, the second one has a say:
//
//   first   lower bound   lower threshold   upper threshold   upper bound
//   result  minSim        lthSim            uthSim            maxSim
struct vfh_TwinBand {
  // Labels and fields, in the order of the files.
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ls 1 bound = ", selfA.lowerBound1);
    visitA("us 1 bound = ", selfA.upperBound1);
    visitA("ls 2 bound = ", selfA.lowerBound2);
    visitA("us 2 bound = ", selfA.upperBound2);
    visitA("ls 1 thr =   ", selfA.lowerThreshold);
    visitA("us 1 thr =   ", selfA.upperThreshold);
    visitA("min sim =    ", selfA.minSim);
    visitA("lth sim =    ", selfA.lthSim);
    visitA("uth sim =    ", selfA.uthSim);
    visitA("max sim =    ", selfA.maxSim);
    visitA("wgt 1 = ", selfA.weight1);
    visitA("wgt 2 = ", selfA.weight2);
  }

  // Asks for the second similarity only inside the band; there may be none.
  float map(float sim1A,
            const std::function<std::optional<float>()>& sim2A) const;

  float lowerBound1 = 0;
  float upperBound1 = 0;
  float lowerBound2 = 0;  // Of the second similarity.
  float upperBound2 = 0;
  float lowerThreshold = 0;
  float upperThreshold = 0;
  float minSim = 0;
  float lthSim = 0;
  float uthSim = 0;
  float maxSim = 0;
  float weight1 = 0;
  float weight2 = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BAND_H_
