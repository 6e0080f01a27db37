/*
 * Fits a rigid model of a head to landmarks in an image, by least squares with Ceres.
 * MakeLandmarksById pairs ids with landmarks, InitializeHeadScaleAndTranslation derives a first
 * scale and centre from five of them, and EstimateHeadPose refines all six parameters at once.
 * Both steps turn the model with TurnModelPoint, so they agree on what a rotation means. The last
 * two functions convert that rotation to angles in degrees and back, and have to change together.
 */
#include "wireless/android/camera/lib_face/head_pose.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>

#include "base/ceres.h"
#include "base/weighted_error.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"
#include "wireless/android/camera/lib_face/face_info.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using common::Vector2_32f;
using common::Vector3_32f;

// Each landmark gives two equations, for x and y, so three are needed for the six parameters of a
// pose.
constexpr int kMinLandmarks = 3;

// Outer and inner corners of the eyes, and the tip of the nose.
constexpr std::array<int32_t, 5> kKeyLandmarks = {223, 221, 227, 225, 9};

// The model turns about this point, and HeadPose::center is where it lies in the image. Relative
// to it, the tip of the nose at (0, 0.18, -1.26) becomes about (0, 0.54, -3.78).
constexpr Vector3_32f kModelCenter = {-1.0831444e-17f, -0.36487806f,
                                      2.5197561f};

// x to the image's right, y down, z away from the camera.
const std::map<int32_t, Vector3_32f>& GetHeadModelPoints() {
  // Never deleted, so it can still be used while the program exits. The ids have gaps, and
  // EstimateHeadPose ignores landmarks that have no entry here. Those in kKeyLandmarks must have
  // one, because they are looked up with at(), which throws otherwise.
  static const auto* const points = new std::map<int32_t, Vector3_32f>{
      {0, {-1, -0.97f, -0.20f}},       {1, {1, -0.97f, -0.20f}},
      {2, {-1.65f, -1.43f, -0.03f}},   {3, {-0.52f, -1.42f, -0.62f}},
      {4, {0.52f, -1.42f, -0.62f}},    {5, {1.65f, -1.43f, -0.03f}},
      {6, {0, -1.04f, -0.65f}},        {9, {0, 0.18f, -1.26f}},
      {10, {0, 0.97f, -0.76f}},        {11, {0, 1.53f, -0.61f}},
      {12, {-0.77f, 1.21f, -0.20f}},   {13, {0.77f, 1.21f, -0.20f}},
      {43, {0.57f, 0.35f, -0.36f}},    {44, {-0.57f, 0.35f, -0.36f}},
      {45, {0, 1.21f, -0.58f}},        {200, {0, 0.50f, -0.75f}},
      {201, {0, -0.48f, -0.90f}},      {210, {0, 2.09f, -0.46f}},
      {220, {-1, -1.14f, -0.37f}},     {221, {-0.60f, -0.92f, -0.15f}},
      {222, {-1, -0.78f, -0.20f}},     {223, {-1.39f, -0.94f, 0.01f}},
      {224, {1, -1.14f, -0.37f}},      {225, {1.39f, -0.94f, 0.01f}},
      {226, {1, -0.78f, -0.20f}},      {227, {0.60f, -0.92f, -0.15f}},
      {230, {-1, -0.52f, -0.16f}},     {231, {1, -0.52f, -0.16f}},
      {234, {-1.74f, -0.35f, 0.15f}},  {235, {1.74f, -0.35f, 0.15f}},
      {240, {-2.23f, 0.09f, 2.23f}},   {241, {2.23f, 0.09f, 2.23f}},
      {242, {-2.54f, -1.35f, 2.30f}},  {243, {2.54f, -1.35f, 2.30f}},
      {244, {-2.22f, 0.50f, 2.40f}},   {245, {2.22f, 0.50f, 2.40f}},
      {246, {-2.55f, -0.64f, 2.84f}},  {247, {2.55f, -0.64f, 2.84f}},
      {300, {-1.08f, -1.65f, -0.50f}}, {302, {1.08f, -1.65f, -0.50f}},
  };
  return *points;
}

bool IsVisible(const Vector3_32f& landmark) {
  // The sum is NaN or infinite as soon as x or y is, so one test covers both.
  return landmark.z() == 1 && std::isfinite(landmark.x() + landmark.y());
}

// A model point from the model's centre, turned as in the image.
template <typename T>
std::array<T, 3> TurnModelPoint(const T* const rotation,
                                const Vector3_32f& model_point) {
  const Vector3_32f centered = model_point - kModelCenter;
  // The pose's rotation leads from the image to the model. The opposite vector has the same axis
  // and the opposite angle, which makes it the inverse.
  const T backwards[] = {-rotation[0], -rotation[1], -rotation[2]};
  const T point[] = {T(centered.x()), T(centered.y()), T(centered.z())};
  std::array<T, 3> turned;
  ceres::AngleAxisRotatePoint(backwards, point, turned.data());
  return turned;
}

