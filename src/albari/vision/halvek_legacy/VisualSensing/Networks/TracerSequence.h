#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_TRACERSEQUENCE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_TRACERSEQUENCE_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/CompiledStages.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/ModelTracer.h"

FACE_NAMESPACE_BEGIN

// Tracers one after the other as one: each gets the way points that passed all
// before it, so the quickest should come first.
//
// In the face tracker, a sequence of two, three or five of them runs the face
// detector's own networks compiled.
class vin_TracerSequence : public vin_TmplModelTracer<vin_TracerSequence> {
 public:
  FACE_CLASS_ID(vin_TracerSequence)
  static constexpr ebs_RecordTraits kRecord{101, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("tracer arr =    ", selfA.tracerArrE);
    visitA("ref graph ref = ", selfA.refGraphRef);
    visitA("specs ref =     ", selfA.specsRef);
    visitA("sample size =   ", selfA.size);
    visitA("shared data =   ", selfA.sharedDataE, 101);
  }

  vin_TracerSequence() = default;
  vin_TracerSequence(const vin_TracerSequence& sequenceA);
  vin_TracerSequence& operator=(const vin_TracerSequence& sequenceA);
  using vin_TmplModelTracer::operator=;
  // Raises unless all are tracers. Then there are none.
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  void append(const vlf_Tracer& tracerA);
  // Its own copy, for all tracers.
  void shareData(const ebs_Object& dataA);
  const vlf_Tracer& tracer(int32 indexA) const {
    return tracerArrE[indexA].object<vlf_Tracer>();
  }

  vlf_PatchSize sampleSize() const override { return size; }
  int32 evaluate(const eim_ByteImage& imageA,
                 vlf_WayPoint& wayPointA) const override;
  void initTiling(
      const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA,
      int32 yStepA, int32 xStepsA, int32 yStepsA, vlf_WayPoint& wayPointA,
      const ert_TmplArr<ets_IntRect>* regionsA = nullptr) const override;
  void setSharedData(ebs_Object* dataA) override;
  void releaseSharedData(ebs_Object* dataA) override;

  vlf_PatchSize size;  // Of the samples.

 private:
  // Again after each change of the tracers.
  void link();
  void compile();
  // Before the tracers' data goes, as they may keep more than the next has.
  void unlink();

  ebs_ObjectArr tracerArrE;
  ebs_ObjectRef sharedDataE;
  // Null for those that run as they are.
  std::vector<vin_CompiledStagePtr> compiledE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_TRACERSEQUENCE_H_
