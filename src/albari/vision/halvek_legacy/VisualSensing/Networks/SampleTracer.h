#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_SAMPLETRACER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_SAMPLETRACER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/ModelTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/NetRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/RowDecoder.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Sample.h"

FACE_NAMESPACE_BEGIN

// Tracers that let a network look at the image about each way point.

// Self is the class derived from this one.
template <typename Self>
class vin_TmplSampleTracer : public vin_TmplModelTracer<Self> {
 public:
  void setSharedData(ebs_Object* dataA) override { net.setSharedData(dataA); }
  void releaseSharedData(ebs_Object* dataA) override {
    net.releaseSharedData(dataA);
  }

  // The network sees the image with the scale and the roll of the way point,
  // and tells what to add to both. Else it tells both.
  bool warpInput = false;
  vin_NetRef net;  // A vin_Net or vin_Int8Net.

 protected:
  // Calls the function with what the network makes of the sample, which has the
  // size that the network needs.
  template <typename Function>
  void look(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA,
            vin_SampleView viewA, const Function& functionA) const;
  // The scale or the roll of a way point.
  void adjust(float toldA, float& valueA) const {
    valueA = warpInput ? valueA + toldA : toldA;
  }
};

// Takes what it wants to know from the numbers of the result, by their places.
class vin_NetTracer : public vin_TmplSampleTracer<vin_NetTracer> {
 public:
  FACE_CLASS_ID(vin_NetTracer)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("warp input =     ", selfA.warpInput);
    visitA("net =            ", selfA.net);
    visitA("vec map =        ", selfA.vecMap);
    visitA("ref graph ref =  ", selfA.refGraphRef);
    visitA("specs ref =      ", selfA.specsRef);
    visitA("act index =      ", selfA.actIndex);
    visitA("x index =        ", selfA.xIndex);
    visitA("y index =        ", selfA.yIndex);
    visitA("l scale index =  ", selfA.lScaleIndex);
    visitA("roll index =     ", selfA.rollIndex);
    visitA("tilt index =     ", selfA.tiltIndex);
    visitA("pan index =      ", selfA.panIndex);
    visitA("rej thr =        ", selfA.rejThr);
    visitA("trans limit =    ", selfA.transLimit);
    visitA("l scale limit =  ", selfA.lScaleLimit);
    visitA("roll limit =     ", selfA.rollLimit);
    visitA("cos roll index = ", selfA.cosRollIndex);
    visitA("cos roll limit = ", selfA.cosRollLimit);
  }

  void free() override { net.ptr = {}; }
  void refGraph(const egp_SpatialGraph& graphA) override {
    refGraphRef.set(graphA);
  }
  void specs(const vlf_Specs& specsA) override { specsRef.set(specsA); }
  vlf_PatchSize sampleSize() const override;
  int32 evaluate(const eim_ByteImage& imageA,
                 vlf_WayPoint& wayPointA) const override;

  ebs_ObjectRef vecMap;  // An ets_VectorMap for the result, or none.
  // -1 for what the network does not tell.
  int32 actIndex = -1;
  int32 xIndex = -1;
  int32 yIndex = -1;
  int32 lScaleIndex = -1;
  int32 rollIndex = -1;
  int32 tiltIndex = -1;
  int32 panIndex = -1;
  int32 cosRollIndex = -1;
  float rejThr = -1;  // Passes what has a larger activity.
  // How far the network may want to move the way point; any negative one for
  // as far as it wants.
  float transLimit = -1;
  float lScaleLimit = -1;
  float rollLimit = -1;
  float cosRollLimit = -1;  // The cosine may not be smaller.

 private:
  void update(const ets_FloatVec& valuesA, vlf_WayPoint& wayPointA) const;
};

// What an activity means for a way point: whether it passes, and by how much.
void vin_judge(float activityA, float rejThrA, vlf_WayPoint& wayPointA);

// Takes it from the rows of the result, see RowDecoder.h.
class vin_HmsTracer : public vin_TmplSampleTracer<vin_HmsTracer>,
                      public vin_RowDecoder {
 public:
  FACE_CLASS_ID(vin_HmsTracer)
  static constexpr ebs_RecordTraits kRecord{102, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("warp input =      ", selfA.warpInput);
    visitA("net =             ", selfA.net);
    visitA("one act =         ", selfA.oneAct);
    visitA("zero act =        ", selfA.zeroAct);
    visitA("ground act =      ", selfA.groundAct);
    visitA("wpa scl =         ", selfA.wpaScl);
    visitA("ref graph ref =   ", selfA.refGraphRef);
    visitA("specs ref =       ", selfA.specsRef);
    visitA("diag =            ", selfA.diag);
    visitA("offs =            ", selfA.offs);
    visitA("net row idx arr = ", selfA.netRowIdxArr);
    visitA("rej thr =         ", selfA.rejThr);
    visitA("f area =          ", selfA.fArea, 101);
    visitA("filter warp coord adjust = ", selfA.filterWarpCoordAdjust, 102);
  }

  int32 evaluate(const eim_ByteImage& imageA,
                 vlf_WayPoint& wayPointA) const override;

  // Both halves of that, for who runs the network otherwise: what it has to
  // see, but for the size, and what its result means for the way point.
  vin_SampleView view() const {
    return {{}, fArea, warpInput, filterWarpCoordAdjust};
  }
  template <typename Image>
  void update(const Image& resultA, vlf_WayPoint& wayPointA) const;

  // The rows of x, y, the logarithm of the scale, roll, pan and tilt. -1 and
  // those that are missing change nothing.
  ebs_IntArr netRowIdxArr;
  vin_ImageSize fArea;  // What samples cover; 0 for as much as they have.
  bool filterWarpCoordAdjust = false;  // See eim_filterWarp.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_SAMPLETRACER_H_
