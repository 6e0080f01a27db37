// Shows that the finished library gives the same results on every processor.
// Writes what its nodes make of invented input, or compares it with what
// another build of this program wrote:
//
//   node_results results
//   node_results results compare

#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "zenv_quillrun.h"

// Runs three nodes through the C interface on computed input and hands each output to Exchange,
// which appends it to the file or reads as many bytes back for comparison. The file holds bare
// bytes without headers, so both builds must report the same outputs in the same order: one copied
// picture, six low light pictures, then the meshes. Differing outputs are counted and decide the
// exit status, while a refused call or unusable file ends the program at once. A picture takes 640
// * 512 * 3 / 2 = 491520 bytes.
enum { kWidth = 640, kHeight = 512, kFrameSize = kWidth * kHeight * 3 / 2 };
enum { kLowLightFrames = 6 };

// A mesh has 1650 floats. Of the 40 frames, the first 8 only feed the node, which leaves 32 meshes
// to report.
enum { kMeshSize = 2 * 33 * 25, kSteadyFrames = 40, kSamples = 7 };
// The frame's width is 65536; this is a ten-thousandth of it.
static const float kMeshTolerance = 6.5536f;

static FILE* results;
// Set in main before the first Exchange: 1 if the file is read, 0 if it is written.
static int compares;
// Goes up by one for each picture or mesh that differs, however many of its values do, and by one
// if the file cannot be closed.
static int failures;

// Reads what the other build wrote, or writes it. False if there is nothing to
// compare.
static int Exchange(const void* mine, void* other, size_t size) {
  // A short read or write falls through to the exit, since the place in the file would no longer
  // match the next output.
  if (!compares) {
    if (fwrite(mine, 1, size, results) == size) return 0;
  } else {
    if (fread(other, 1, size, results) == size) return 1;
  }
  printf("Cannot use the file of results.\n");
  exit(1);
}

static void ReportPicture(const char* node, int frame, const uint8_t* pixels) {
  static uint8_t other[kFrameSize];
  if (!Exchange(pixels, other, kFrameSize)) return;
  int different = 0;
  // Pictures have to agree byte for byte; there is no tolerance as for meshes.
  for (int i = 0; i < kFrameSize; ++i) different += pixels[i] != other[i];
  if (different == 0) return;
  printf("%s, frame %d: %d bytes differ\n", node, frame, different);
  ++failures;
}

static void ReportMesh(int frame, const float* mesh) {
  float other[kMeshSize];
  if (!Exchange(mesh, other, sizeof(other))) return;
  int different = 0;
  for (int i = 0; i < kMeshSize; ++i) {
    // The negated <= also counts NaN as different, since each comparison with NaN is false. 100
    // against 106 passes, 100 against 107 does not.
    different += !(fabsf(mesh[i] - other[i]) <= kMeshTolerance);
  }
  if (different == 0) return;
  printf("stabilisation, frame %d: %d values differ\n", frame, different);
  ++failures;
}

static void SendTag(QuillNode* node, uint32_t tag, int32_t type, uint32_t count,
                    int frame, const void* data) {
  // Ends the program on refusal, as results made without one of the inputs would not be worth
  // comparing.
  if (SendDataToQuillNode(node, tag, type, count, 0, frame, data)) return;
  printf("The library refused tag %u.\n", tag);
  exit(1);
}
// Names the values twice: inside sizeof, which does not evaluate them, to get their count, and
// once more as the array to send. Four doubles give 32 / 8 = 4. It uses the variables node and
// frame of the place where it stands, and the code must fit the type.
#define SEND(tag, code, type, ...)                                       \
  SendTag(node, tag, code, sizeof((type[]){__VA_ARGS__}) / sizeof(type), \
          frame, (type[]){__VA_ARGS__})

// From -1 to 1 and back. Unlike a sine, it is the same everywhere.
static float Wave(int64_t t, int period) {
  // With a period of 4, t = 0, 1, 2, 3 gives 1, 0, -1, 0. A negative t would give a negative phase
  // and a result above 1.
  const int phase = t % period;
  return 4 * fabsf((float)phase / period - 0.5f) - 1;
}

static QuillFrame MakeFrame(uint8_t* pixels) {
  QuillFrame frame = {.num_planes = 2};
  for (int i = 0; i < 2; ++i) {
    // Plane 1 is 320 by 256 but keeps rows of 640 bytes, and begins at byte 327680, right behind
    // plane 0. The pixels stay with the caller and must outlive the record.
    frame.width[i] = kWidth >> i;
    frame.height[i] = frame.scanline[i] = kHeight >> i;
    frame.stride[i] = kWidth;
    frame.base_ptr[i] = pixels + i * kWidth * kHeight;
  }
  return frame;
}

