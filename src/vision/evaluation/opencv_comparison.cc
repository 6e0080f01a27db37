// Tracks points and estimates homographies with this library and with OpenCV,
// on the same frames and with one thread each. Prints both results, and fails
// when ours are worse than the limits allow.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <random>
#include <vector>

#include "Eigen/Core"
#include "opencv2/calib3d.hpp"
#include "opencv2/video/tracking.hpp"
#include "vision/evaluation/camera_motion.h"
#include "vision/evaluation/moving_texture.h"
#include "vision/tracking/gaussian_pyramid.h"

namespace vision::evaluation {
namespace {

using Eigen::Matrix3d;
using Eigen::Vector2d;
using features::Feature;
using sfm::PointMatch;
using Image = WImageBufferC<uint8_t, 1>;

constexpr int kWidth = 1280, kHeight = 720, kNumFrames = 12;

// Takes a copy because nth_element reorders it. The index is rounded down: of 11 values, a share
// of 0.95 picks index 9, the second largest. There must be at least one value.
double Quantile(std::vector<double> values, double share) {
  const auto it =
      values.begin() + static_cast<int>(share * (values.size() - 1));
  std::nth_element(values.begin(), it, values.end());
  return *it;
}
double Median(const std::vector<double>& values) {
  return Quantile(values, 0.5);
}

// The fastest of several runs, because other work on the machine only adds
// time.
double Milliseconds(const std::function<void()>& prepare,
                    const std::function<void()>& run) {
  using Clock = std::chrono::steady_clock;
  // Starts above any plausible time, so that the first run replaces it.
  std::chrono::duration<double, std::milli> fastest(1e9);
  for (int i = 0; i < 15; ++i) {
    // Stays outside the measured time, and runs before each repetition to restore what `run`
    // changes.
    prepare();
    const Clock::time_point start = Clock::now();
    run();
    fastest = std::min<decltype(fastest)>(fastest, Clock::now() - start);
  }
  return fastest.count();
}

// Corners whose surroundings stay in view.
std::vector<Feature> FeaturesInView(const Image& frame,
                                    const Matrix3d& motion) {
  constexpr double kMargin = 16;  // Half a window on the smallest level.
  std::vector<Feature> features = DetectFeatures(frame);
  features.erase(
      std::remove_if(features.begin(), features.end(),
                     [&](const Feature& feature) {
                       // Tests where the true motion takes the corner, not where it is now. In a
                       // frame 1280 pixels wide, x from 16 to 1263 is kept.
                       const Vector2d p = Map(motion, {feature.x, feature.y});
                       return p.x() < kMargin || p.x() > kWidth - 1 - kMargin ||
                              p.y() < kMargin || p.y() > kHeight - 1 - kMargin;
                     }),
      features.end());
  return features;
}

// Collects the results of one tracker over all pairs of frames: an error for each point it found,
// a time for each pair, and the number of points it was given.
struct TrackingResult {
  std::vector<double> errors, milliseconds;
  int num_features = 0;

