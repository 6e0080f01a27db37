#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_CONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_CONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VectorConverter.h"

FACE_NAMESPACE_BEGIN

// Describes a face by jets at the nodes of a reference graph, and maybe by its
// pixels, too.
//
// In place of a vector the cue may hold the jets themselves: it does unless
// files ask for one of the two vectors.
class vfr_Converter
    : public ebs_TmplRecord<vfr_Converter, vfr_VectorConverter> {
 public:
  FACE_CLASS_ID(vfr_Converter)
  static constexpr ebs_RecordTraits kRecord{109};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("lm ref =            ", selfA.landmarker, 108);
    visitA("ref graph =         ", selfA.refGraph);
    visitA("scale factor =      ", selfA.scaleFactor);
    visitA("work width =        ", selfA.workWidth);
    visitA("hist equalization = ", selfA.histEqualization);
    visitA("gabor param =       ", selfA.gaborParam);
    visitA("create abs float cue = ", selfA.createAbsFloatCue, 101);
    visitA("create cpl float cue = ", selfA.createCplFloatCue, 101);
    visitA("sub space dim = ", selfA.subSpaceDim, 102);
    visitA("cue bits = ", selfA.cueBits, 104);
    visitA("cue format id overlay = ", selfA.cueFormatIdOverlay, 105);
    visitA("cue mapper ref = ", selfA.cueMapper, 103);
    visitA("center graph = ", selfA.centerGraph, 106);
    visitA("image projector ref = ", selfA.imageProjector, 107);
    visitA("ipj sub dim = ", selfA.ipjSubDim, 109);
  }
  void collectivate() override;

  ebs_ObjectRef refGraph;    // An egp_SpatialGraph.
  float scaleFactor = 1;     // Of the reference graph, about its centre.
  bool centerGraph = false;  // Moves it to the middle of the square.
  int32 workWidth = 128;     // Of the square that shows the face.
  bool histEqualization = true;
  egc_GaborParam gaborParam;
  // The magnitudes of all jets, behind them the pixels. Only this vector goes
  // through the cue mapper, and gets its bits and the template id.
  bool createAbsFloatCue = false;
  // Real and imaginary parts.
  bool createCplFloatCue = false;
  int32 subSpaceDim = -1;  // How many mapped features to keep; -1 for all.
  // Joins the bits of the template id that the cue mapper has under 4.
  int32 cueFormatIdOverlay = 0;
  // A vfs_ImageProjector, a collection of them, or none.
  ebs_ObjectRef imageProjector;
  int32 ipjSubDim = -1;  // How many of their features to keep; -1 for all.

 protected:
  void inProcess() override;
  uint32 templateId() const override;

 private:
  struct Face {
    eim_ByteImage image;
    egp_SpatialGraph nodes;  // Of the reference graph, where the face has them.
  };

  Face align() const;
  ets_FloatVec project(const Face& faceA) const;
  void storeMagnitudes(const egc_APhHomCueArr& jetsA,
                       const ets_FloatVec& pixelsA);
  void storeComplexValues(const egc_APhHomCueArr& jetsA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_CONVERTER_H_
