/*
 * Tests the detector on small drawn pictures, and the staged features and the class factory along
 * with it. Results are turned into text by listed(), so that one comparison covers position,
 * scale, activity and order. Features with chosen thresholds decide which windows pass and with
 * what activity, so the expected numbers can be worked out by hand. Several tests change the
 * written form of an object and read it back, to reach states that the helpers don't offer.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/ScanDetector.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Cascade.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::StartsWith;

// Gives "(x y scale) activity" and two spaces for each window. The expected texts below include
// those spaces, also at the end.
std::string listed(const ets_Float3DVecArr& ulsArrA,
                   const ebs_FloatArr& actArrA) {
  std::string text;
  for (int32 i = 0; i < ulsArrA.size(); ++i) {
    text += ebs_format("(%g %g %g) %g  ", ulsArrA[i].x, ulsArrA[i].y,
                       ulsArrA[i].z, actArrA[i]);
  }
  return text;
}

std::string windowsOf(const vbf_Detector& detectorA,
                      const eim_ByteImage& imageA = twoTestFaces()) {
  ets_Float3DVecArr windows;
  ebs_FloatArr activities;
  const int32 count = detectorA.process(imageA, windows, activities);
  EXPECT_EQ(count, windows.size());
  return listed(windows, activities);
}

// Input and output are separate arrays here, and the count that process() returns isn't looked at.
std::string verified(const vbf_Detector& detectorA,
                     std::initializer_list<ets_Float3DVec> windowsA) {
  ets_Float3DVecArr windows;
  for (const ets_Float3DVec& window : windowsA) windows.append(window);
  ets_Float3DVecArr found;
  ebs_FloatArr activities;
  detectorA.process(twoTestFaces(), windows, found, activities);
  return listed(found, activities);
}

// Stages of features that see the face if few enough pixels differ. Each has a
// margin of 1 above its threshold, or misses it by 1.
template <typename Stages>
Stages stages(std::initializer_list<int32> thresholdsA) {
  ebs_ObjectArr features;
  ebs_FloatArr thresholds;
  for (const int32 threshold : thresholdsA) {
    features.append().set(faceFeature(threshold));
    thresholds.append(0);
  }
  // Goes through the text form, as objects from module files do. Both classes share the beginning
  // and differ only in how their information ends.
  const std::string name = Stages::staticClassId().name;
  return readFrom<Stages>(name + " 1.00 feature arr = " + written(features) +
                          " thr arr = " + written(thresholds) +
                          (std::is_same_v<Stages, vbf_Cascade>
                               ? " info = \"\""
                               : " info list = end_of_list"));
}

// The faces in the order of the scales, smallest first, which is how the search reports them.
constexpr char kBoth[] = "(8 8 1) 1  (32 16 2) 1  ";

TEST(ScanDetectorTest, FindsFacesOfBothSizes) {
  vbf_ScanDetector detector = faceDetector();
  EXPECT_EQ(windowsOf(detector), kBoth);
  EXPECT_EQ(detector.width(), 8);
  // Leaves out scale 1, and the small face with it.
  detector.setRange(12, 100);
  EXPECT_EQ(windowsOf(detector), "(32 16 2) 1  ");
  detector.setRange(3, 5);  // Never below the size of the window.
  EXPECT_EQ(windowsOf(detector), "(8 8 1) 1  ");
  eim_ByteImage empty(64, 48);
  empty.fill(140);
  // Even an empty picture gives one entry, the closest miss. Its position isn't compared.
  EXPECT_THAT(windowsOf(detector, empty), EndsWith(" -1  "));
  // The graph has no such landmark, so the distance isn't above 0.
  detector.refId2 = 7;
  EXPECT_THAT(errorOf([&] { detector.setRange(6, 100); }),
              EndsWith("Could not determine reference distance in reference "
                       "graph"));
}

TEST(ScanDetectorTest, FindsNothingInPicturesSmallerThanFaces) {
  vbf_BitParam param;
  // Needs 2 * 3 + 3 = 9 pixels on the shorter side after shrinking. So 9 x 9 would just do at
  // scale 1, but not at the scales of this range.
  param.outerRadius = 3;
  vbf_ScanDetector detector = faceDetector();
  detector.bitParam.set(param);
  detector.setRange(40, 100);
  for (const auto& [width, height] :
       {std::pair(0, 0), {1, 500}, {9, 9}, {40, 30}, {53, 80}, {64, 54}}) {
    eim_ByteImage picture(width, height);
    picture.fill(140);
    EXPECT_THAT(windowsOf(detector, picture), EndsWith(" -1  "))
        << width << " x " << height;
  }
}

// Once the picture has shrunk, there is no room for their boxes.
TEST(ScanDetectorTest, TakesBitsThatLookFurtherThanTheWindow) {
  vbf_BitParam param;
  // Asks for 2 * 6 + 3 = 15 pixels. The small face is found at the full size of the picture; what
  // follows it is left open.
  param.outerRadius = 6;
  vbf_ScanDetector detector = faceDetector();
  detector.bitParam.set(param);
  EXPECT_THAT(windowsOf(detector), StartsWith("(8 8 1) 1  "));
}

// All features have to agree.
TEST(ScanDetectorTest, ConfirmsWithFurtherFeatures) {
  vbf_ScanDetector detector = faceDetector();
  // Gives each feature default bit parameters, so that both collections have the same size.
  const auto use = [&](std::initializer_list<const vbf_Feature*> featuresA) {
    ebs_ObjectArr features;
    ebs_ObjectArr bitParams;
    for (const vbf_Feature* const feature : featuresA) {
      features.append().set(*feature);
      bitParams.append().set(vbf_BitParam());
    }
    detector.feature.set(features);
    detector.bitParam.set(bitParams);
  };
  const vbf_FullFeature sure = faceFeature();
  const auto unsure = stages<vbf_Cascade>({8});  // An activity of 0.5.
  use({&sure, &unsure});
  // The average of both steps: (1 + 0.5) / 2.
  EXPECT_EQ(windowsOf(detector), "(8 8 1) 0.75  (32 16 2) 0.75  ");
  // Any collection will do.
  vbf_ScanDetector other = detector;
  // The keys 0 and 5 leave a gap, which shows that the detector goes by the order of the elements
  // and not by their keys.
  ebs_ObjectSet features, bitParams;
  for (int32 i = 0; i < 2; ++i) {
    features.set(5 * i, detector.feature.object<ebs_ObjectArr>().object(i));
    bitParams.set(5 * i, vbf_BitParam());
  }
  other.feature.set(features);
  other.bitParam.set(bitParams);
  EXPECT_EQ(other.width(), detector.width());
  EXPECT_EQ(windowsOf(other), windowsOf(detector));
  // (-1 + 2 - 2) / 2 for windows that pass the first one only.
  const vbf_FullFeature blind = faceFeature(-1);
  use({&sure, &blind});
  // The large face misses by as much, but only a better miss replaces an earlier one, so scale 1
  // is reported.
  EXPECT_EQ(windowsOf(detector), "(8 8 1) -0.5  ");
}

TEST(ScanDetectorTest, LooksCoarselyFirst) {
  vbf_ScanDetector detector = faceDetector();
  detector.preScanStride = 3;
  // The plain feature has no stages that could be looked at separately, so the search raises
  // instead of scanning closely.
  EXPECT_THAT(errorOf([&] { windowsOf(detector); }),
              EndsWith("pre scan needs a feature with stages"));
  // The first stage passes nearly all windows, the second one the faces only.
  detector.feature.set(stages<vbf_Cascade>({40, 8}));
  // Only the threshold of 40 applies to the coarse windows; the closer look around them uses both.
  detector.preScanLevel = 1;
  EXPECT_THAT(windowsOf(detector), StartsWith("(8 8 1) 0.5  (32 16 2) 0.5  "));
}

TEST(ScanDetectorTest, VerifiesWindows) {
  const vbf_ScanDetector detector = faceDetector();
  // Nothing to verify gives no entry at all, not even a miss.
  EXPECT_EQ(verified(detector, {}), "");
  // The window in the middle shows no face and is dropped without disturbing its neighbours.
  EXPECT_EQ(verified(detector, {{8, 8, 1}, {30, 8, 1}, {32, 16, 2}}), kBoth);
  // A miss of -1 doesn't beat the initial one, so the position stays at its default instead of
  // naming the window.
  EXPECT_EQ(verified(detector, {{30, 8, 1}}), "(0 0 0) -1  ");
  // Outside of the image, and too large for it.
  EXPECT_EQ(
      verified(detector, {{-99, 8, 1}, {8, 1e9f, 1}, {8, 8, 1}, {0, 0, 9}}),
      "(8 8 1) 1  ");
  EXPECT_EQ(verified(detector, {{-99, 8, 1}}), "(0 0 0) -1  ");
  EXPECT_EQ(verified(detector, {{0, 0, 20}}), "(0 0 0) -1  ");
  // The search starts at scale 2, the first window's, and can't go back to 1.
  EXPECT_THAT(errorOf([&] {
                verified(detector, {{32, 16, 2}, {8, 8, 1}});
              }),
              EndsWith("not sorted in ascending order"));
}

TEST(ScanDetectorTest, RefusesWhatDoesNotFit) {
  // Takes a plain function pointer, so the lambdas passed in can't capture anything.
  const auto errorWith = [](void (*spoilA)(vbf_ScanDetector&)) {
    vbf_ScanDetector detector = faceDetector();
    spoilA(detector);
    // A search that raised must leave nothing in the detector that changes the next one.
    const std::string error = errorOf([&] { windowsOf(detector); });
    // Also when it is asked again.
    EXPECT_EQ(errorOf([&] { windowsOf(detector); }), error);
    return error;
  };
  using Detector = vbf_ScanDetector;
  // For a missing object it only matters that there is an error, not what it says.
  EXPECT_NE(errorWith([](Detector& d) { d.feature = ebs_ObjectRef(); }), "");
  EXPECT_NE(errorWith([](Detector& d) { d.bitParam = ebs_ObjectRef(); }), "");
  // The face feature uses 8 columns, one more than this window has.
  EXPECT_THAT(errorWith([](Detector& d) { d.patchWidth = 7; }),
              EndsWith("feature needs a larger patch"));
  EXPECT_THAT(errorWith([](Detector& d) { d.scaleStep = 1; }),
              EndsWith("scale step <= 1"));
  // Both have to be collections to get as far as the comparison of their sizes.
  EXPECT_THAT(errorWith([](Detector& d) {
                ebs_ObjectArr features;
                features.append().set(faceFeature());
                d.feature.set(features);
                d.bitParam.set(ebs_ObjectArr());
              }),
              EndsWith("1 features with 0 bit params"));
}

TEST(ScanDetectorTest, IsReadAsItWasWritten) {
  vbf_ScanDetector detector = faceDetector();
  // Differs from its default, so a field lost on the way would show.
  detector.preFilter = true;
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Compares the text forms, also after a binary round trip, so the detector needs no comparison
    // of its own.
    EXPECT_EQ(
        written(readFrom<vbf_ScanDetector>(written(detector, type), type)),
        written(detector));
  }
}

// Whatever module files hold, it ends in an error or a result.
TEST(ScanDetectorTest, SurvivesDamagedData) {
  const eim_ByteImage image = twoTestFaces();
  vbf_ScanDetector detector = faceDetector();
  // With a cascade, the damage also reaches nested features and arrays.
  detector.feature.set(stages<vbf_Cascade>({8}));
  forDamagedData(detector, [&](const std::string& dataA, esm_IOType typeA) {
    // An error counts as a good ending, and its text is ignored. If there is a result, windowsOf()
    // still checks that the count matches it.
    errorOf(
        [&] { windowsOf(readFrom<vbf_ScanDetector>(dataA, typeA), image); });
  });
}

TEST(CascadeTest, TellsHowFarWindowsCame) {
  // Each feature gives 1 for the face, or -1.
  const uint32 face[] = {0xF0, 0xF0, 0x3C, 0x24, 0x24, 0x3C, 0xF0, 0xF0};
  // Without stages nothing can reject the window, so it gets the full activity.
  EXPECT_EQ(vbf_Cascade().activity(face), 1);
  EXPECT_EQ(stages<vbf_Cascade>({0, 0}).activity(face), 0.5f);
  // 0.5 * (1 - 1 - 2) / 2, and 0.5 * (-1 - 2) / 2.
  EXPECT_EQ(stages<vbf_Cascade>({0, -1}).activity(face), -0.5f);
  EXPECT_EQ(stages<vbf_Cascade>({-1, 0}).activity(face), -0.75f);
  // Looks at the first stage only, so the second one can't reject the face.
  EXPECT_EQ(stages<vbf_Cascade>({0, -1}).activity(face, 1), 0.5f);
  EXPECT_EQ(stages<vbf_Cascade>({0, -1}).patchWidth(), 8);

  vbf_Sequence sequence = stages<vbf_Sequence>({0, 0});
  EXPECT_EQ(sequence.activity(face), 0.5f);
  std::string text = written(sequence);
  // stages() sets no weights, so they are exchanged in the written text. What is replaced reaches
  // up to the information list, which has to follow them directly.
  const size_t weights = text.find("wgt arr");
  text.replace(weights, text.find("info list") - weights,
               "wgt arr = ebs_FloatArr size = 2 ( 2, -1 ) ");
  readFrom(text, sequence);
  EXPECT_EQ(sequence.activity(face), 0.25f);  // 0.5 * (2 - 1) / 2.
}

TEST(CascadeTest, SeesNeighboursAsItSeesEach) {
  // The face, and what differs from it more and more.
  const uint32 row[] = {0xF0, 0xF1, 0x3C, 0x24, 0x24, 0x3C, 0xF0, 0xF0,
                        0xF0, 0x3C, 0x24, 0x24, 0x3C, 0xF0, 0xF0, 0x13};
  // The thresholds get stricter, so windows that differ more and more from the face can fail at
  // different stages. Those looked at together must still get the same numbers as one by one.
  const auto cascade = stages<vbf_Cascade>({40, 20, 1});
  for (int32 x = 0; x + vbf_Feature::kNeighbours <= 9; ++x) {
    const vbf_Feature::Neighbours neighbours = cascade.activities(row + x);
    for (int32 i = 0; i < vbf_Feature::kNeighbours; ++i) {
      EXPECT_EQ(neighbours[i], cascade.activity(row + x + i)) << x + i;
    }
  }
}

TEST(CascadeTest, RefusesFeaturesThatDoNotFit) {
  std::string text = written(stages<vbf_Cascade>({0, 0}));
  // The text has to be readable before the changes, or the errors below would prove nothing.
  EXPECT_EQ(errorOf([&] { readFrom<vbf_Cascade>(text); }), "");
  // The last occurrence belongs to the second feature.
  const size_t second = text.rfind("patch width");
  std::string wide = text;
  // Reading accepts a first feature that claims 7 columns. The detector takes its window from
  // there, which is too narrow for what the features use, until it gets a width of its own below.
  wide.replace(wide.find("patch width =  8"), 16, "patch width =  7");
  vbf_ScanDetector detector = faceDetector();
  detector.feature.set(readFrom<vbf_Cascade>(wide));
  EXPECT_THAT(errorOf([&] { windowsOf(detector); }),
              EndsWith("feature needs a larger patch"));
  detector.patchWidth = 8;
  EXPECT_EQ(errorOf([&] { windowsOf(detector); }), "");
  // Now the second feature claims 9 columns, which its data can't fill, so reading itself raises.
  text.replace(text.find("=  8", second), 4, "=  9");
  EXPECT_THAT(errorOf([&] { readFrom<vbf_Cascade>(text); }),
              testing::HasSubstr("data do not fit a patch of 9 x 8 pixels"));
}

TEST(BitLibraryTest, CreatesItsClasses) {
  // The range has more ids than the 36 names expected here: those without a class add nothing to
  // the list.
  EXPECT_EQ(createdClasses(&vbf_create, 0x416000, 0x416027),
            "vbf_Scanner vbf_Cascade vbf_BitParam vbf_ScanDetector "
            "vbf_FullFeature vbf_Sequence vbf_L04Cpt6x6Ftr vbf_L04Cpt4x4Ftr "
            "vbf_L01Cpt4x4Ftr vbf_L01Sum2x2Ftr vbf_L01Raa2x2Ftr "
            "vbf_L01Roo2x2Ftr vbf_L01Rao2x2Ftr vbf_L00Tld1x1Ftr "
            "vbf_L01Tld1x1Ftr vbf_AdvancedLocalScanDetector vbf_LocalScanner "
            "vbf_Loose1x8Feature "
            "vbf_Loose2x4Feature "
            "vbf_L04Dns2x2Ftr vbf_CoverFeature vbf_I04Dns2x2Ftr "
            "vbf_I04Tld2x4Ftr vbf_I04Dns2x4Ftr vbf_L01Tld2x4Ftr "
            "vbf_L01Dns2x4Ftr vbf_L04Dns2x4Ftr vbf_W16Dns3x3Ftr "
            "vbf_L04Dns3x3Ftr vbf_L06Dns3x3Ftr vbf_W16Dns4x4Ftr "
            "vbf_L06Dns4x4Ftr vbf_L06DnsNx4x4Ftr vbf_LocalScanDetector "
            "vbf_LocalScanInfo vbf_L04Tld2x4Ftr ");
}

}  // namespace

FACE_NAMESPACE_END