  double LostPercent() const {
    // Points without an error count as lost: 200 features with 190 errors give 5 percent. The
    // features must be counted before this is called, as it divides by their number.
    return 100.0 * (num_features - errors.size()) / num_features;
  }
  void Add(const std::vector<PointMatch>& matches, const Matrix3d& motion) {
    // The error is the distance in pixels between the tracked position and the one that the true
    // motion gives.
    for (const PointMatch& match : matches) {
      const Vector2d truth = Map(motion, {match.x1, match.y1});
      errors.push_back((Vector2d(match.x2, match.y2) - truth).norm());
    }
  }
};

std::vector<PointMatch> Track(const Image& previous, const Image& next,
                              const std::vector<Feature>& features,
                              TrackingResult* result) {
  tracking::GaussianPyramidFactory factory(PyramidOptions());
  tracking::KLTTracker tracker(TrackerOptions(), &factory);
  result->milliseconds.push_back(
      Milliseconds([&] { tracker.Initialize(previous, features); },
                   [&] { tracker.TrackImage(next); }));
  return LastMatches(tracker);
}

// Shares the image's pixels instead of copying them, so the image must outlive the result. The
// constructor wants a pointer to mutable data, hence the cast; the result must only be read. Rows
// may be padded, so the step is passed along.
cv::Mat AsMat(const Image& image) {
  return cv::Mat(image.Height(), image.Width(), CV_8UC1,
                 const_cast<uint8_t*>(image.ImageData()), image.WidthStep());
}

std::vector<PointMatch> TrackWithOpenCV(const Image& previous,
                                        const Image& next,
                                        const std::vector<Feature>& features,
                                        TrackingResult* result) {
  const cv::Size window(7, 7);
  // OpenCV counts levels from 0, so this makes three.
  constexpr int kMaxLevel = 2;
  // Ends the search at a point after 6 iterations, or earlier once a step is shorter than 0.05
  // pixels.
  const cv::TermCriteria criteria(
      cv::TermCriteria::COUNT | cv::TermCriteria::EPS, 6, 0.05);
  std::vector<cv::Point2f> from, to;
  for (const Feature& feature : features)
    from.emplace_back(feature.x, feature.y);
  std::vector<cv::Mat> previous_pyramid, next_pyramid;
  // Built before the clock starts, as Track() also leaves its first frame out of the time. The
  // pyramid of the next frame is built within it.
  cv::buildOpticalFlowPyramid(AsMat(previous), previous_pyramid, window,
                              kMaxLevel);
  std::vector<uint8_t> found;
  result->milliseconds.push_back(
      Milliseconds([] {},
                   [&] {
                     cv::buildOpticalFlowPyramid(AsMat(next), next_pyramid,
                                                 window, kMaxLevel);
                     cv::calcOpticalFlowPyrLK(previous_pyramid, next_pyramid,
                                              from, to, found, cv::noArray(),
                                              window, kMaxLevel, criteria);
                   }));
  std::vector<PointMatch> matches;
  for (size_t i = 0; i < from.size(); ++i) {
    // For a lost point the status is 0 and its position in `to` means nothing. Skipping it here
    // makes it count in LostPercent().
    if (found[i]) matches.push_back({from[i].x, from[i].y, to[i].x, to[i].y});
  }
  return matches;
}

// Makes wrong matches for RANSAC to reject, by moving the second point to a random place in the
// frame. Of 12 matches, those at 0, 5 and 10 are replaced.
void ReplaceEveryFifth(std::mt19937* random, std::vector<PointMatch>* matches) {
  std::uniform_real_distribution<float> x(0, kWidth), y(0, kHeight);
  for (size_t i = 0; i < matches->size(); i += 5) {
    (*matches)[i].x2 = x(*random);
    (*matches)[i].y2 = y(*random);
  }
}

// Holds one corner error and one time for each pair of frames.
struct HomographyResult {
  std::vector<double> corner_errors, microseconds;
};

void Estimate(const std::vector<PointMatch>& matches, const Matrix3d& motion,
              HomographyResult* result) {
  // Set by each timed run. EstimateHomography() seeds its own generator, so the repetitions agree
  // and it does not matter that the last one stays.
  Matrix3d homography;
  result->microseconds.push_back(
      1000 *
      Milliseconds([] {}, [&] { homography = EstimateHomography(matches); }));
  result->corner_errors.push_back(
      CornerDistance(homography, motion, kWidth, kHeight));
}

void EstimateWithOpenCV(const std::vector<PointMatch>& matches,
                        const Matrix3d& motion, HomographyResult* result) {
  std::vector<cv::Point2f> from, to;
  for (const PointMatch& match : matches) {
    from.emplace_back(match.x1, match.y1);
    to.emplace_back(match.x2, match.y2);
  }
  cv::Mat found;
  result->microseconds.push_back(
      1000 * Milliseconds([] {},
                          [&] {
                            // The threshold of 0.5 pixels, the 100 iterations and the confidence
                            // of 0.999 equal those in EstimateHomography(), so that both do a
                            // similar task.
                            found =
                                cv::findHomography(from, to, cv::RANSAC, 0.5,
                                                   cv::noArray(), 100, 0.999);
                          }));
  // OpenCV stores matrices row by row but Eigen by default column by column. Without RowMajor the
  // homography would be transposed.
  const Matrix3d homography =
      Eigen::Map<const Eigen::Matrix<double, 3, 3, Eigen::RowMajor>>(
          found.ptr<double>());
  result->corner_errors.push_back(
      CornerDistance(homography, motion, kWidth, kHeight));
}

// Prints a line of the table and returns whether ours is within its limit.
bool Compare(const char* name, double ours, double opencv, double limit) {
  // A result that is not a number fails too, since the comparison is then false.
  const bool good = ours <= limit;
  std::printf("%-32s %8.3f %8.3f %8.3f  %s\n", name, ours, opencv, limit,
              good ? "ok" : "TOO HIGH");
  return good;
}

// Gives both libraries the same input at each stage and gathers the results over all pairs of
// frames. Only then are medians and quantiles compared, so a single bad pair does not decide a
// median.
bool Run() {
  // Holds for the whole process, so it comes before the first measurement.
  cv::setNumThreads(1);
  const MovingTexture sequence(kWidth, kHeight, kNumFrames);
  std::mt19937 random(1);
  TrackingResult tracking, cv_tracking;
  HomographyResult homography, cv_homography;
  // The 12 frames make 11 pairs, and motions[i] leads from frame i to i + 1.
  for (int i = 0; i + 1 < kNumFrames; ++i) {
    const Image& previous = sequence.frames[i];
    const Image& next = sequence.frames[i + 1];
    const Matrix3d& motion = sequence.motions[i];
    const std::vector<Feature> features = FeaturesInView(previous, motion);
    tracking.num_features += features.size();
    cv_tracking.num_features += features.size();
    std::vector<PointMatch> matches =
        Track(previous, next, features, &tracking);
    tracking.Add(matches, motion);
    cv_tracking.Add(TrackWithOpenCV(previous, next, features, &cv_tracking),
                    motion);

    // Must follow tracking.Add(), or the wrong matches would count as tracking errors. Both
    // estimators then get our tracker's matches, so differences between the trackers do not affect
    // this part.
    ReplaceEveryFifth(&random, &matches);
    Estimate(matches, motion, &homography);
    EstimateWithOpenCV(matches, motion, &cv_homography);
  }

  std::printf("%-32s %8s %8s %8s\n", "", "ours", "OpenCV", "limit");
  bool good = true;
  const auto compare = [&good](const char* name, double ours, double opencv,
                               double factor, double more) {
    // The limit depends on OpenCV's result: if it loses 2 percent of the points, we may lose 1 * 2
    // + 1 = 3. Unlike &&, the &= still calls Compare() after a failure, so the whole table is
    // printed.
    good &= Compare(name, ours, opencv, factor * opencv + more);
  };
  compare("Tracking error, median, px", Median(tracking.errors),
          Median(cv_tracking.errors), 1, 0.01);
  compare("Tracking error, 95 %, px", Quantile(tracking.errors, 0.95),
          Quantile(cv_tracking.errors, 0.95), 1, 0.02);
  compare("Points lost, %", tracking.LostPercent(), cv_tracking.LostPercent(),
          1, 1);
  // Times vary with the machine, so the limit is a ratio: 4 ms for OpenCV allow us 6.
  compare("Tracking, ms per frame", Median(tracking.milliseconds),
          Median(cv_tracking.milliseconds), 1.5, 0);
  compare("Corner error, median, px", Median(homography.corner_errors),
          Median(cv_homography.corner_errors), 1.2, 0);
  compare("Homography, us", Median(homography.microseconds),
          Median(cv_homography.microseconds), 1, 0);
  return good;
}

}  // namespace
}  // namespace vision::evaluation

// The exit code tells scripts whether all limits were kept.
int main() { return vision::evaluation::Run() ? 0 : 1; }
