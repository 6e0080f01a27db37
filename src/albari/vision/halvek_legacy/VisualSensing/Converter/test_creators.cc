/*
 * Gives the test classes their class ids and their plain results, and makes them known so that
 * objects can be made from a number. The table classIds ties this together: each staticClassId()
 * returns its entry by position, and vfx_initLib() registers the table along with create().
 * Entries, positions and the count given there must therefore change together, and a new class has
 * to be added to create() as well.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_creators.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

// A library that the catalogue leaves empty.
constexpr ebs_LibType kLibrary = 1044;

// Each entry has a number, a name and the name of the base. The number is made of the library and
// the position: 0x414 is 1044, so 0x414002 is entry 2 of kLibrary.
ebs_ClassId classIds[] = {
    {0x414000, "vfx_NoClass", "vfx_NoClass"},
    {0x414001, "vfx_TestFvc", "vcv_FeatureVectorCreator"},
    {0x414002, "vfx_TestCueCreator", "vcv_CueCreator"},
    {0x414003, "vfx_TestPreCue", "evc_PreCue"},
    {0x414004, "vfx_TestPreCueCreator", "evc_PreCueCreator"},
    {0x414005, "vfx_TestImageTrafo", "vde_ImageTrafo"}};

ebs_Object* create(uint32 classIdA) {
  return ebs_createOneOf<vfx_TestFvc, vfx_TestCueCreator, vfx_TestPreCue,
                         vfx_TestPreCueCreator, vfx_TestImageTrafo>(
      "vfx_create", classIdA);
}

const eim_SegmLCByteImage* colorImage(const ebs_Object& imageA) {
  return ebs_cast<eim_SegmLCByteImage>(imageA);
}

}  // namespace

const ebs_ClassId& vfx_TestFvc::staticClassId() { return classIds[1]; }

float vfx_TestFvc::process(const eim_Image&, const egp_SpatialGraph&,
                           ets_FloatVec& vecA) const {
  vecA = features;
  return weight;
}

const ebs_ClassId& vfx_TestCueCreator::staticClassId() { return classIds[2]; }

const ebs_ClassId& vfx_TestCueCreator::cueClassId() const {
  return evc_FloatCue::staticClassId();
}

const ebs_ClassId& vfx_TestCueCreator::imageClassId() const {
  return wantsColor ? eim_SegmLCByteImage::staticClassId()
                    : eim_ByteImage::staticClassId();
}

float vfx_TestCueCreator::process(const eim_Image& imageA,
                                  const egp_SpatialGraph& graphA, float scoreA,
                                  evc_Cue& cueA) const {
  // Only the class that cueClassId() names will do; for others the cast throws. Values are
  // appended, so the cue should come without features, and the graph needs at least one landmark.
  // A grey picture 160 wide, with the first landmark at x = 50 and a score of 0.5, gives 160, 0,
  // 50, 0.5.
  ets_FloatVec& features = dynamic_cast<evc_FloatCue&>(cueA).features;
  features.append(static_cast<float>(imageA.width()));
  features.append(colorImage(imageA) != nullptr ? 1 : 0);
  features.append(graphA.position(0).x);
  features.append(scoreA);
  return scoreA;
}

const ebs_ClassId& vfx_TestPreCue::staticClassId() { return classIds[3]; }

void vfx_TestPreCue::getByteImage(eim_ByteImage& imageA) const {
  const eim_SegmLCByteImage* const color = colorImage(*image.object());
  // A picture in colour gives its Y part; one without must be an eim_ByteImage itself.
  imageA = color != nullptr ? color->yImage() : image.object<eim_ByteImage>();
}

bool vfx_TestPreCue::hasUVByteImage() const {
  return colorImage(*image.object()) != nullptr;
}

void vfx_TestPreCue::getUVByteImage(eim_UVByteImage& imageA) const {
  // Takes the picture for one in colour without asking, so hasUVByteImage() has to be true first.
  imageA = image.object<eim_SegmLCByteImage>().uvImage();
}

const ebs_ClassId& vfx_TestPreCueCreator::staticClassId() {
  return classIds[4];
}

const ebs_ClassId& vfx_TestPreCueCreator::preCueClassId() const {
  return vfx_TestPreCue::staticClassId();
}

void vfx_TestPreCueCreator::createPreCue(const eim_Image& imageA,
                                         const egp_SpatialGraph& graphA,
                                         int32 idA, evc_PreCue& preCueA) const {
  auto& preCue = dynamic_cast<vfx_TestPreCue&>(preCueA);
  preCue.image.set(imageA);
  preCue.graph = graphA;
  preCue.templateId = idA;
}

const ebs_ClassId& vfx_TestImageTrafo::staticClassId() { return classIds[5]; }

void vfx_TestImageTrafo::process(const eim_Image& inImageA,
                                 const egp_SpatialGraph&,
                                 eim_Image& outImageA) const {
  // Sets the size and writes no pixels.
  outImageA.size(2 * inImageA.width(), 2 * inImageA.height());
}

void vfx_TestImageTrafo::process(const eim_Image& inImageA,
                                 const egp_SpatialGraph& inGraphA,
                                 eim_Image& outImageA,
                                 egp_SpatialGraph& outGraphA) const {
  process(inImageA, inGraphA, outImageA);
  outGraphA = inGraphA;
  for (int32 i = 0; i < outGraphA.nodeCount(); ++i) {
    // Goes with the doubled size: a landmark at (10, 20) moves to (20, 40). The graph that came in
    // stays as it was.
    outGraphA.position(i) *= 2;
  }
}

void vfx_initLib() {
  static ebs_Once once;
  // Several tests may call this, but the table is to be registered once.
  once.run([] {
    vcv_initLib();
    // 6 counts all entries of classIds, the one for vfx_NoClass included.
    vbs_registerLib(kLibrary, classIds, 6, &create);
  });
}

FACE_NAMESPACE_END
