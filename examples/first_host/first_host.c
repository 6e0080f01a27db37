// A whole camera host. It takes the noise out of one clip and the shake out of
// another, and tells how much of them is left:
//
//   first_host low_light_tuning.json

#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include "zenv_quillrun.h"

// Runs two tests one after the other, each with a node of its own, and turns both results into the
// exit code. NoiseLeft feeds grey frames with known noise and compares output with input;
// ShakeLeft feeds gyro samples of a known movement and checks the middle of the mesh against it.
// Both send a frame's data before they process it, through Send, which ends the program at the
// first refusal.
enum { kWidth = 640, kHeight = 512, kPixels = kWidth * kHeight };
enum { kMeshSize = 2 * 33 * 25, kMeshCentre = 12 * 33 + 16 };
enum { kFrames = 60, kFramesAhead = 8, kSamples = 7 };
static const double kFrameNs = 1e9 / 30, kFirstFrameNs = 1e12;

static void Send(QuillNode* node, int frame, enum QuillTag tag,
                 enum QuillType type, uint32_t count, const void* values) {
  if (SendDataToQuillNode(node, tag, type, count, 0, frame, values)) return;
  printf("The library refused tag %d, see the log.\n", tag);
  exit(1);
}

static QuillText ReadTuning(const char* path) {
  static char text[10000];
  FILE* const file = fopen(path, "rb");
  // A file that does not open counts as empty, so the check below catches both cases and fclose
  // never gets a null pointer. The text is static because the returned value only points to it.
  const QuillText tuning = {text,
                            file ? fread(text, 1, sizeof(text), file) : 0};
  if (tuning.length == 0) {
    printf("Cannot read %s.\n", path);
    exit(1);
  }
  fclose(file);
  return tuning;
}

// A grey clip of a phone on a shelf. Noise comes in, less goes out.
static double NoiseLeft(const char* tuning_path) {
  // Ordered by even or odd frame, then by port, with input at 0 and output at 1.
  static uint8_t pixels[2][2][kPixels * 3 / 2];
  QuillFrame records[2][2] = {0};
  double noise[2];
  const QuillText tuning = ReadTuning(tuning_path);
  const QuillFrameDimension sizes[] = {{{"frame_in", 8}, kWidth, kHeight},
                                       {{"frame_out", 9}, kWidth, kHeight}};
  QuillNode* const node = QuillNodeCreate(QUILL_LOW_LIGHT_NODE);
  QuillNodeSetProperty(node, "tuning_data", QUILL_TEXT, 1, 0, &tuning);
  QuillNodeHALSetupFrameDimension(node, sizes, 2);
  for (int frame = 0; frame < 8; ++frame) {
    // The sensor's noise has this variance at any brightness. The node has to
    // hear of 160 times as much.
    const double variance = 10 / (255. * 255);
    Send(node, frame, QUILL_NOISE_PARAM, QUILL_DOUBLE, 4,
         (double[]){0, 0, 0, 160 * variance});
    Send(node, frame, QUILL_CAMERA_ID, QUILL_UINT32, 1, &(uint32_t){0});
    Send(node, frame, QUILL_TOTAL_GAIN, QUILL_FLOAT, 1, &(float){1});
    Send(node, frame, QUILL_DIGITAL_GAIN, QUILL_FLOAT, 1, &(float){1});
    Send(node, frame, QUILL_LUX_INDEX, QUILL_FLOAT, 1, &(float){300});
    Send(node, frame, QUILL_ACTIVE_SENSOR_ARRAY_SIZE, QUILL_INT32, 2,
         (int32_t[]){kWidth, kHeight});
    Send(node, frame, QUILL_SENSOR_CROP_INFO, QUILL_INT32, 4,
         (int32_t[]){0, 0, kWidth, kHeight});
    // The node still uses the last frame while it works on the next.
    uint8_t(*const buffers)[kPixels * 3 / 2] = pixels[frame % 2];
    // Eleven about equally likely values around 100 have a variance of (11 * 11 - 1) / 12 = 10,
    // the figure that the variance above is made from. Input and output are both measured against
    // this mean of 100.
    for (int i = 0; i < kPixels; ++i) buffers[0][i] = 95 + rand() % 11;
    for (int port = 0; port < 2; ++port) {
      QuillFrame* const record = &records[frame % 2][port];
      record->num_planes = 2;
      for (int plane = 0; plane < 2; ++plane) {
        record->width[plane] = kWidth >> plane;
        record->height[plane] = record->scanline[plane] = kHeight >> plane;
        record->stride[plane] = kWidth;
        record->base_ptr[plane] = buffers[port] + plane * kPixels;
      }
      QuillNodeBindFrame(node, port ? "frame_out" : "frame_in", frame, record);
    }
    QuillNodeHALCallProcessFrame(node, frame);
    for (int port = 0; port < 2; ++port) {
      // Starts afresh for each frame, so the result is that of the last one, when the node has
      // seen seven before it.
      noise[port] = 0;
      for (int i = 0; i < kPixels; ++i) {
        noise[port] += pow(buffers[port][i] - 100.0, 2) / kPixels;
      }
    }
  }
  QuillNodeDestroy(node);
  return sqrt(noise[1] / noise[0]);
}

