#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_FACE_WORK_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_FACE_WORK_H_

#include <cstdint>
#include <functional>
#include <vector>

namespace wireless_android_camera {
namespace quillrun {

// What the face library and OpenCV get to work on. Their headers exclude each
// other, so this has types of neither.
struct FaceTasks {
  static constexpr int kWidth = 640, kHeight = 480;
  static constexpr int kScaledWidth = 500, kScaledHeight = 375;
  static constexpr float kScaleStep = 1.1f;
  // Up to twice the size of its window, OpenCV looks at every second place
  // only. Large faces are wider than that.
  static constexpr float kLargeScale = 2.1436f;

  // Rejects windows in which its classifiers sum up to less than the threshold.
  // Each adds the first or the second activity: by whether the weighted sum of
  // its rectangles, of pixels with a standard deviation of 1, is smaller than
  // its own threshold.
  struct Stage {
    struct Rect {
      int x, y, width, height;
      float weight;
    };
    struct Classifier {
      std::vector<Rect> rects;
      float threshold;
      std::vector<float> activities;
    };
    std::vector<Classifier> classifiers;
    float threshold;
  };

  std::vector<uint8_t> colors;  // A photo with a face: red, green and blue.
  std::vector<uint8_t> grays;   // The same.
  int window;                   // The cascade's, as wide as high.
  std::vector<Stage> cascade;
  int template_size;
  std::vector<float> gallery;  // One template behind the other.
};

// Each does one of the tasks, again with each call.
struct FaceWork {
  using Work = std::function<void()>;

  Work find_faces, find_large_faces;
  Work find_faces_by_bits, find_large_faces_by_bits;
  Work search_gallery;  // For the ten templates most like the first one.
  Work scale_grays, scale_colors;
  Work colors_to_grays, grays_to_colors;
  Work frame_to_colors;  // From YUV 4:2:0.
  Work colors_to_yuv;
};
FaceWork MakeFaceLibraryWork(const FaceTasks& tasks);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_FACE_WORK_H_
