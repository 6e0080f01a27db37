/*
 * Times a face library and OpenCV on the same tasks and prints both times with their ratio.
 * CompareFaces loads a photo and a cascade into one FaceTasks, from which each side builds a
 * FaceWork, a set of closures that can be run again and again. MakeOpenCvWork copies pixels and
 * templates into matrices that its closures share by reference count, so they don't depend on the
 * vectors in the tasks. Loading and conversion of the input happen while the closures are built
 * and stay out of the measured times.
 */
#include "wireless/android/camera/quillrun/compare/faces.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <numeric>
#include <random>
#include <vector>

#include "base/check.h"
#include "opencv2/core.hpp"
#include "opencv2/imgcodecs.hpp"
#include "opencv2/imgproc.hpp"
#include "opencv2/objdetect.hpp"
#include "wireless/android/camera/quillrun/compare/face_work.h"
#include "wireless/android/camera/quillrun/compare/stopwatch.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using Work = FaceWork::Work;

// --- Tasks

std::vector<FaceTasks::Stage> ReadCascade(const std::string& path) {
  const cv::FileStorage file(path, cv::FileStorage::READ);
  // Classifiers refer to features by index, so the list of features is looked up once and used for
  // all stages.
  const cv::FileNode cascade = file["cascade"], features = cascade["features"];
  // Thresholds are for the mean of the pixels within a margin of 1.
  const int inner_width = int(cascade["width"]) - 2;
  std::vector<FaceTasks::Stage> stages;
  for (const cv::FileNode& from_stage : cascade["stages"]) {
    FaceTasks::Stage stage;
    stage.threshold = float(from_stage["stageThreshold"]);
    for (const cv::FileNode& from : from_stage["weakClassifiers"]) {
      std::vector<float> node;  // Two branches, the feature, the threshold.
      from["internalNodes"] >> node;
      FaceTasks::Stage::Classifier classifier;
      // The rectangles give sums of pixels rather than a mean, so the threshold is multiplied by
      // the number of inner pixels. A window 24 wide has 22 * 22 = 484 of them, which turns 0.01
      // into 4.84. The width stands in for the height as well, so the window has to be square.
      classifier.threshold = node[3] * inner_width * inner_width;
      from["leafValues"] >> classifier.activities;
      // The index arrives as a float with the rest of the node. The rectangles are copied into the
      // classifier, so a feature that two classifiers use is stored twice.
      for (const cv::FileNode& from_rect : features[int(node[2])]["rects"]) {
        std::vector<float> rect;
        from_rect >> rect;
        classifier.rects.push_back(
            {int(rect[0]), int(rect[1]), int(rect[2]), int(rect[3]), rect[4]});
      }
      stage.classifiers.push_back(classifier);
    }
    stages.push_back(stage);
  }
  // A file that yields no stages ends the program here, with its path, rather than giving a
  // meaningless time later.
  CHECK(!stages.empty()) << path;
  return stages;
}

FaceTasks MakeTasks(const std::string& photo, const std::string& cascade) {
  FaceTasks tasks;
  cv::Mat colors = cv::imread(photo), grays;
  CHECK(!colors.empty()) << photo;
  // The height alone sets the scale, and columns beyond kWidth are cut off at the right. A photo
  // that is too narrow for its height has fewer than kWidth columns by then and fails in colRange.
  const double scale = double{FaceTasks::kHeight} / colors.rows;
  cv::resize(colors, colors, {}, scale, scale);
  // Without the clone, the matrix would still be a view of the wider picture, and datastart to
  // dataend below would span the columns that were cut off.
  colors = colors.colRange(0, FaceTasks::kWidth).clone();
  // imread delivers blue first, whereas the tasks and the conversions in MakeOpenCvWork expect red
  // first.
  cv::cvtColor(colors, colors, cv::COLOR_BGR2RGB);
  cv::cvtColor(colors, grays, cv::COLOR_RGB2GRAY);
  tasks.colors.assign(colors.datastart, colors.dataend);
  tasks.grays.assign(grays.datastart, grays.dataend);

  tasks.cascade = ReadCascade(cascade);
  // FindFaces has the same 24 as its smallest face at scale 1, so the two have to change together.
  tasks.window = 24;

  constexpr int kNumTemplates = 10000;
  tasks.template_size = 512;
  // The fixed seed gives the same gallery in each run of the program.
  std::mt19937 generator(1);
  // With a variance of 1/512 per value, 512 values have an expected squared length of 1. Templates
  // are thus about unit vectors, and their dot products are close to cosines.
  std::normal_distribution<float> number(
      0, 1 / std::sqrt(static_cast<float>(tasks.template_size)));
  tasks.gallery.resize(kNumTemplates * tasks.template_size);
  for (float& value : tasks.gallery) value = number(generator);
  return tasks;
}