// How far a phone in the hand has turned to the side, in radians.
static double Turn(double time_ns) {
  // At most 0.01 radians, swinging at 20 radians per second, a little over 3 times a second. It is
  // 0 at the first frame's start.
  return 0.01 * sin((time_ns - kFirstFrameNs) * 2e-8);
}

static void SendFrame(QuillNode* node, int frame) {
  const int64_t start_ns = kFirstFrameNs + frame * kFrameNs;
  Send(node, frame, QUILL_CAMERA_ID, QUILL_UINT32, 1, &(uint32_t){0});
  Send(node, frame, QUILL_VIDEO_STABILIZATION_MODE, QUILL_UINT32, 1,
       &(uint32_t){1});
  Send(node, frame, QUILL_VIDEO_STREAM_ON, QUILL_UINT8, 1, &(uint8_t){1});
  Send(node, frame, QUILL_SOE_ALIGNED_TIMESTAMP, QUILL_INT64, 1, &start_ns);
  Send(node, frame, QUILL_ACTIVE_SENSOR_ARRAY_SIZE, QUILL_INT32, 2,
       (int32_t[]){4000, 3000});
  // The middle 2250 of 3000 rows, with 375 left out above and below, which gives the 16:9 shape of
  // 1920 x 1080.
  Send(node, frame, QUILL_SENSOR_CROP_INFO, QUILL_INT32, 4,
       (int32_t[]){0, 375, 4000, 2250});
  Send(node, frame, QUILL_SENSOR_WIDTH_MM, QUILL_FLOAT, 1, &(float){6});
  Send(node, frame, QUILL_FOCAL_LENGTH_MM, QUILL_FLOAT, 1, &(float){4});
  Send(node, frame, QUILL_LENS_VCM_POSITION, QUILL_INT32, 1, &(int32_t){333});

  float azimuth[kSamples], still[kSamples] = {0};
  int64_t times_ns[kSamples];
  for (int i = 0; i < kSamples; ++i) {
    const double step_ns = kFrameNs / kSamples;
    const double time_ns = kFirstFrameNs + kFrameNs * frame + step_ns * i;
    times_ns[i] = time_ns;
    // The mean turn rate over the step before the sample, brought from radians per nanosecond to
    // radians per second.
    azimuth[i] = (Turn(time_ns) - Turn(time_ns - step_ns)) / step_ns * 1e9;
  }
  Send(node, frame, QUILL_GYRO_AZIMUTH, QUILL_FLOAT, kSamples, azimuth);
  Send(node, frame, QUILL_GYRO_PITCH, QUILL_FLOAT, kSamples, still);
  Send(node, frame, QUILL_GYRO_ROLL, QUILL_FLOAT, kSamples, still);
  Send(node, frame, QUILL_GYRO_TIMESTAMP, QUILL_INT64, kSamples, times_ns);
}

static double ShakeLeft(void) {
  const QuillFrameDimension size = {{"frame_in", 8}, 1920, 1080};
  double before = 0, after = 0;
  QuillNode* const node = QuillNodeCreate(QUILL_STABILIZER_NODE);
  QuillNodeHALSetupFrameDimension(node, &size, 1);
  // The node gets 68 frames and processes 60, each once the 8 after it have been sent.
  for (int sent = 0; sent < kFrames + kFramesAhead; ++sent) {
    SendFrame(node, sent);
    const int frame = sent - kFramesAhead;
    if (frame < 0) continue;
    float mesh[kMeshSize];
    QuillNodeHALCallProcessFrame(node, frame);
    if (!ReceiveDataFromQuillNode(node, QUILL_REALTIME_GRID_TRANSFORM,
                                  QUILL_FLOAT, kMeshSize, 0, frame, mesh)) {
      exit(1);
    }
    // Where a thing straight ahead is seen, and where the new picture looks.
    const double seen = 65536 * 4 / 6. * Turn(kFirstFrameNs + kFrameNs * frame);
    // This is in mesh units, 65536 to the picture's width: focal length over sensor width, times a
    // small angle. At 0.01 radians it is about 437, or 13 of 1920 pixels.
    before += fabs(seen);
    // The index is row 12, column 16, the middle point, in the half of the mesh that holds x. The
    // difference is 0 if the new picture looks exactly where the thing is seen.
    after += fabs(seen - mesh[kMeshCentre]);
  }
  QuillNodeDestroy(node);
  return after / before;
}

int main(int argc, char** argv) {
  const char* const tuning_path = argc > 1 ? argv[1] : "low_light_tuning.json";
  const double noise = NoiseLeft(tuning_path), shake = ShakeLeft();
  printf("Left of the noise: %.0f %%, of the shake: %.0f %%\n", 100 * noise,
         100 * shake);
  return noise < 0.7 && shake < 0.1 ? 0 : 1;
}
