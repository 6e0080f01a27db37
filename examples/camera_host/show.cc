/*
 * Runs the library's nodes on simulated camera pictures and returns a measure before, the same
 * measure after, and the milliseconds per frame. Noise is measured against the frame as filmed,
 * shake by following fixed directions through the frames, and a stretched face by the box around
 * its outline. All but ShowCopy also write a picture with before on the left and after on the
 * right, if they get a path.
 */
#include "show.h"

#include <cmath>
#include <functional>
#include <vector>

#include "low_light_video.h"
#include "picture.h"
#include "room.h"
#include "steady_video.h"
#include "video_frame.h"
#include "warp_mesh.h"
#include "wide_angle_picture.h"

namespace camera_host {
namespace {

constexpr int kWidth = Phone::kFrameWidth, kHeight = Phone::kFrameHeight;

constexpr double kNoise = 5;

// Where the face is, in degrees to the right.
constexpr double kInFrame = 20, kNearEdge = 38;

// Pictures for a README have two columns of this width.
constexpr int kColumnWidth = 400;

const Colour kRed(235, 64, 52), kWhite(255, 255, 255);

// Leaves the root to the callers, since errors of several frames have to be averaged as squares.
// Both frames need the same size, and only luma counts.
double MeanSquaredError(const VideoFrame& frame, const VideoFrame& truth) {
  double sum = 0;
  for (size_t i = 0; i < frame.luma.size(); ++i) {
    const double error = frame.luma[i] - truth.luma[i];
    sum += error * error;
  }
  return sum / frame.luma.size();
}

// The whole frame, and below it a detail that it marks.
std::vector<Picture> FrameAndDetail(const Picture& frame, const Vector2d& place,
                                    const Vector2d& size) {
  // Keeps the proportions: 220 by 150 becomes 400 by 272.
  const int detail_height = kColumnWidth * size.y() / size.x();
  const Vector2d end = place + size;
  // The mark goes on a copy, so the detail below is cut from a frame without it.
  Picture marked = frame;
  marked.DrawRectangle(place, end, 5, kWhite);
  return {marked.Detail({0, 0}, Vector2d(frame.width(), frame.height()),
                        kColumnWidth,
                        kColumnWidth * frame.height() / frame.width()),
          frame.Detail(place, end, kColumnWidth, detail_height)};
}

// Both lists need the same length; each pair becomes a row.
void WriteBeforeAndAfter(const std::vector<Picture>& before,
                         const std::vector<Picture>& after,
                         const std::string& path) {
  std::vector<std::vector<Picture>> rows;
  for (size_t i = 0; i < before.size(); ++i) {
    rows.push_back({before[i], after[i]});
  }
  Arrange(rows).WritePng(path);
}

// `pixel_of` says where a direction is seen in a frame.
using PixelOf = std::function<Vector2d(const Vector3d& direction, int frame)>;

// The root mean square of second differences.
double MeasureShake(const Phone& phone, const PixelOf& pixel_of, int begin,
                    int end) {
  double sum = 0;
  int count = 0;
  for (int i = begin; i < end; ++i) {
    for (const double x : {0.3, 0.5, 0.7}) {
      for (const double y : {0.3, 0.5, 0.7}) {
        // Nine places spread over frame i, each then followed as a fixed direction into the frames
        // on either side.
        const Vector3d place = phone.DirectionOf({x * kWidth, y * kHeight}, i);
        const Vector2d before = pixel_of(place, i - 1);
        const Vector2d after = pixel_of(place, i + 1);
        sum += (before - 2 * pixel_of(place, i) + after).squaredNorm();
        ++count;
      }
    }
  }
  return std::sqrt(sum / count);
}

// The clock, and where its middle was in the two seconds before this frame.
Picture DrawPath(const Picture& frame, int last, const PixelOf& pixel_of) {
  constexpr int kPathLength = 60;
  const Vector3d clock = Room::ClockHands();
  const Vector2d size(200, 150);
  // Centres the cut on the clock, so the path ends in the middle of the detail, at (200, 150).
  const Vector2d corner = pixel_of(clock, last) - size / 2;
  const double scale = kColumnWidth / size.x();
  Picture detail =
      frame.Detail(corner, corner + size, kColumnWidth, scale * size.y());
  for (int i = last - kPathLength; i < last; ++i) {
    // From pixels of the frame to pixels of the detail, which is twice as large.
    detail.DrawLine(scale * (pixel_of(clock, i) - corner),
                    scale * (pixel_of(clock, i + 1) - corner), 2, kRed);
  }
  return detail;
}

// The smallest box around a round face, whose outline is given by degrees.
template <typename Outline>
FaceBox BoxAround(const Outline& outline) {
  // Starting from a point of the outline, not from zero, keeps the box from reaching to the
  // picture's corner.
  FaceBox box = {outline(0), outline(0)};
  for (int degrees = 1; degrees < 360; ++degrees) {
    box.top_left = box.top_left.cwiseMin(outline(degrees));
    box.bottom_right = box.bottom_right.cwiseMax(outline(degrees));
  }
  return box;
}

// A round face should be as wide as high: 110 by 100 gives 10, and a face that is too narrow gives
// less than 0.
double PercentTooWide(const FaceBox& face) {
  const Vector2d size = face.bottom_right - face.top_left;
  return 100 * (size.x() / size.y() - 1);
}

// The right half of a wide-angle picture under a mesh, and the face alone.
std::vector<Picture> MeshAndFace(const Picture& picture, const WarpMesh& mesh) {
  constexpr int kDetailHeight = kColumnWidth * 3 / 4;
  const Vector2d size(picture.width(), picture.height());
  // Only the copy gets the lines, so the view of the face stays free of them. That view covers
  // half the width and height of the first, at twice the scale.
  Picture with_mesh = picture;
  mesh.Draw(kWhite, &with_mesh);
  return {with_mesh.Detail(size.cwiseProduct(Vector2d(0.5, 0.25)),
                           size.cwiseProduct(Vector2d(1, 0.75)), kColumnWidth,
                           kDetailHeight),
          picture.Detail(size.cwiseProduct(Vector2d(0.75, 0.375)),
                         size.cwiseProduct(Vector2d(1, 0.625)), kColumnWidth,
                         kDetailHeight)};
}

}  // namespace

Result ShowCopy(const QuillLibrary& library) {
  // The clean frame is kept to measure both others against. If the node returns exactly what it
  // got, the first two results are equal.
  const VideoFrame truth(Phone(Phone::kBack).Film(Room(kInFrame), 0));
  VideoFrame noisy = truth;
  AddNoise(kNoise, /*seed=*/0, &noisy);
  QuillNode node(library, QUILL_COPY_NODE);
  node.SetFrameSize({"frame_in", "frame_out"}, kWidth, kHeight);
  const VideoFrame copy = FramePlayer(&node).Play(noisy, 0);
  return {std::sqrt(MeanSquaredError(noisy, truth)),
          std::sqrt(MeanSquaredError(copy, truth)),
          node.MillisecondsPerFrame()};
}

Result ShowLowLightVideo(const QuillLibrary& library, double shake,
                         const std::string& png_path) {
  constexpr int kNumFrames = 12;
  constexpr int kFirstMeasured = 3;  // Before, the node has seen too little.
  const Room room(kInFrame);
  const Phone phone(Phone::kBack, shake);
  // One object for the whole loop, as its results build on earlier frames.
  LowLightVideo video(library, kWidth, kHeight);
  double before = 0, after = 0;
  for (int i = 0; i < kNumFrames; ++i) {
    const VideoFrame truth(phone.Film(room, i));
    VideoFrame noisy = truth;
    // A new seed for each frame: noise that stood still would look like part of the room.
    AddNoise(kNoise, i, &noisy);
    const VideoFrame denoised = video.Denoise(noisy, kNoise);
    // Frames 3 to 11 count, nine in all.
    if (i >= kFirstMeasured) {
      before += MeanSquaredError(noisy, truth);
      after += MeanSquaredError(denoised, truth);
    }
    if (i == kNumFrames - 1 && !png_path.empty()) {
      const Vector2d place(1355, 510), size(220, 150);
      WriteBeforeAndAfter(FrameAndDetail(noisy.ToPicture(), place, size),
                          FrameAndDetail(denoised.ToPicture(), place, size),
                          png_path);
    }
  }
  constexpr int kNumMeasured = kNumFrames - kFirstMeasured;
  return {std::sqrt(before / kNumMeasured), std::sqrt(after / kNumMeasured),
          video.MillisecondsPerFrame()};
}

Result ShowSteadyVideo(const QuillLibrary& library, Phone::Camera camera,
                       const std::string& png_path) {
  // MeasureShake looks one frame ahead, so its end is the last frame, 239, and 238 is the last one
  // measured.
  constexpr int kNumFrames = 240, kFirstMeasured = 90;
  const int last = kNumFrames - 1;
  const Phone phone(camera);
  const SteadyVideo video(library, phone, kNumFrames);
  // Both answer the same question, before and after the correction, so one function can measure
  // and draw either. They refer to the phone and the video here and must not outlive them.
  const PixelOf shaky = [&](const Vector3d& direction, int frame) {
    return phone.PixelOf(direction, frame);
  };
  const PixelOf steady = [&](const Vector3d& direction, int frame) {
    return video.PixelOf(direction, frame);
  };
  if (!png_path.empty()) {
    // The measurement needs directions alone; just this one frame is filmed, for the picture.
    const Picture frame = phone.Film(Room(kInFrame), last);
    const WarpMesh& mesh = video.meshes[last];
    // Warp asks where each new pixel comes from, hence SourceOf. The path on this frame has to use
    // the corrected positions.
    const Picture steady_frame =
        frame.Warp([&](const Vector2d& place) { return mesh.SourceOf(place); });
    WriteBeforeAndAfter({DrawPath(frame, last, shaky)},
                        {DrawPath(steady_frame, last, steady)}, png_path);
  }
  return {MeasureShake(phone, shaky, kFirstMeasured, last),
          MeasureShake(phone, steady, kFirstMeasured, last), video.frame_ms};
}

Result ShowWideAnglePicture(const QuillLibrary& library,
                            const std::string& png_path) {
  const Room room(kNearEdge);
  // A circle of 0.9 on the face, round for somebody who looks straight at it. Any difference
  // between the width and height of its box comes from the projection.
  const auto outline = [&](int degrees) {
    const double angle = degrees * M_PI / 180;
    return WideAngleCamera::PixelOf(
        room.DirectionOfFace(0.9 * Vector2d(std::cos(angle), std::sin(angle))));
  };
  const FaceBox face = BoxAround(outline);

  QuillNode node(library, QUILL_WARPING_NODE);
  const WarpMesh mesh = CorrectFace(face, &node);
  const Vector2d size(WideAngleCamera::kWidth, WideAngleCamera::kHeight);
  // The same outline after the correction. The mesh works in fractions of the picture, so pixels
  // are divided by the size and multiplied again. The return type is spelled out because Eigen
  // would otherwise return an unevaluated expression that can refer to temporaries.
  const FaceBox corrected = BoxAround([&](int degrees) -> Vector2d {
    return mesh.OutputOf(outline(degrees).cwiseQuotient(size))
        .cwiseProduct(size);
  });

  if (!png_path.empty()) {
    const Picture picture = WideAngleCamera::Photograph(room, /*width=*/1600);
    // Warps from new to old places with SourceOf, while the measurement above goes from old to new
    // with OutputOf.
    const Picture natural = picture.Warp(
        [&](const Vector2d& place) { return mesh.SourceOf(place); });
    // The warp straightens the mesh.
    WriteBeforeAndAfter(MeshAndFace(picture, mesh),
                        MeshAndFace(natural, WarpMesh()), png_path);
  }
  return {PercentTooWide(face), PercentTooWide(corrected),
          node.MillisecondsPerFrame()};
}

}  // namespace camera_host