// --- OpenCV's work

template <typename T>
cv::Mat MakeMat(int rows, int columns, int type, const std::vector<T>& from) {
  const cv::Mat mat(rows, columns, type);
  // The matrix is allocated here and therefore has no gaps between rows, so one copy fills it.
  // This check keeps that copy within the matrix if the sizes disagree.
  CHECK_EQ(mat.total() * mat.elemSize(), from.size() * sizeof(T));
  std::copy(from.begin(), from.end(), reinterpret_cast<T*>(mat.data));
  return mat;
}

Work FindFaces(const std::string& cascade, const cv::Mat& image, float scale) {
  const int size = int(24 * scale);
  // The cascade is read when the work is made, not when it runs. The lambda is mutable because
  // detectMultiScale changes the classifier.
  return [=, classifier = cv::CascadeClassifier(cascade)]() mutable {
    std::vector<cv::Rect> faces;
    classifier.detectMultiScale(image, faces, FaceTasks::kScaleStep,
                                /*minNeighbors=*/3, /*flags=*/0, {size, size});
    // Finding nothing ends the program, as the time of a search that fails would not be
    // comparable.
    CHECK(!faces.empty());
  };
}

// Compares one template with the whole gallery and ranks the ten best. The probe is the gallery's
// own first row, and the ranking is dropped, as just the time matters.
Work SearchGallery(const cv::Mat& gallery) {
  return [=] {
    const cv::Mat probe = gallery.row(0);
    std::vector<double> similarities;
    for (int i = 0; i < gallery.rows; ++i) {
      similarities.push_back(gallery.row(i).dot(probe));
    }
    std::vector<int> order(gallery.rows);
    std::iota(order.begin(), order.end(), 0);
    // Needs a gallery of at least 10 rows. Sorting indices leaves the similarities in place for
    // the comparison.
    std::partial_sort(
        order.begin(), order.begin() + 10, order.end(),
        [&](int a, int b) { return similarities[a] > similarities[b]; });
  };
}

Work Scale(const cv::Mat& from) {
  // The output stays in the closure, so OpenCV allocates it in the first run and reuses it
  // afterwards, since its size and type stay the same.
  return [=, to = cv::Mat()]() mutable {
    cv::resize(from, to, {FaceTasks::kScaledWidth, FaceTasks::kScaledHeight});
  };
}

Work Convert(const cv::Mat& from, cv::ColorConversionCodes code) {
  return [=, to = cv::Mat()]() mutable { cv::cvtColor(from, to, code); };
}

