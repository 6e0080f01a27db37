#ifndef ZENV_QUILLRUN_H_
#define ZENV_QUILLRUN_H_

// libzenv_quillrun.so as a camera host sees it, in C or C++. The host makes a
// node for each thing that it wants done to a video, and plays its frames
// through it:
//
//   QuillNode* node = QuillNodeCreate(QUILL_LOW_LIGHT_NODE);
//   QuillFrameDimension sizes[] = {{{"frame_in", 8}, 1920, 1080},
//                                  {{"frame_out", 9}, 1920, 1080}};
//   QuillNodeHALSetupFrameDimension(node, sizes, 2);
//   for (int64_t frame = 0; Film(&in, &out, &start_ns); ++frame) {
//     SendDataToQuillNode(node, QUILL_SOF_HAL_TIMESTAMP, QUILL_INT64, 1, 0,
//                         frame, &start_ns);
//     QuillNodeBindFrame(node, "frame_in", frame, &in);
//     QuillNodeBindFrame(node, "frame_out", frame, &out);
//     QuillNodeHALCallProcessFrame(node, frame);
//   }
//   QuillNodeDestroy(node);
//
// The page camera_host.md says what each node wants to know, what it does
// without, and how to read the log.
//
// Functions, records and numbers never change. New tags come at the end.

#include <stddef.h>
#include <stdint.h>

#include "zenv_quillrun_nodes.h"