// A noisy pattern that moves.
static void Film(int frame, uint8_t* pixels) {
  // Carries on over frames and videos, so the noise in a video depends on those played before it.
  // Changing the order or length of the videos changes the input.
  static uint32_t random = 1;
  for (int i = 0; i < kFrameSize; ++i) {
    const int x = i % kWidth + 3 * frame, y = i / kWidth + 2 * frame;
    random = random * 1664525 + 1013904223;
    // The top four bits, 0 to 15, become -8 to 7.
    const int noise = (int)(random >> 28) - 8;
    // Lies between 120 - 8 - 50 = 62 and 120 + 7 + 50 + 20 = 197, so it fits into a byte without
    // clamping.
    pixels[i] = 120 + noise + 50 * Wave(x, 97) * Wave(y, 71) +
                20 * ((x / 40 + y / 30) % 2);
  }
}

static void PlayVideo(const char* name, int32_t type, int num_frames) {
  static uint8_t input[kFrameSize], output[kFrameSize];
  QuillNode* const node = QuillNodeCreate(type);
  for (int frame = 0; frame < num_frames; ++frame) {
    QuillFrame in = MakeFrame(input), out = MakeFrame(output);
    Film(frame, input);
    if (type == QUILL_LOW_LIGHT_NODE) {
      // Successive timestamps are as far apart as the frame duration sent next.
      SEND(QUILL_SOF_HAL_TIMESTAMP, QUILL_INT64, int64_t, frame * 33300000LL);
      SEND(QUILL_SENSOR_FRAME_DURATION, QUILL_INT64, int64_t, 33300000);
      SEND(QUILL_NOISE_PARAM, QUILL_DOUBLE, double, 0, 0, 0, 0.08);
      SEND(QUILL_TOTAL_GAIN, QUILL_FLOAT, float, 1);
      SEND(QUILL_DIGITAL_GAIN, QUILL_FLOAT, float, 1);
      SEND(QUILL_LUX_INDEX, QUILL_FLOAT, float, 300);
      SEND(QUILL_ACTIVE_SENSOR_ARRAY_SIZE, QUILL_INT32, int32_t, kWidth,
           kHeight);
      SEND(QUILL_SENSOR_CROP_INFO, QUILL_INT32, int32_t, 0, 0, kWidth, kHeight);
    }
    // Binding frame_out makes the node write into output; for a port without a bound frame it
    // would supply a buffer of its own.
    if (!QuillNodeBindFrame(node, "frame_in", frame, &in) ||
        !QuillNodeBindFrame(node, "frame_out", frame, &out)) {
      printf("The library refused a frame.\n");
      exit(1);
    }
    QuillNodeHALCallProcessFrame(node, frame);
    // Must come before the next round, which reuses the same output buffer.
    ReportPicture(name, frame, output);
  }
  QuillNodeDestroy(node);
}

// The samples that come before the next frame.
static void SendGyro(QuillNode* node, int frame) {
  float azimuth[kSamples], pitch[kSamples], roll[kSamples], x[kSamples],
      y[kSamples];
  int64_t times[kSamples];
  for (int i = 0; i < kSamples; ++i) {
    // Sample numbers run on from frame to frame: frame 2 sends 14 to 20, so the waves do not jump
    // between frames.
    const int t = frame * kSamples + i;
    // The division gives 4761904 ns, so seven samples cover 33333328 ns, 5 less than the time
    // between frames.
    times[i] = 1000000000000 + t * (33333333LL / kSamples);
    azimuth[i] = 0.2f * Wave(t, 83) + 0.05f * Wave(t, 19);
    pitch[i] = 0.1f * Wave(t, 61);
    roll[i] = 0.05f * Wave(t, 101);
    x[i] = 12 * Wave(t, 47);
    y[i] = 9 * Wave(t, 59);
  }
  SendTag(node, QUILL_GYRO_ARRIVAL_TIMESTAMP, QUILL_INT64, kSamples, frame,
          times);
  SendTag(node, QUILL_GYRO_AZIMUTH, QUILL_FLOAT, kSamples, frame, azimuth);
  SendTag(node, QUILL_GYRO_PITCH, QUILL_FLOAT, kSamples, frame, pitch);
  SendTag(node, QUILL_GYRO_ROLL, QUILL_FLOAT, kSamples, frame, roll);
  SendTag(node, QUILL_GYRO_TIMESTAMP, QUILL_INT64, kSamples, frame, times);
  SendTag(node, QUILL_OIS_X_READOUT, QUILL_FLOAT, kSamples, frame, x);
  SendTag(node, QUILL_OIS_Y_READOUT, QUILL_FLOAT, kSamples, frame, y);
  SendTag(node, QUILL_OIS_TIMESTAMP, QUILL_INT64, kSamples, frame, times);
}

