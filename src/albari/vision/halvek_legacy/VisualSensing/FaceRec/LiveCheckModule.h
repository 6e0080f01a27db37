#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_LIVECHECKMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_LIVECHECKMODULE_H_

#include <deque>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

// Judges over some frames whether a face is alive, or a picture of one. Two
// trained maps project what wavelets see of the face: live faces change more in
// the first projection than in the second. The score is the confidence; it is 0
// until enough frames were seen.
class vfr_LiveCheckModule
    : public ebs_TmplRecord<vfr_LiveCheckModule, epi_Module> {
 public:
  FACE_CLASS_ID(vfr_LiveCheckModule)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =         ", selfA.refGraph);
    visitA("scale factor =      ", selfA.scaleFactor);
    visitA("work width =        ", selfA.workWidth);
    visitA("hist equalization = ", selfA.histEqualization);
    visitA("gabor param =       ", selfA.gaborParam);
    visitA("analyzer ref = ", selfA.analyzer);
    visitA("buf size = ", selfA.bufSize);
    visitA("fermi factor = ", selfA.fermiFactor, 101);
  }

  // Raises for less than two frames, which have no spread.
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override;
  void reset() override;

  // "reset", with or without an argument.
  bool executes(const ebs_String& commandA) const override {
    return commandA == "reset";
  }
  ebs_ObjectPtr execute(const ebs_String& commandA,
                        const ebs_ObjectList& argumentsA) override;
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override;

  ebs_ObjectRef refGraph;  // An egp_SpatialGraph: where to look at a face.
  float scaleFactor = 1;   // Of that graph.
  int32 workWidth = 128;   // Of the square that shows the face.
  bool histEqualization = true;
  egc_GaborParam gaborParam;
  ebs_ObjectRef analyzer;  // An ebs_ObjectCollection of two ets_VectorMap.
  int32 bufSize = 10;      // How many frames the score looks back.
  float fermiFactor = 500;

 protected:
  void inProcess() override;

 private:
  using History = std::deque<ets_FloatVec>;

  ets_FloatVec describeFace() const;
  float score();

  ebs_Temporary<History> historiesE[2];  // A projection for each frame.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_LIVECHECKMODULE_H_
