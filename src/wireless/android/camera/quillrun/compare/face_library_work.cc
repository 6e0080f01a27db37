/*
 * Prepares the face library's side of the comparison: each task of FaceTasks becomes a function
 * that can be called again and again. MakeFaceLibraryWork() starts the libraries, turns the photo
 * into their image types and builds two cascades, one from the given stages and one by chance. It
 * then hands these to small factories whose lambdas keep their own copies or shared ownership of
 * what they use. The costly setup is thus done before the first call, and `tasks` need not outlive
 * this function.
 */
#include <algorithm>
#include <cstdint>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Cascade.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/CompactFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/DenseFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/ScanDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Exhaustive.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_util.h"
#include "base/check.h"
#include "wireless/android/camera/quillrun/compare/face_work.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using Work = FaceWork::Work;

// The pixels are copied as plain bytes, so there must be just as many as the image holds: 307,200
// for grays and 921,600 for colors at 640 x 480.
template <typename Image>
Image MakeImage(const std::vector<uint8_t>& pixels) {
  Image image;
  image.size(FaceTasks::kWidth, FaceTasks::kHeight);
  std::copy(pixels.begin(), pixels.end(),
            reinterpret_cast<uint8_t*>(image.data));
  return image;
}

vpf_RectFeature MakeCascade(const FaceTasks& tasks) {
  std::vector<TestClassifier> classifiers;
  for (const FaceTasks::Stage& stage : tasks.cascade) {
    // This library's stages go on with the sum of the ones before. Nothing is
    // left of it beside such a number.
    for (const float activity : {1e20f, -1e20f}) {
      // Both activities are the same, so it does not matter which one is chosen. A float near 1e20
      // cannot resolve small numbers: a sum of 3.5 becomes 1e20 with the first classifier and 0
      // with the second, and the stage starts afresh.
      classifiers.push_back({{}, 0, {activity, activity}});
    }
    for (const auto& [rects, threshold, activities] : stage.classifiers) {
      classifiers.push_back({{}, threshold - 0.5f, activities});
      for (const auto& [x, y, width, height, weight] : rects) {
        classifiers.back().rects.push_back({x, y, width, height, weight});
      }
    }
    // Only the stage's last classifier carries the threshold, because only there is the stage's
    // sum complete.
    classifiers.back().rejection = stage.threshold;
  }
  return rectFeature(tasks.window, tasks.window, classifiers);
}

// Both kinds of detector get the same scale step and no border, so they differ only in their
// features and in the smallest scale they are asked for.
template <typename Detector>
Detector MakeDetector(const ebs_Object& feature, float min_scale) {
  Detector detector;
  detector.feature.set(feature);
  detector.minDefScale = min_scale;
  detector.scaleStep = FaceTasks::kScaleStep;
  detector.borderWidth = detector.borderHeight = 0;
  return detector;
}

Work FindFaces(const ebs_Object& cascade, const eim_ByteImage& image,
               float min_scale) {
  return [image, detector = MakeDetector<vpf_SatDetector>(cascade, min_scale)] {
    vde_DetInfoArr faces;
    detector.process(image, {}, faces);
    // The photo shows a face, so a detector that finds none has not done the work that is being
    // measured. The result array is new in each call.
    CHECK_GT(faces[0].act, 0);
  };
}

Work FindFacesByBits(const ebs_Object& cascade, const eim_ByteImage& image,
                     float min_scale) {
  auto detector = MakeDetector<vbf_ScanDetector>(cascade, min_scale);
  detector.bitParam.set(vbf_BitParam());
  // Nothing is checked here, as a cascade made by chance has no right answer.
  return [image, detector] {
    ets_Float3DVecArr faces;
    ebs_FloatArr activities;
    detector.process(image, faces, activities);
  };
}

// Small enough to make no window a face that a later stage rejects.
constexpr float kActivityStep = 1.0f / 1024;

// Looks for what nobody knows.
template <typename Feature>
void AppendStages(int count, int num_words, const std::string& offsets,
                  std::mt19937* generator, ebs_ObjectArr* stages) {
  // Features are built by writing their text form and reading it back. The generator is passed by
  // pointer so that its sequence goes on: each stage, also in the next call, gets other words.
  for (int i = 0; i < count; ++i) {
    ebs_IntArr words;
    for (int k = 0; k < num_words; ++k) {
      words.append(static_cast<int32>((*generator)()));
    }
    stages->append().set(readFrom<Feature>(
        Feature::staticClassId().name +
        (" 1.00 patch width = 24 patch height = 24 " + offsets) +
        "data arr = " + written(words) +
        "activity factor = " + std::to_string(kActivityStep)));
  }
}

