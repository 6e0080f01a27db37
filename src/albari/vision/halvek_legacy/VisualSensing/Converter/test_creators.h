/*
 * Declares small creators, a pre-cue and an image transformation whose results can be worked out
 * by hand from their input and their public fields. Each derives from the interface it stands for
 * through ebs_TmplRecord, and its class id comes from one table, which vfx_initLib() registers;
 * that has to run before a file can name them. The two creators with settings list them in
 * forFields(), so that a file can set them. The pre-cue creator and its pre-cue work as a pair:
 * one fills the fields that the other answers from.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_CREATORS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_CREATORS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/PreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/CueCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/FeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"

FACE_NAMESPACE_BEGIN

// Stand-ins for tests, which files may name.

// Says the same of every face.
class vfx_TestFvc
    : public ebs_TmplRecord<vfx_TestFvc, vcv_FeatureVectorCreator> {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  // Self is a template parameter so that one list serves const and other objects alike.
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("features = ", selfA.features);
    visitA("weight = ", selfA.weight);
  }

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  ets_FloatVec features;
  // Returned by process() next to the features.
  float weight = 1;
};

// Makes an evc_FloatCue of: the width of the image, 1 if it has colour, the
// place of the first landmark, and the score.
class vfx_TestCueCreator
    : public ebs_TmplRecord<vfx_TestCueCreator, vcv_CueCreator> {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id = ", selfA.id);
    visitA("wants color = ", selfA.wantsColor);
  }

  const ebs_ClassId& cueClassId() const override;
  const ebs_ClassId& imageClassId() const override;
  uint32 templateId() const override { return id; }
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                float scoreA, evc_Cue& cueA) const override;

  uint32 id = 7;
  // Decides which class imageClassId() asks for. process() does not look at it but at the picture,
  // so the second feature tells what really arrived.
  bool wantsColor = false;
};

// Keeps pictures as they are.
class vfx_TestPreCue : public ebs_TmplRecord<vfx_TestPreCue, evc_PreCue> {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }

  int32 width() const override { return image.object<eim_Image>().width(); }
  int32 height() const override { return image.object<eim_Image>().height(); }
  // True for both kinds of picture, since getByteImage() takes the Y part of one in colour.
  bool hasByteImage() const override { return true; }
  void getByteImage(eim_ByteImage& imageA) const override;
  bool hasUVByteImage() const override;
  void getUVByteImage(eim_UVByteImage& imageA) const override;
  int32 binarySize() const override { return 0; }
  int32 id() const override { return templateId; }
  void getGraph(egp_SpatialGraph& graphA) const override { graphA = graph; }

  // Size, colour and pixels are all asked of this object, so it must be set before any of those
  // methods is called. createPreCue() does that.
  ebs_ObjectRef image;
  egp_SpatialGraph graph;
  // What id() returns; 0 until createPreCue() sets it.
  int32 templateId = 0;
};

// Puts the picture, the landmarks and the id into a vfx_TestPreCue unchanged, so a test can ask
// for them again. A pre-cue of another class makes the cast in createPreCue() throw.
class vfx_TestPreCueCreator
    : public ebs_TmplRecord<vfx_TestPreCueCreator, evc_PreCueCreator> {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }

  const ebs_ClassId& preCueClassId() const override;
  void createPreCue(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                    int32 idA, evc_PreCue& preCueA) const override;
};

// Makes room for pictures of twice the size, and moves landmarks there.
class vfx_TestImageTrafo
    : public ebs_TmplRecord<vfx_TestImageTrafo, vde_ImageTrafo> {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }

  // Any pair of classes will do, as process() needs nothing of a picture but its size.
  bool accepts(const ebs_ClassId&, const ebs_ClassId&) const override {
    return true;
  }
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
               eim_Image& outImageA) const override;
  // Does what the other process() does and fills outGraphA, too.
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
               eim_Image& outImageA,
               egp_SpatialGraph& outGraphA) const override;
};

// Makes them known, and all that vcv_initLib() does.
void vfx_initLib();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_CREATORS_H_
