#ifndef ALBARI_VISION_FACE_SDK_INTERNAL_MODULE_H_
#define ALBARI_VISION_FACE_SDK_INTERNAL_MODULE_H_

#include <cstddef>
#include <functional>
#include <memory>
#include <string>

#include "albari/vision/face/sdk/internal/data_carrier.h"
#include "albari/vision/face/sdk/internal/face_library.h"

namespace albari_vision_face_sdk {

// Has to come before any module is loaded. Any thread may call it, as often as
// it likes.
void InitSdk();

// Detects, tracks or examines faces, as a file of the face library says:
//
//   InitSdk();
//   Module tracker;
//   if (!tracker.Load("faces.emd")) return false;
//   tracker.SetRange(12, 240);
//
// Everything but Load wants a loaded module; its absence is fatal. Threads need
// modules and carriers of their own.
class Module {
 public:
  // False, and an error in the log, if the file or the face library is missing
  // or the data is no module. A loaded module takes the place of the one
  // before.
  [[nodiscard]] bool Load(const std::string& path);
  [[nodiscard]] bool Load(const void* data, size_t size);

  // These two log what goes wrong, though not again in frame after frame. After
  // the last result, most modules find nothing in the carrier until it gets an
  // image or landmarks again.
  bool Process(const DataCarrier& carrier);
  // Fills the carrier with the next object that was found. False if there is no
  // further one.
  bool NextResult(DataCarrier* carrier);

  // False, changing nothing, if this kind of module has no such setting.
  bool SetRange(float min, float max);  // Of the size of faces, in pixels.
  bool SetRoll(float angle);            // In degrees, to both sides.
  bool SetMaxObjects(float count);

 private:
  using Reader =
      std::function<std::unique_ptr<LibraryModule>(const FaceLibrary&)>;

  bool Read(const std::string& name, const Reader& reader);
  bool Execute(const char* command, const void* argument);
  // False, after an error in the log, if the face library gives up.
  bool Try(const std::function<void()>& work);
  LibraryModule* module() const;

  std::unique_ptr<LibraryModule> module_;
  std::string last_error_;
};

}  // namespace albari_vision_face_sdk

#endif  // ALBARI_VISION_FACE_SDK_INTERNAL_MODULE_H_