FaceWork MakeOpenCvWork(const FaceTasks& tasks, const std::string& cascade,
                        const std::string& bit_cascade) {
  // This holds for the whole process and has to stay in force until the closures have been timed,
  // long after this function returns.
  cv::setNumThreads(1);
  const cv::Mat colors =
      MakeMat(FaceTasks::kHeight, FaceTasks::kWidth, CV_8UC3, tasks.colors);
  const cv::Mat grays =
      MakeMat(FaceTasks::kHeight, FaceTasks::kWidth, CV_8UC1, tasks.grays);
  cv::Mat frame;
  // I420 puts the three planes below each other in one matrix with 3/2 of the rows, and needs an
  // even width and height.
  cv::cvtColor(colors, frame, cv::COLOR_RGB2YUV_I420);

  FaceWork work;
  work.find_faces = FindFaces(cascade, grays, 1);
  work.find_large_faces = FindFaces(cascade, grays, FaceTasks::kLargeScale);
  work.find_faces_by_bits = FindFaces(bit_cascade, grays, 1);
  work.find_large_faces_by_bits =
      FindFaces(bit_cascade, grays, FaceTasks::kLargeScale);
  work.search_gallery =
      SearchGallery(MakeMat(tasks.gallery.size() / tasks.template_size,
                            tasks.template_size, CV_32FC1, tasks.gallery));
  work.scale_grays = Scale(grays);
  work.scale_colors = Scale(colors);
  work.colors_to_grays = Convert(colors, cv::COLOR_RGB2GRAY);
  work.grays_to_colors = Convert(grays, cv::COLOR_GRAY2RGB);
  work.frame_to_colors = Convert(frame, cv::COLOR_YUV2RGB_I420);
  work.colors_to_yuv = Convert(colors, cv::COLOR_RGB2YUV);
  return work;
}

// --- Times

// In processor time, as others may want the processor, too. The quickest of
// many runs counts.
double Milliseconds(const Work& work) {
  const auto run = [&](int num_times) {
    // std::clock counts the processor time of the whole process, so the work of several threads
    // would add up.
    const std::clock_t start = std::clock();
    for (int i = 0; i < num_times; ++i) work();
    return 1e3 / CLOCKS_PER_SEC * (std::clock() - start) / num_times;
  };
  double best_ms = run(1);
  // Quick work is repeated until a batch takes about 2 ms, as the clock is too coarse for single
  // short runs. At 0.5 ms that is 1 + 4 = 5 runs, at 10 ms just one.
  const int num_times = 1 + static_cast<int>(2 / best_ms);
  const Stopwatch stopwatch;
  // The limit is in elapsed time, unlike the measurement, so a busy machine gets fewer batches.
  // What counts is the lowest mean of a batch.
  while (stopwatch.Milliseconds() < 1000) {
    best_ms = std::min(best_ms, run(num_times));
  }
  return best_ms;
}

}  // namespace

void CompareFaces(const std::string& photo, const std::string& models) {
  const std::string cascade =
      models + "/haarcascades/haarcascade_frontalface_default.xml";
  const FaceTasks tasks = MakeTasks(photo, cascade);
  const FaceWork ours = MakeFaceLibraryWork(tasks),
                 theirs = MakeOpenCvWork(
                     tasks, cascade,
                     models + "/lbpcascades/lbpcascade_frontalface.xml");
  // Pointers to members let one row pick the matching closure from both sides, so that they can't
  // get out of step.
  const struct {
    const char* name;
    Work FaceWork::*work;
  } rows[] = {
      {"Faces, 2913 classifiers", &FaceWork::find_faces},
      {"  from 51 pixels on", &FaceWork::find_large_faces},
      {"Faces, features of bits", &FaceWork::find_faces_by_bits},
      {"  from 51 pixels on", &FaceWork::find_large_faces_by_bits},
      {"Template among 10000", &FaceWork::search_gallery},
      {"Scale greys", &FaceWork::scale_grays},
      {"Scale colours", &FaceWork::scale_colors},
      {"Colours to greys", &FaceWork::colors_to_grays},
      {"Greys to colours", &FaceWork::grays_to_colors},
      {"Camera frame to colours", &FaceWork::frame_to_colors},
      {"Colours to YUV", &FaceWork::colors_to_yuv},
  };
  std::printf(
      "                                 Time, ms\n"
      "                          Face library   OpenCV   Ratio\n");
  for (const auto& [name, work] : rows) {
    const double ours_ms = Milliseconds(ours.*work);
    const double theirs_ms = Milliseconds(theirs.*work);
    // The ratio is below 1 where the face library is quicker: 2 ms against 4 ms gives 0.5.
    std::printf("%-25s %12.2f %8.2f %7.1f\n", name, ours_ms, theirs_ms,
                ours_ms / theirs_ms);
    // Each row takes more than two seconds to measure, so it is shown as soon as it is there.
    std::fflush(stdout);
  }
}

}  // namespace quillrun
}  // namespace wireless_android_camera