// The solver's parameters.
enum { kRotation = 0, kScale = 3, kCenter = 4, kNumParameters = 6 };

// residual = centre + scale * turned model point - landmark, in pixels.
struct HeadPoseError {
  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    // Only x and y of the turned point are used. Without perspective its depth doesn't change
    // where it appears.
    const std::array<T, 3> point =
        TurnModelPoint(pose + kRotation, model_point);
    for (int i = 0; i < 2; ++i) {
      // With the centre at 320, a scale of 50 and a turned x of 0.5, the point lies at 345. A
      // landmark at 340 then leaves a residual of 5.
      residual[i] =
          pose[kCenter + i] + pose[kScale] * point[i] - T(landmark[i]);
    }
    return true;
  }
  Vector3_32f model_point;
  Vector2_32f landmark;
};

// residual = rotation - previous rotation.
struct HeadRotationSmoothnessError {
  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    for (int i = 0; i < 3; ++i) {
      // Compares the axis-angle vectors component by component, in radians, and not by the angle
      // between the two rotations.
      residual[i] = pose[kRotation + i] - T(previous[i]);
    }
    return true;
  }
  Vector3_32f previous;
};

// residual = (centre - previous centre) / image width.
struct HeadTranslationSmoothnessError {
  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    for (int i = 0; i < 2; ++i) {
      // Both x and y are divided by the width, so that a shift counts the same in either
      // direction. In an image 1920 pixels wide, 19.2 pixels give 0.01, far less than the same
      // distance in HeadPoseError.
      residual[i] = (pose[kCenter + i] - T(previous[i])) / T(image_width);
    }
    return true;
  }
  Vector2_32f previous;
  float image_width;
};

float Length(const Vector2_32f& v) { return std::hypot(v.x(), v.y()); }

constexpr float kDegreesPerRadian = 57.2957795f;

}  // namespace

LandmarksById MakeLandmarksById(const std::vector<int32_t>& ids,
                                const std::vector<Vector3_32f>& landmarks) {
  LandmarksById by_id;
  for (size_t i = 0; i < std::min(ids.size(), landmarks.size()); ++i) {
    // If an id occurs twice, the last landmark that was found wins; one that wasn't found doesn't
    // replace an earlier one.
    if (IsFound(landmarks[i])) by_id[ids[i]] = landmarks[i];
  }
  return by_id;
}

// Takes pose->rotation as given, and fits only the scale and the centre to it. The pose is written
// after the loop over the key landmarks, when nothing can fail any more.
util::Status InitializeHeadScaleAndTranslation(const LandmarksById& landmarks,
                                               int32_t image_width,
                                               int32_t image_height,
                                               HeadPose* pose) {
  const Vector2_32f image_size = {static_cast<float>(image_width),
                                  static_cast<float>(image_height)};
  constexpr float kCount = kKeyLandmarks.size();
  std::array<Vector2_32f, kKeyLandmarks.size()> model, image;
  Vector2_32f model_mean, image_mean;
  for (size_t i = 0; i < kKeyLandmarks.size(); ++i) {
    const auto landmark = landmarks.find(kKeyLandmarks[i]);
    if (landmark == landmarks.end() || !IsVisible(landmark->second)) {
      return util::AbortedError(
          "Cannot initialize head scale and translation. The 2D landmark "
          "locations of the two eye corners and nose tip should be provided.");
    }
    const std::array<float, 3> point = TurnModelPoint(
        pose->rotation.values, GetHeadModelPoints().at(kKeyLandmarks[i]));
    model[i] = {point[0], point[1]};
    // From fractions to pixels: 0.25 in an image 640 pixels wide is 160.
    image[i] =
        Vector2_32f{landmark->second.x(), landmark->second.y()} * image_size;
    model_mean += model[i] / kCount;
    image_mean += image[i] / kCount;
  }
  float scale = 0;
  for (size_t i = 0; i < kKeyLandmarks.size(); ++i) {
    // How much larger the image is than the model, judged by each point's distance from the mean.
    // A point 100 pixels from the mean in the image and 2 units from it in the model gives 50. The
    // five ratios are averaged below.
    scale += Length(image[i] - image_mean) / Length(model[i] - model_mean);
  }
  pose->scale = scale / kCount;
  // Places the mean of the turned model points on the mean of the landmarks. With an image mean of
  // 320, a model mean of 0.4 and a scale of 50, the centre is 300.
  pose->center = image_mean - model_mean * pose->scale;
  return util::OkStatus();
}

