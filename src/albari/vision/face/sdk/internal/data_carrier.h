#ifndef ALBARI_VISION_FACE_SDK_INTERNAL_DATA_CARRIER_H_
#define ALBARI_VISION_FACE_SDK_INTERNAL_DATA_CARRIER_H_

#include <array>
#include <cstdint>
#include <optional>

namespace albari_vision_face_sdk {

// An image, and what modules found out about one object in it:
//
//   const std::unique_ptr<DataCarrier> carrier = library->NewCarrier();
//   carrier->PutImage(luma, 240, 180, /*channels=*/1, /*stride=*/256);
//   detector.Process(*carrier);
//   while (detector.NextResult(carrier.get())) Use(carrier->GetLandmark(0));
//
// Positions are in pixels. The face library derives its own carrier from this
// one; none of the functions throws.
//
// One thread at a time uses a carrier, and the modules that it was handed to:
// these go on to change what it holds, even through a const reference.
class DataCarrier {
 public:
  using Vector3 = std::array<float, 3>;
  struct Size {
    int32_t width, height;
  };
  struct Box {
    float x_min, x_max, y_min, y_max;
  };

  virtual ~DataCarrier() = default;

  // Copies an image of 1 (grey), 3 (RGB) or 4 channels (RGB and something that
  // does not count), with `stride` bytes from row to row. All that was found
  // before is gone. Any other number of channels, and more than 2 GiB, are
  // fatal.
  void PutImage(const uint8_t* pixels, int32_t width, int32_t height,
                int32_t channels, int64_t stride);

  // The following give nothing if there is none. Modules can take away what was
  // there. Size of the image, or of the template that stands for it:
  virtual std::optional<Size> GetImageSize() const = 0;
  virtual std::optional<Box> GetBoundingBox() const = 0;
  virtual float GetConfidence() const = 0;
  // x, y and z.
  virtual std::optional<Vector3> GetLandmark(int32_t id) const = 0;
  // Tells a module where to look. With `clear`, all that was found before is
  // gone, but for the box and the id.
  virtual void SetLandmark(int32_t id, const Vector3& position, bool clear) = 0;
  // Three angles in degrees.
  virtual std::optional<Vector3> GetPose() const = 0;
  virtual int32_t GetTrackId() const = 0;  // -1 if there is none.

 protected:
  // Rows without gaps.
  struct Pixels {
    uint8_t* luma;
    uint8_t* chroma;  // Two bytes for each pixel; null for a grey image.
  };

  // Replaces the image and removes all that was found before. The carrier then
  // is valid, with a confidence of 1, and its pixels are written.
  virtual Pixels NewImage(const Size& size, bool has_chroma) = 0;
};

}  // namespace albari_vision_face_sdk

#endif  // ALBARI_VISION_FACE_SDK_INTERNAL_DATA_CARRIER_H_
