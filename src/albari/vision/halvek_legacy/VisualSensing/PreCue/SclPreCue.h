#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_SCLPRECUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_SCLPRECUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/PreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/CheckedRecord.h"

FACE_NAMESPACE_BEGIN

// A face, cut out of its picture without colour, with its landmarks.
class vpt_SclPreCue : public vpi_TmplCheckedRecord<vpt_SclPreCue, evc_PreCue> {
 public:
  FACE_CLASS_ID(vpt_SclPreCue)
  static constexpr ebs_RecordTraits kRecord{101};
  static constexpr int32 kCheckedSince = 101;
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id =    ", selfA.idE);
    visitA("image = ", selfA.imageE);
    visitA("graph = ", selfA.graphE);
    visitA("binary size = ", selfA.binarySizeE);
    visitA("hash =        ", selfA.hashE);
  }
  void check() const {}
  using vpi_TmplCheckedRecord::operator=;

  int32 width() const override { return imageE.width(); }
  int32 height() const override { return imageE.height(); }
  bool hasByteImage() const override { return true; }
  void getByteImage(eim_ByteImage& imageA) const override { imageA = imageE; }

  int32 binarySize() const override { return binarySizeE; }
  int32 id() const override { return idE; }
  bool preCueFlag() const override { return true; }
  void getGraph(egp_SpatialGraph& graphA) const override { graphA = graphE; }

  // The graph counts in pixels of the image.
  void set(int32 idA, const eim_ByteImage& imageA,
           const egp_SpatialGraph& graphA);

 private:
  int32 idE = 0;
  eim_ByteImage imageE;
  egp_SpatialGraph graphE;
  int32 binarySizeE = 0;
  uint32 hashE = 0;  // Of the binary form without size and hash.
};

// Cuts faces out and makes large ones smaller.
class vpt_SclPreCueCreator
    : public ebs_TmplRecord<vpt_SclPreCueCreator, evc_PreCueCreator> {
 public:
  FACE_CLASS_ID(vpt_SclPreCueCreator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =    ", selfA.refGraph);
    visitA("ref distance = ", selfA.refDistance);
    visitA("ref center =   ", selfA.refCenter);
    visitA("ref width =    ", selfA.refWidth);
    visitA("ref height =   ", selfA.refHeight);
    visitA("scl thr =      ", selfA.sclThr);
  }

  const ebs_ClassId& preCueClassId() const override {
    return vpt_SclPreCue::staticClassId();
  }
  // Takes byte and segmented images.
  void createPreCue(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                    int32 idA, evc_PreCue& preCueA) const override;
  using evc_PreCueCreator::createPreCue;

  ebs_ObjectRef refGraph;  // An egp_SpatialGraph.
  // What its eyes are apart, in the unit of all that follows.
  float refDistance = 0;
  ets_Float3DVec refCenter;  // Of the crop, from the centre of that graph.
  float refWidth = 0;
  float refHeight = 0;
  // Faces with fewer pixels to a unit stay as they are. Others get one pixel to
  // a unit, or, if the threshold is 2 or more, are shrunk by a whole factor.
  float sclThr = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_SCLPRECUE_H_