static void SteadyVideo(void) {
  // The node looks at how the hand goes on to move.
  enum { kFramesAhead = 8 };
  const QuillFrameDimension dimension = {{"frame_in", 8}, 1920, 1080};
  const uint32_t steady = 1;
  QuillNode* const node = QuillNodeCreate(QUILL_STABILIZER_NODE);
  QuillNodeSetProperty(node, "persist.camera.eis.stabmode", QUILL_UINT32, 1, 0,
                       &steady);
  QuillNodeHALSetupFrameDimension(node, &dimension, 1);
  for (int frame = 0; frame < kSteadyFrames; ++frame) {
    const int64_t start_ns = 1000000000000 + frame * 33333333LL;
    SEND(QUILL_CAMERA_ID, QUILL_UINT32, uint32_t, 0);
    SEND(QUILL_VIDEO_STABILIZATION_MODE, QUILL_UINT32, uint32_t, 1);
    SEND(QUILL_VIDEO_STREAM_ON, QUILL_UINT8, uint8_t, 1);
    SEND(QUILL_TIME_BUDGET_IN_MS, QUILL_INT64, int64_t, 0);
    SEND(QUILL_SOE_ALIGNED_TIMESTAMP, QUILL_INT64, int64_t, start_ns);
    SEND(QUILL_SOE_HAL_TIMESTAMP, QUILL_INT64, int64_t, start_ns);
    SEND(QUILL_ROLLING_SHUTTER_SKEW, QUILL_INT64, int64_t, 30000000);
    SEND(QUILL_EXPOSURE_TIME, QUILL_UINT32, uint32_t, 10000000);
    SEND(QUILL_SENSOR_CROP_INFO, QUILL_INT32, int32_t, 0, 378, 4032, 2268);
    SEND(QUILL_ACTIVE_SENSOR_ARRAY_SIZE, QUILL_INT32, int32_t, 4032, 3024);
    SEND(QUILL_SENSOR_BINNING_FACTOR, QUILL_UINT32, uint32_t, 1, 1);
    SEND(QUILL_SENSOR_WIDTH_MM, QUILL_FLOAT, float, 6.17f);
    SEND(QUILL_FOCAL_LENGTH_MM, QUILL_FLOAT, float, 4.38f);
    SEND(QUILL_LENS_VCM_POSITION, QUILL_INT32, int32_t, 333);
    SendGyro(node, frame);
    // A frame is processed when the data of the eighth frame after it has been sent: round 8 makes
    // mesh 0 and round 39 makes mesh 31. The ids below are therefore those of the earlier frame.
    if (frame < kFramesAhead) continue;

    float mesh[kMeshSize];
    QuillNodeHALCallProcessFrame(node, frame - kFramesAhead);
    if (!ReceiveDataFromQuillNode(node, QUILL_REALTIME_GRID_TRANSFORM,
                                  QUILL_FLOAT, kMeshSize, 0,
                                  frame - kFramesAhead, mesh)) {
      printf("There is no mesh for a frame.\n");
      exit(1);
    }
    ReportMesh(frame - kFramesAhead, mesh);
  }
  QuillNodeDestroy(node);
}

int main(int argc, char** argv) {
  // Any other second argument leaves this at 0 and leads to the usage text.
  compares = argc == 3 && strcmp(argv[2], "compare") == 0;
  if (argc != 2 && !compares) {
    fprintf(stderr, "usage: %s results [compare]\n", argv[0]);
    return 2;
  }
  // Binary mode keeps the C library from changing bytes that look like line ends.
  results = fopen(argv[1], compares ? "rb" : "wb");
  if (results == NULL) {
    perror(argv[1]);
    return 1;
  }
  PlayVideo("pass-through", QUILL_COPY_NODE, 1);
  PlayVideo("low light", QUILL_LOW_LIGHT_NODE, kLowLightFrames);
  SteadyVideo();
  // Buffered bytes may not be written until here, so an error at closing counts as a failure too.
  if (fclose(results) != 0) ++failures;
  printf("%d differences\n", failures);
  return failures != 0;
}