// Minimizes the weighted sum of the landmark errors and of the two terms that hold the pose near
// the previous one. The initial pose is merely where the search starts and adds no error of its
// own.
util::StatusOr<HeadPose> EstimateHeadPose(const LandmarksById& landmarks,
                                          const HeadPose& previous_pose,
                                          const HeadPose& initial_pose,
                                          const HeadPoseOptions& options) {
  // Written as a negation so that NaN is refused too.
  if (!(options.landmark_weight > 0)) {
    return util::FailedPreconditionError(
        "Weight for the landmark fitting term should be positive.");
  }
  const common::ScopedTimer timer("3D Head Pose Estimation");
  const Vector2_32f image_size = {static_cast<float>(options.image_width),
                                  static_cast<float>(options.image_height)};
  // In the order of the enum above, on which the error terms rely. The solver works on this array
  // in place, so it holds the result after ceres::Solve.
  double pose[kNumParameters] = {
      initial_pose.rotation.x(), initial_pose.rotation.y(),
      initial_pose.rotation.z(), initial_pose.scale,
      initial_pose.center.x(),   initial_pose.center.y()};
  ceres::Problem problem;
  for (const auto& [id, landmark] : landmarks) {
    const auto model_point = GetHeadModelPoints().find(id);
    if (!IsVisible(landmark) || model_point == GetHeadModelPoints().end()) {
      continue;
    }
    const Vector2_32f position =
        Vector2_32f{landmark.x(), landmark.y()} * image_size;
    // All terms share this one block of six parameters, so each landmark acts on rotation, scale
    // and centre together.
    base::AddWeightedError<2, kNumParameters>(
        HeadPoseError{model_point->second, position}, options.landmark_weight,
        pose, &problem);
  }
  // Has to come before the smoothness terms are added, because they would count as residual blocks
  // as well and hide a lack of landmarks.
  if (problem.NumResidualBlocks() < kMinLandmarks) {
    return util::AbortedError(
        "Not enough effective constraints (at least 3 points) for head pose "
        "estimation.");
  }
  base::AddWeightedError<3, kNumParameters>(
      HeadRotationSmoothnessError{previous_pose.rotation},
      options.rotation_smoothness_weight, pose, &problem);
  base::AddWeightedError<2, kNumParameters>(
      HeadTranslationSmoothnessError{previous_pose.center, image_size.x()},
      options.translation_smoothness_weight, pose, &problem);

  ceres::Solver::Options solver_options;
  solver_options.linear_solver_type = ceres::DENSE_SCHUR;
  solver_options.logging_type = ceres::SILENT;
  solver_options.max_num_iterations = options.max_num_iterations;
  solver_options.function_tolerance = options.function_tolerance;
  ceres::Solver::Summary summary;
  ceres::Solve(solver_options, &problem, &summary);
  // Reaching the limit of iterations isn't a failure: the solution so far still counts as usable.
  // This matters because the default limit is only 5.
  if (!summary.IsSolutionUsable()) {
    return util::AbortedError("No head has these landmarks: " +
                              summary.message);
  }

  // The solver needs doubles and HeadPose holds floats, and braces don't allow that narrowing
  // without a cast.
  const auto parameter = [&pose](int i) { return static_cast<float>(pose[i]); };
  return HeadPose{{parameter(0), parameter(1), parameter(2)},
                  {parameter(kCenter), parameter(kCenter + 1)},
                  parameter(kScale)};
}

Vector3_32f HeadPoseToAngles(const HeadPose& pose) {
  // Ceres stores columns, so that the rows are those of the transpose, which
  // turns the model as in the image.
  float rotation[9];
  ceres::AngleAxisToRotationMatrix(pose.rotation.values, rotation);
  float z, y, x;
  eis::RotationMatrixToEuler(rotation, &z, &y, &x);
  // x and y change their sign and z doesn't. An Euler angle of 0.5 about x comes out as -28.6
  // degrees.
  return Vector3_32f{-x, -y, z} * kDegreesPerRadian;
}

Vector3_32f AnglesToHeadRotation(const Vector3_32f& angles) {
  const Vector3_32f radians = angles / kDegreesPerRadian;
  float matrix[9];
  // Undoes HeadPoseToAngles, with the same signs: -28.6 degrees about x become 0.5 again. Ceres
  // reads this matrix by columns, which undoes the transposition there too.
  eis::EulerToRotationMatrix(radians.z(), -radians.y(), -radians.x(), matrix);
  Vector3_32f rotation;
  ceres::RotationMatrixToAngleAxis(matrix, rotation.values);
  return rotation;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
