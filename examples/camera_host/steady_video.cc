/*
 * Plays a phone's movements through a node and keeps the mesh that comes back for each frame. The
 * constructor sets the node up, then sends frames in order, each with its camera data and the
 * motion samples up to the next frame's start. Processing lags behind sending by as many frames as
 * the node looks ahead. PixelOf then needs only the phone and the stored meshes, not the node, to
 * tell where a direction lands in the steadied picture.
 */
#include "steady_video.h"

namespace camera_host {
namespace {

// The lens has a clock of its own.
constexpr int64_t kLensClockNs = -2000000000;

void SetUp(const Phone& phone, QuillNode* node) {
  if (phone.camera() == Phone::kBack) {
    node->SetProperty<uint32_t>("persist.camera.eis.stabmode", 1);
    node->SetProperty<uint8_t>("persist.camera.eis.is4kvideo", 0);
  } else {
    node->SetProperty<int32_t>("persist.camera.warping.timeout", 0);
    // There is no model that could look for faces.
    node->SetProperty<uint32_t>("persist.camera.warping.ftmethod", 2);
  }
  node->SetFrameSize({"frame_in"}, Phone::kFrameWidth, Phone::kFrameHeight);
}

// The node for the back camera looks at how the hand goes on to move, except in
// 4K videos. Otherwise it is enough to know how the hand moved until the
// frame's last row.
int FramesAhead(const Phone& phone, QuillNode* node) {
  // Reads the property back, so SetUp has to run first. Since SetUp writes 0 for the back camera,
  // that camera gets 8 frames here and the other one 1.
  const bool looks_ahead =
      phone.camera() == Phone::kBack &&
      !node->GetProperty<uint8_t>("persist.camera.eis.is4kvideo");
  return looks_ahead ? 8 : 1;
}

// Sends the samples that come before the next frame starts.
void SendSamples(const Phone& phone, int frame, int* next_sample,
                 QuillNode* node) {
  std::vector<int64_t> times, lens_times;
  std::vector<float> azimuth, pitch, roll, lens_x, lens_y;
  while (true) {
    // The index lives in the constructor and moves on only past samples that are taken, so the one
    // that ends the loop is sent with the next frame. A sample exactly at that frame's start
    // belongs to it, and none is sent twice.
    const Phone::Sample sample = phone.SampleAt(*next_sample);
    if (sample.time_ns >= Phone::FrameStartNs(frame + 1)) break;
    ++*next_sample;
    times.push_back(sample.time_ns);
    azimuth.push_back(sample.turn.y());
    pitch.push_back(sample.turn.x());
    roll.push_back(sample.turn.z());
    lens_times.push_back(sample.time_ns + kLensClockNs);
    lens_x.push_back(sample.lens.x());
    lens_y.push_back(sample.lens.y());
  }
  node->Send(QUILL_GYRO_ARRIVAL_TIMESTAMP, frame, times);
  node->Send(QUILL_GYRO_AZIMUTH, frame, azimuth);
  node->Send(QUILL_GYRO_PITCH, frame, pitch);
  node->Send(QUILL_GYRO_ROLL, frame, roll);
  node->Send(QUILL_GYRO_TIMESTAMP, frame, times);
  if (phone.camera() != Phone::kBack) return;
  node->Send(QUILL_OIS_X_READOUT, frame, lens_x);
  node->Send(QUILL_OIS_Y_READOUT, frame, lens_y);
  node->Send(QUILL_OIS_TIMESTAMP, frame, lens_times);
}

void SendFrame(const Phone& phone, int frame, int* next_sample,
               QuillNode* node) {
  const int64_t start_ns = Phone::FrameStartNs(frame);
  // The camera comes first: its place in the phone gives samples a meaning.
  node->Send<uint32_t>(QUILL_CAMERA_ID, frame, {phone.camera()});
  node->Send<uint32_t>(QUILL_VIDEO_STABILIZATION_MODE, frame, {1});
  node->Send<uint8_t>(QUILL_VIDEO_STREAM_ON, frame, {1});
  node->Send<int64_t>(QUILL_TIME_BUDGET_IN_MS, frame, {0});
  node->Send<int64_t>(QUILL_SOE_ALIGNED_TIMESTAMP, frame, {start_ns});
  node->Send<uint32_t>(QUILL_EXPOSURE_TIME, frame, {Phone::kExposureNs});
  node->Send<int64_t>(QUILL_ROLLING_SHUTTER_SKEW, frame, {Phone::kReadoutNs});
  node->Send<int32_t>(QUILL_ACTIVE_SENSOR_ARRAY_SIZE, frame,
                      {Phone::kSensorWidth, Phone::kSensorHeight});
  node->Send<int32_t>(
      QUILL_SENSOR_CROP_INFO, frame,
      {0, Phone::kCropTop, Phone::kSensorWidth, Phone::kCropHeight});
  node->Send<float>(QUILL_SENSOR_WIDTH_MM, frame, {Phone::kSensorMm});
  node->Send<float>(QUILL_FOCAL_LENGTH_MM, frame, {Phone::kFocalMm});
  node->Send<int32_t>(QUILL_LENS_VCM_POSITION, frame, {Phone::kFocusedFar});
  if (phone.camera() == Phone::kBack) {
    node->Send<uint32_t>(QUILL_SENSOR_BINNING_FACTOR, frame, {1, 1});
    // The same moment as the aligned timestamp above, but on the lens clock, which is 2 seconds
    // behind. The lens samples carry that clock too.
    node->Send<int64_t>(QUILL_SOE_HAL_TIMESTAMP, frame,
                        {start_ns + kLensClockNs});
  }
  SendSamples(phone, frame, next_sample, node);
}

}  // namespace

SteadyVideo::SteadyVideo(const QuillLibrary& library, const Phone& phone,
                         int num_frames)
    : phone(phone) {
  QuillNode node(library, phone.camera() == Phone::kBack ? QUILL_STABILIZER_NODE
                                                         : QUILL_WARPING_NODE);
  SetUp(phone, &node);
  const int frames_ahead = FramesAhead(phone, &node);
  int next_sample = 0;
  // With 60 frames and 8 ahead, 68 are sent: frame 0 is processed once frame 8 is in, and frame 59
  // after frame 67.
  for (int sent = 0; sent < num_frames + frames_ahead; ++sent) {
    SendFrame(phone, sent, &next_sample, &node);
    const int frame = sent - frames_ahead;
    if (frame < 0) continue;
    node.Process(frame);
    // Frames are processed from 0 without gaps, so a mesh's index is its frame number, on which
    // PixelOf relies.
    meshes.emplace_back(&node, frame);
  }
  frame_ms = node.MillisecondsPerFrame();
}

Vector2d SteadyVideo::PixelOf(const Vector3d& direction, int frame) const {
  const Vector2d size(Phone::kFrameWidth, Phone::kFrameHeight);
  // Meshes work with fractions of the picture, the phone with pixels, hence the division here and
  // the product below.
  const Vector2d source = phone.PixelOf(direction, frame).cwiseQuotient(size);
  return meshes[frame].OutputOf(source).cwiseProduct(size);
}

}  // namespace camera_host