// There are no trained features of this kind here. These are made by chance:
// small ones first, and each leaves less than half of the photo's windows.
vbf_Cascade MakeBitCascade(const eim_ByteImage& image) {
  // A fixed seed gives the same features, and so the same amount of work, in each run.
  std::mt19937 generator(1);
  ebs_ObjectArr stages;
  // Four stages each of 5, 368 and 546 words, so most windows are gone before the large features
  // come into play.
  AppendStages<vbf_L04Cpt4x4Ftr>(4, 5, "x off = 0 y off = 0 ", &generator,
                                 &stages);
  AppendStages<vbf_L04Dns2x4Ftr>(4, 23 * 16, "", &generator, &stages);
  AppendStages<vbf_L06Dns4x4Ftr>(4, 21 * 26, "", &generator, &stages);

  vbf_Scanner scanner;
  scanner.patchWidth = scanner.patchHeight = 24;
  scanner.scaleStep = FaceTasks::kScaleStep;
  scanner.maxScale = -1;
  scanner.assign(image, vbf_BitParam());
  std::vector<std::vector<uint32>> windows;
  do {
    do {
      // Copies the 24 words of the window, because the scanner moves on while the thresholds below
      // need all windows again. The loops test at their end since the scanner already stands on a
      // window when they begin.
      windows.emplace_back(scanner.columnWords(), scanner.columnWords() + 24);
    } while (scanner.next(3));
  } while (scanner.nextScale());
  ebs_FloatArr thresholds;
  // Thresholds are set one stage after the other, each on the windows that the stages before have
  // let through, as in a real search. At least one window must be left for each stage, because the
  // middle element is read.
  for (const ebs_ObjectRef& stage : stages) {
    const auto activity = [&](const std::vector<uint32>& window) {
      return stage.object<vbf_Feature>().activity(window.data());
    };
    std::vector<float> activities;
    for (const auto& window : windows) activities.push_back(activity(window));
    const auto middle = activities.begin() + activities.size() / 2;
    // Puts the median in the middle but shuffles the rest, so activities no longer line up with
    // their windows. That is why the removal below computes them again.
    std::nth_element(activities.begin(), middle, activities.end());
    // Many windows look the same.
    const float threshold = *middle + kActivityStep / 2;
    thresholds.append(threshold);
    windows.erase(std::remove_if(windows.begin(), windows.end(),
                                 [&](const auto& window) {
                                   return activity(window) < threshold;
                                 }),
                  windows.end());
  }
  // Stages and thresholds are matched by position, so both arrays must keep the order of the loop
  // above.
  return readFrom<vbf_Cascade>(
      "vbf_Cascade 1.00 feature arr = " + written(stages) +
      "thr arr = " + written(thresholds) + "info = \"\"");
}

Work SearchGallery(const FaceTasks& tasks) {
  auto gallery = std::make_shared<ebs_ObjectArr>();
  // The loop ends only when it meets the end exactly, so the gallery's length must be a multiple
  // of template_size: 3 templates of 100 numbers are 300 floats.
  for (auto next = tasks.gallery.begin(); next != tasks.gallery.end();
       next += tasks.template_size) {
    evc_FloatCue face;
    face.features.size(tasks.template_size, false);
    std::copy_n(next, tasks.template_size, face.features.begin());
    gallery->append().set(face);
  }
  const auto searcher = std::make_shared<vcs_Exhaustive>();
  searcher->assign(*gallery, evc_Relator());
  // Holds both the gallery and the searcher, so they live as long as the function does, and its
  // copies share them instead of copying each template.
  return [gallery, searcher] {
    ebs_IntArr indexes;
    ebs_FloatArr similarities;
    searcher->search(gallery->elementAs<evc_Cue>(0), 10, indexes, similarities);
    // The query is the gallery's own first template, and nothing can be more like it than itself.
    CHECK_EQ(indexes[0], 0);
  };
}

template <typename To, typename From>
Work Scale(const From& from) {
  // The target image lives in the lambda, which must be mutable to change it. A later call starts
  // from the image that the last one left, not from an empty one.
  return [from, to = To()]() mutable {
    to.rescale(from, FaceTasks::kScaledWidth, FaceTasks::kScaledHeight);
  };
}

template <typename To, typename From>
Work Convert(const From& from) {
  // The assignment between the two image types is the conversion, so the template arguments alone
  // choose what is measured.
  return [from, to = To()]() mutable { to = from; };
}

}  // namespace

FaceWork MakeFaceLibraryWork(const FaceTasks& tasks) {
  // Comes before any object of these libraries is made or read from text.
  vpf_initLib();
  vbf_initLib();
  vcs_initLib();
  const auto grays = MakeImage<eim_ByteImage>(tasks.grays);
  const auto colors = MakeImage<eim_RGBByteImage>(tasks.colors);
  eim_SegmLCByteImage frame(colors);
  // A log2 ratio of 1 means chroma at half the width and height, the 4:2:0 layout that
  // frame_to_colors starts from.
  frame.log2SizeRatio(1, eim_UV_SAMPLE_FAST);
  const vpf_RectFeature cascade = MakeCascade(tasks);
  // Tuned on the same grays that the detectors search below, so the share of windows that each
  // stage rejects holds for that photo.
  const vbf_Cascade bit_cascade = MakeBitCascade(grays);

  FaceWork work;
  work.find_faces = FindFaces(cascade, grays, 1);
  work.find_large_faces = FindFaces(cascade, grays, FaceTasks::kLargeScale);
  work.find_faces_by_bits = FindFacesByBits(bit_cascade, grays, 1);
  work.find_large_faces_by_bits =
      FindFacesByBits(bit_cascade, grays, FaceTasks::kLargeScale);
  work.search_gallery = SearchGallery(tasks);
  work.scale_grays = Scale<eim_ByteImage>(grays);
  work.scale_colors = Scale<eim_RGBByteImage>(colors);
  work.colors_to_grays = Convert<eim_ByteImage>(colors);
  work.grays_to_colors = Convert<eim_RGBByteImage>(grays);
  work.frame_to_colors = Convert<eim_RGBByteImage>(frame);
  work.colors_to_yuv = Convert<eim_SegmLCByteImage>(colors);
  return work;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
