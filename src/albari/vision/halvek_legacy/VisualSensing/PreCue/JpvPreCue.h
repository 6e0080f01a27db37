#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_JPVPRECUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_JPVPRECUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/PreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/JpvPicture.h"

FACE_NAMESPACE_BEGIN

class vpt_JpvParam : public vpi_TmplJpvParam<vpt_JpvParam> {
 public:
  FACE_CLASS_ID(vpt_JpvParam)
};

class vpt_Jpv : public vpi_TmplJpv<vpt_Jpv, vpt_JpvParam> {
 public:
  FACE_CLASS_ID(vpt_Jpv)
};

// A face, cut out of its picture and packed as JPEG does, with its landmarks.
class vpt_JpvPreCue
    : public vpi_TmplJpvPicture<vpt_JpvPreCue, evc_PreCue, vpt_JpvParam> {
 public:
  FACE_CLASS_ID(vpt_JpvPreCue)
  static constexpr int32 kCheckedSince = 100;
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id =          ", selfA.idE);
    visitA("width =       ", selfA.widthE);
    visitA("height =      ", selfA.heightE);
    visitA("binary size = ", selfA.binarySizeE);
    visitA("y data =      ", selfA.yDataE);
    visitA("uv data =     ", selfA.uvDataE);
    visitA("graph data =  ", selfA.graphDataE);
    visitA("uv scale =    ", selfA.uvScaleE);
    visitA("y param =     ", selfA.yParamE);
    visitA("uv param =    ", selfA.uvParamE);
  }
  using vpi_TmplJpvPicture::operator=;

  int32 binarySize() const override { return binarySizeE; }
  int32 id() const override { return idE; }
  bool preCueFlag() const override { return true; }
  void getGraph(egp_SpatialGraph& graphA) const override;

  // Packs a crop of the face, with colour unless that is null. The graph counts
  // in its pixels.
  void encode(int32 idA, const eim_ByteImage& imageA,
              const eim_UVByteImage* colorPtrA, const egp_SpatialGraph& graphA,
              const vpi_JpvSettings<vpt_JpvParam>& settingsA);

 private:
  int32 idE = 0;
  ebs_ByteArr graphDataE;
};

// Cuts faces out in the size of a reference graph, whose units become pixels.
class vpt_JpvPreCueCreator
    : public ebs_TmplRecord<vpt_JpvPreCueCreator, evc_PreCueCreator>,
      public vpi_JpvSettings<vpt_JpvParam> {
 public:
  FACE_CLASS_ID(vpt_JpvPreCueCreator)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =    ", selfA.refGraph);
    visitA("upright =      ", selfA.upright);
    visitA("allow color =  ", selfA.allowColor);
    visitA("ref distance = ", selfA.refDistance);
    visitA("ref center =   ", selfA.refCenter);
    visitA("ref width =    ", selfA.refWidth);
    visitA("ref height =   ", selfA.refHeight);
    visitA("uv scale = ", selfA.uvScale);
    visitA("y param =  ", selfA.yParam);
    visitA("uv param = ", selfA.uvParam);
    visitA("y ref contrast = ", selfA.yRefContrast);
  }
  // Version 1.00 had only a number for the distance between the eyes.
  esm_InStream& read(esm_InStream& inA) override;

  const ebs_ClassId& preCueClassId() const override {
    return vpt_JpvPreCue::staticClassId();
  }
  // Takes byte and segmented images.
  void createPreCue(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                    int32 idA, evc_PreCue& preCueA) const override;
  using evc_PreCueCreator::createPreCue;

  ebs_ObjectRef refGraph;  // An egp_SpatialGraph.
  vde_RefDistance refDistance{0, 1, 60};
  // Of the crop, from the centre of that graph.
  ets_Float3DVec refCenter{0, -24, 12};
  float refWidth = 200;
  float refHeight = 240;
  // Turns the face upright. Otherwise the crop is as wide and high as the face
  // needs it.
  bool upright = false;
  bool allowColor = true;

 private:
  egp_SpatialGraph scaledReference(const char* functionA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_JPVPRECUE_H_
