#ifndef ALBARI_VISION_FACE_SDK_INTERNAL_SCRIPTED_FACE_LIBRARY_H_
#define ALBARI_VISION_FACE_SDK_INTERNAL_SCRIPTED_FACE_LIBRARY_H_

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "albari/vision/face/sdk/internal/data_carrier.h"
#include "albari/vision/face/sdk/internal/face_library.h"

// A face library for tests, which finds what it is told.
namespace albari_vision_face_sdk {

struct ScriptedObject {
  float confidence = 1;
  std::optional<DataCarrier::Box> box = DataCarrier::Box{};
  std::map<int32_t, DataCarrier::Vector3> landmarks;
  std::optional<DataCarrier::Vector3> pose;
  int32_t track_id = -1;
};

class ScriptedCarrier : public DataCarrier {
 public:
  std::optional<Size> GetImageSize() const override { return size; }
  std::optional<Box> GetBoundingBox() const override { return object.box; }
  float GetConfidence() const override { return object.confidence; }
  std::optional<Vector3> GetLandmark(int32_t id) const override;
  void SetLandmark(int32_t id, const Vector3& position, bool clear) override;
  std::optional<Vector3> GetPose() const override { return object.pose; }
  int32_t GetTrackId() const override { return object.track_id; }

  std::optional<Size> size;
  std::vector<uint8_t> luma;
  std::vector<uint8_t> chroma;
  ScriptedObject object;

 private:
  Pixels NewImage(const Size& new_size, bool has_chroma) override;
};

// What a module does, and what it was told.
struct ModuleScript {
  // A landmarker finds one object, in the carrier that it gets.
  bool is_landmarker = false;
  std::vector<ScriptedObject> objects;
  bool fails = false;          // Throws instead of finding anything.
  bool removes_image = false;  // From the carriers of what it finds.
  // Numbers for each command that it knows; those of the last call are kept.
  std::map<std::string, std::vector<float>> commands;
  ScriptedCarrier last_input;
};

// Is the process's face library while it lives. Knows modules by the paths of
// their files, and by their names if these are their contents.
class ScriptedFaceLibrary : public FaceLibrary {
 public:
  ScriptedFaceLibrary() { RegisterFaceLibrary(this); }
  ~ScriptedFaceLibrary() override { RegisterFaceLibrary(nullptr); }

  void Initialize() override {}
  std::unique_ptr<DataCarrier> NewCarrier() const override {
    return std::make_unique<ScriptedCarrier>();
  }
  std::unique_ptr<LibraryModule> ReadModule(const void* data,
                                            size_t size) const override;
  std::unique_ptr<LibraryModule> ReadModuleFile(
      const std::string& path) const override;

  mutable std::map<std::string, ModuleScript> modules;
};

}  // namespace albari_vision_face_sdk

#endif  // ALBARI_VISION_FACE_SDK_INTERNAL_SCRIPTED_FACE_LIBRARY_H_