#ifdef __cplusplus
extern "C" {
#endif

// The types of values. Nodes convert numbers, except in properties that begin
// with "persist.camera.eis" or "persist.camera.warping".
enum QuillType {
  QUILL_UINT8 = 0,
  QUILL_INT32 = 1,
  QUILL_FLOAT = 2,
  QUILL_INT64 = 3,
  QUILL_DOUBLE = 4,
  QUILL_TEXT = 5,  // A QuillText.
  QUILL_UINT32 = 6,
  QUILL_UINT64 = 7,
  QUILL_BOOL = 8,
};

// Characters that the host keeps, without a 0 at the end.
typedef struct QuillText {
  const char* data;
  size_t length;
} QuillText;

// The size of the frames that go through a port, "frame_in" or "frame_out".
typedef struct QuillFrameDimension {
  QuillText port_name;
  int32_t width;  // Both are even.
  int32_t height;
} QuillFrameDimension;

// How a frame lies in memory. Plane 0 has a byte of brightness for each pixel.
// Plane 1 has two bytes of colour, side by side, for each 2 x 2 pixels: so
// width, height and its stride are even, and no node changes other frames.
typedef struct QuillFrame {
  uint8_t initialized;  // 0, like the next three, in the host's own frames.
  uint32_t hal_format;
  uint32_t texture_id;
  uint8_t* buffer;
  uint32_t num_planes;   // 2
  uint32_t width[4];     // For example 1920, 960.
  uint32_t height[4];    // 1080, 540.
  uint32_t stride[4];    // Bytes from row to row: 1920, 1920, or more.
  uint32_t scanline[4];  // Rows in memory, at least the height.
  uint8_t* base_ptr[4];
} QuillFrame;

// What host and nodes tell each other about a frame, with type and count.
//
// Times are in nanoseconds: "hal" on the clock of the lens, "aligned" on that
// of the gyro. Places are in pixels of the whole sensor, and rectangles are
// (left, top, width, height), unless a tag says otherwise.
enum QuillTag {
  QUILL_SOF_TIMESTAMP = 0,               // int64, unused.
  QUILL_SENSOR_CROP_INFO = 1,            // int32 x 4: what the frame shows.
  QUILL_SENSOR_FD_BUFFER_CROP_INFO = 2,  // int32 x 4: where faces were sought.
  QUILL_EXPOSURE_TIME = 3,               // uint32: of one row.
  QUILL_ROLLING_SHUTTER_SKEW = 4,        // int64: sensor's first row to last.
  QUILL_NOISE_PROFILE = 5,               // double x 8, unused.
  QUILL_VIDEO_STABILIZATION_MODE = 6,    // uint32: 0 is off, 1 is on.

  // The lens of a wide-angle camera. Rectangles are (left, top, right, bottom).
  QUILL_LENS_DISTORTION_COEFFICIENTS = 7,    // float x 12
  QUILL_LENS_DISTORTION_OPTICAL_CENTER = 8,  // float x 2: (x, y).
  QUILL_LENS_DISTORTION_NORMALIZATION = 9,   // float x 2: focal length (x, y).
  QUILL_LENS_DISTORTION_ACTIVE_RECTANGLE = 10,  // uint32 x 4: as measured.
  QUILL_LENS_DISTORTION_VALID_RECTANGLE = 11,   // uint32 x 4: as corrected.

  QUILL_CAMERA_ID = 12,  // uint32: 0 back, 1 towards the user, 2 wide angle.

  // Result: how to warp the frame. 33 x 25 points lie evenly over the new
  // picture; for each, the place in the camera's frame that it shows. First all
  // x, row by row from the top, then all y. Whatever its size, the frame
  // reaches from -32768 to 32768 and from -24576 to 24576.
  QUILL_REALTIME_GRID_TRANSFORM = 13,  // float x 1650
  QUILL_VIDEO_GRID_TRANSFORM = 14,     // float x 1650, unused.

  QUILL_LENS_VCM_POSITION = 15,           // int32: steps of the focus motor.
  QUILL_COLOR_CORRECTION_MATRIX = 16,     // float x 9: row by row.
  QUILL_WHITE_BALANCE_GAINS = 17,         // float x 3: red, green, blue.
  QUILL_LUX_INDEX = 18,                   // float: the darker, the higher.
  QUILL_FOCAL_LENGTH_MM = 19,             // float
  QUILL_SENSOR_WIDTH_MM = 20,             // float
  QUILL_ACTIVE_SENSOR_ARRAY_SIZE = 21,    // int32 x 2: width, height.
  QUILL_TIME_BUDGET_IN_MS = 22,           // int64: to wait for samples.
  QUILL_DISTORTION_CORRECTION_MODE = 23,  // uint32: 0 leaves the distortion.
  QUILL_LENS_SHADING_MAP = 24,            // float x 884: 17 x 13 x 4 gains.
  QUILL_GAMMA_LUT_845 = 25,               // int32 x 256
  QUILL_DIGITAL_GAIN = 26,                // float
  QUILL_SENSOR_ANALOG_GAIN = 27,          // float, unused.

  // How the phone turns, in radians per second. A frame has room for 20
  // samples, so at 30 frames a second the gyro may report 600 times; send fewer
  // rather than more.
  QUILL_GYRO_AZIMUTH = 28,            // float x 20
  QUILL_GYRO_PITCH = 29,              // float x 20
  QUILL_GYRO_ROLL = 30,               // float x 20
  QUILL_GYRO_TIMESTAMP = 31,          // int64 x 20
  QUILL_GYRO_ARRIVAL_TIMESTAMP = 32,  // int64 x 20: only for records.

  // Result: what stabilisation needs on each side, as a part of the frame's
  // width and height. Known before the first frame, under id 0.
  QUILL_EIS_CROP_MARGIN = 33,  // float

  // By how much optical stabilisation has moved the picture; also 20 at most.
  QUILL_OIS_X_READOUT = 34,  // float x 20
  QUILL_OIS_Y_READOUT = 35,  // float x 20
  QUILL_OIS_TIMESTAMP = 36,  // int64 x 20: on the clock of the lens.

  // 160 times the sensor's noise (a, b, c, d), where a pixel of brightness x,
  // from 0 to 1, has the variance
  // (a * total gain + b) * x + c * total gain^2 + d * digital gain^2.
  QUILL_NOISE_PARAM = 37,  // double x 4

  QUILL_LTM_CURVE_LUT_845 = 38,           // uint32 x 64
  QUILL_LTM_SCALE_LUT_845 = 39,           // uint32 x 64
  QUILL_VIDEO_RESOLUTION = 40,            // uint32 x 2, unused.
  QUILL_PREVIEW_RESOLUTION = 41,          // uint32 x 2, unused.
  QUILL_SNAPSHOT_RESOLUTION = 42,         // uint32 x 2, unused.
  QUILL_GTM_LUT_845 = 43,                 // uint64 x 64
  QUILL_SENSOR_SENSITIVITY = 44,          // int32, unused.
  QUILL_SOF_HAL_TIMESTAMP = 45,           // int64: the frame begins.
  QUILL_SOF_ALIGNED_TIMESTAMP = 46,       // int64, unused.
  QUILL_SOE_HAL_TIMESTAMP = 47,           // int64: its exposure begins.
  QUILL_SOE_ALIGNED_TIMESTAMP = 48,       // int64: the same moment.
  QUILL_SENSOR_TIMESTAMP = 49,            // int64, unused.
  QUILL_NOISE_REDUCTION_MODE = 50,        // uint32: the camera's own.
  QUILL_SENSOR_FRAME_DURATION = 51,       // int64
  QUILL_VIDEO_STREAM_ON = 52,             // uint8: 1 while recording.
  QUILL_EIS_COMPENSATION_TRANSFORM = 53,  // float x 9. Result.
  QUILL_TOTAL_GAIN = 54,                  // float: of sensor and software.
  QUILL_SCALER_CROP_REGION = 55,          // int32 x 4. Also a result.
  QUILL_SCALER_CROP_REGION_SOURCE = 56,   // int32 x 4, unused.
  QUILL_SCALER_CROP_REGION_WARPED = 57,   // int32 x 4, unused.
  QUILL_SENSOR_TIMESTAMP_OFFSET = 58,     // int64, unused.
  QUILL_SENSOR_BINNING_FACTOR = 59,       // uint32 x 2: across, down.

  // Faces that the host has found, at most 10. All six belong together.
  QUILL_FACE_RECTS = 60,          // float x 40: (left, top, right, bottom).
  QUILL_FACE_IDS = 61,            // int32 x 10: as many as there are faces.
  QUILL_FACE_LANDMARKS_XY = 62,   // float x 120: (x, y).
  QUILL_FACE_LANDMARKS_Z = 63,    // float x 10
  QUILL_FACE_NUM_LANDMARKS = 64,  // int32 x 60: of each face.
  QUILL_FACE_3D_POSE = 65,        // float x 30: three angles, in degrees.

  QUILL_THERMAL_INFO = 66,  // float x 3, unused.
};

// Functions that return a number return 0 for failure, and the log says why. A
// node serves one thread at a time; those that steady videos also take metadata
// from a second one while they process.

typedef struct QuillNode QuillNode;

// Prepares, once, what all nodes of a type share: landmark detection for the
// warping node. The normal answer is 0, as there is nothing to prepare for
// other nodes, nor in a library without trained models.
int32_t QuillNodeInitStatic(int32_t node_type);

// Null for an unknown type.
QuillNode* QuillNodeCreate(int32_t node_type);
void QuillNodeDestroy(QuillNode* node);

// Comes after the properties, as some count only until then.
void QuillNodeHALSetupFrameDimension(QuillNode* node,
                                     const QuillFrameDimension* dimensions,
                                     uint32_t count);

// Frames come in order, each when its metadata was sent.
void QuillNodeHALCallProcessFrame(QuillNode* node, int64_t frame_id);

// `data` holds, or has room for, `count` values of a QuillType. They begin at
// the value `offset` of the tag or property.
int32_t SendDataToQuillNode(QuillNode* node, uint32_t tag, int32_t type,
                            uint32_t count, uint32_t offset, int64_t frame_id,
                            const void* data);
int32_t ReceiveDataFromQuillNode(QuillNode* node, uint32_t tag, int32_t type,
                                 uint32_t count, uint32_t offset,
                                 int64_t frame_id, void* data);
int32_t QuillNodeSetProperty(QuillNode* node, const char* name, int32_t type,
                             uint32_t count, uint32_t offset, const void* data);
int32_t QuillNodeGetProperty(QuillNode* node, const char* name, int32_t type,
                             uint32_t count, uint32_t offset, void* data);

// The node uses the record and its pixels until it has processed the next
// frame.
int32_t QuillNodeBindFrame(QuillNode* node, const char* port, int64_t frame_id,
                           QuillFrame* frame);
// Copies the record, not the pixels.
int32_t QuillNodeGetFrame(QuillNode* node, const char* port, int64_t frame_id,
                          QuillFrame* frame);

#ifdef __cplusplus
}
#endif

#endif  // ZENV_QUILLRUN_H_
