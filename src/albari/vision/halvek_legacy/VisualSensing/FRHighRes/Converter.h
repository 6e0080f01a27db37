#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_CONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_CONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FFT2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

class vfh_Patches;

// Turns a face into the frequencies around its landmarks: a vfr_SivCue with a
// vector for each of them, or a vfh_BitVecArrCue with its signs.
//
// Some settings may differ between the nodes of the patches. They are an
// ebs_FloatObj for all, an ebs_FloatArr with one number for each, or nothing,
// which means 0.
class vfh_Converter : public ebs_TmplRecord<vfh_Converter, epi_Module> {
 public:
  FACE_CLASS_ID(vfh_Converter)
  static constexpr ebs_RecordTraits kRecord{108};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("lm ref =          ", selfA.landmarker);
    visitA("ref graph =       ", selfA.refGraph);
    visitA("eye distance =    ", selfA.eyeDistance);
    visitA("patch width =     ", selfA.patchWidth);
    visitA("patch bit =       ", selfA.patchBit);
    visitA("warp image =      ", selfA.warpImage, 101);
    visitA("f min =           ", selfA.minFrequency);
    visitA("f max =           ", selfA.maxFrequency);
    visitA("uni map =         ", selfA.commonMap, 102);
    visitA("vector map arr =  ", selfA.maps);
    visitA("eer =             ", selfA.errorRate);
    visitA("thr =             ", selfA.threshold);
    visitA("region analyzer = ", selfA.regionAnalyzer, 105);
    visitA("sub dim =         ", selfA.subDim, 104);
    visitA("cue vectors =     ", selfA.cueVectors, 107);
    visitA("zero avg =        ", selfA.zeroAvg, 103);
    visitA("normalize =       ", selfA.normalize, 103);
    visitA("cue bits =        ", selfA.cueBits);
    visitA("cue format id =   ", selfA.cueFormatId);
    visitA("fermi center =    ", selfA.fermiCenter, 104);
    visitA("fermi factor =    ", selfA.fermiFactor, 104);
    visitA("min eye distance = ", selfA.minEyeDistance, 106);
    visitA("min confidence =         ", selfA.minConfidence, 108);
    visitA("create bit vec arr cue = ", selfA.createBitVecArrCue, 108);
  }

  ebs_ObjectRef landmarker;  // An epi_Module that runs first, if any.
  // See vfh_PatchParam. The width has to be a power of two, at least 8.
  ebs_ObjectRef refGraph;
  float eyeDistance = 0;
  int32 patchWidth = 0;
  int32 patchBit = 0;
  bool warpImage = true;
  // The band of frequencies, in radians per pixel, the upper limit left out.
  // Like error rate and threshold, they may differ between nodes.
  ebs_ObjectRef minFrequency;
  ebs_ObjectRef maxFrequency;
  // Maps of the vectors, if any: an ets_VectorMap for all, then a collection
  // with one for each.
  ebs_ObjectRef commonMap;
  ebs_ObjectRef maps;
  ebs_ObjectRef errorRate;       // Of telling persons by this node alone.
  ebs_ObjectRef threshold;       // Only handed on.
  ebs_ObjectRef regionAnalyzer;  // No longer supported.
  int32 subDim = -1;             // How many elements vectors keep, -1 for all.
  int32 cueVectors = -1;  // How many of the best nodes count, -1 for all.
  bool zeroAvg = false;
  bool normalize = true;
  // Of an element: 1 for signs, 32 for floats, others for compact vectors.
  int32 cueBits = 0;
  int32 cueFormatId = 0;
  float fermiCenter = 0.5f;
  float fermiFactor = 4;
  // Worse faces and smaller ones get no cue. -1 takes all.
  float minEyeDistance = -1;
  float minConfidence = -1;
  bool createBitVecArrCue = false;  // Needs signs.

 protected:
  void inProcess() override;

 private:
  ebs_IntArr chooseNodes(int32 countA) const;
  ets_FloatVec describe(const vfh_Patches& patchesA, int32 nodeA);
  ets_FloatVec band(const eim_FloatImage& spectrumA, int32 nodeA) const;

  ebs_Temporary<egc_FFT2D> fftE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_CONVERTER_H_
