#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_TILETRACER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_TILETRACER_H_

#include "albari/vision/halvek_legacy/VisualSensing/Networks/ModelTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/NetRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/RowDecoder.h"

FACE_NAMESPACE_BEGIN

// Tracers with two networks. One looks at every tile of an image once, the
// other at what the first one said about the four tiles around a way point:
//
//   vlf_WayPoint wayPoint;
//   tracer.initTiling(image, 0, 0, 24, 24, 12, 9, wayPoint);
//   for (const ets_Float2DVec& place : places) {
//     wayPoint.reset(place);
//     tracer.evaluate(image, wayPoint);
//   }
//
// A way point counts as lying on the nearest corner of tiles. One whose tiles
// were not looked at raises.

// Self is the class derived from this one. It tells what the second network's
// result means:
//
//   void judge(const Image& resultA, vlf_WayPoint& wayPointA) const;
template <typename Self, typename Net>
class vin_TmplTileTracer : public vin_TmplModelTracer<Self> {
 public:
  using Image = typename Net::Image;

  int32 evaluate(const eim_ByteImage& imageA,
                 vlf_WayPoint& wayPointA) const override;
  void initTiling(
      const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA,
      int32 yStepA, int32 xStepsA, int32 yStepsA, vlf_WayPoint& wayPointA,
      const ert_TmplArr<ets_IntRect>* regionsA = nullptr) const override;
  void setSharedData(ebs_Object* dataA) override;
  void releaseSharedData(ebs_Object* dataA) override;

  vin_NetRef tileNet;
  vin_NetRef mergeNet;
  // Else the tracer looks at the tiles about each way point, wherever they
  // begin, and needs no preparation.
  bool optimizedTiling = true;
  vin_ImageSize fArea;  // Of a tile in the image; 0 for as the network has it.

 protected:
  static constexpr bool kSkipsTiles = false;  // Outside of all regions.
  // Looks at all tiles at once, if there is a way. The first one begins at the
  // origin.
  virtual bool lookAtAll(const eim_ByteImage&, const vin_Offset&,
                         const vin_ImageSize&, Image&) const {
    return false;
  }

 private:
  struct Nets {
    const Net& tile;
    const Net& merge;
    vin_ImageSize area;  // Of a tile in the image.
  };
  // Raises unless the networks fit each other, in the name of a function.
  Nets nets(std::string (*functionA)(const ebs_ClassId&)) const;
  void lookAtFour(const Nets& netsA, const eim_ByteImage& imageA,
                  vlf_WayPoint& wayPointA, Image& resultA) const;

  struct Tiling : vlf_Tiling {
    vin_Offset origin;
    vin_ImageSize area;
    Image results;
  };
};

// Takes one number of the result as activity, and leaves the way point where it
// is.
template <typename Self, typename Net>
class vin_TmplActivityTileTracer : public vin_TmplTileTracer<Self, Net> {
 public:
  using typename vin_TmplTileTracer<Self, Net>::Image;

  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("tile net =      ", selfA.tileNet);
    visitA("merge net =     ", selfA.mergeNet);
    visitA("vec map =       ", selfA.vecMap);
    visitA("ref graph ref = ", selfA.refGraphRef);
    visitA("specs ref =     ", selfA.specsRef);
    visitA("act index =     ", selfA.actIndex);
    visitA("rej thr =       ", selfA.rejThr);
  }

  void judge(const Image& resultA, vlf_WayPoint& wayPointA) const;

  ebs_ObjectRef vecMap;  // An ets_VectorMap for the result, or none.
  int32 actIndex = -1;   // -1 for none.
  float rejThr = 0;      // Passes what has a larger activity.
};

class vin_TileMergeScanTracer
    : public vin_TmplActivityTileTracer<vin_TileMergeScanTracer, vin_Net> {
 public:
  FACE_CLASS_ID(vin_TileMergeScanTracer)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME | ebs_REC_BRACES};
};

class vin_TileMergeScanInt8Tracer
    : public vin_TmplActivityTileTracer<vin_TileMergeScanInt8Tracer,
                                        vin_Int8Net> {
 public:
  FACE_CLASS_ID(vin_TileMergeScanInt8Tracer)
  static constexpr ebs_RecordTraits kRecord{101, ebs_REC_NAME | ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    vin_TmplActivityTileTracer::forFields(selfA, visitA);
    visitA("optimized tiling = ", selfA.optimizedTiling, 101);
  }
};

// Takes position, scale and angles from the rows of the result, see
// RowDecoder.h: x, y, the logarithm of the scale, roll, pan and tilt.
class vin_HmsTileMergeScanInt8Tracer
    : public vin_TmplTileTracer<vin_HmsTileMergeScanInt8Tracer, vin_Int8Net>,
      public vin_RowDecoder {
 public:
  FACE_CLASS_ID(vin_HmsTileMergeScanInt8Tracer)
  static constexpr ebs_RecordTraits kRecord{101, ebs_REC_NAME | ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("tile net =         ", selfA.tileNet);
    visitA("merge net =        ", selfA.mergeNet);
    visitA("ref graph ref =    ", selfA.refGraphRef);
    visitA("specs ref =        ", selfA.specsRef);
    visitA("rej thr =          ", selfA.rejThr);
    visitA("optimized tiling = ", selfA.optimizedTiling);
    visitA("one act =          ", selfA.oneAct);
    visitA("zero act =         ", selfA.zeroAct);
    visitA("ground act =       ", selfA.groundAct);
    visitA("wpa scl =          ", selfA.wpaScl);
    visitA("diag =             ", selfA.diag);
    visitA("offs =             ", selfA.offs);
    visitA("f area =           ", selfA.fArea, 101);
  }

  static constexpr bool kSkipsTiles = true;
  void judge(const Image& resultA, vlf_WayPoint& wayPointA) const;

 protected:
  bool lookAtAll(const eim_ByteImage& imageA, const vin_Offset& originA,
                 const vin_ImageSize& tilesA, Image& resultsA) const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_TILETRACER_H_
