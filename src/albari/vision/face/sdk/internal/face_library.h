#ifndef ALBARI_VISION_FACE_SDK_INTERNAL_FACE_LIBRARY_H_
#define ALBARI_VISION_FACE_SDK_INTERNAL_FACE_LIBRARY_H_

#include <cstddef>
#include <memory>
#include <string>

#include "albari/vision/face/sdk/internal/data_carrier.h"

// What the SDK asks of the face library, which may be missing. Failures are
// thrown as std::exception, with the library's text.
namespace albari_vision_face_sdk {

// An object that was read from a module file: a detector, a tracker or a
// landmarker.
class LibraryModule {
 public:
  virtual ~LibraryModule() = default;

  // Works on an image. What is found about the object in the carrier, such as
  // its landmarks, is in there, too.
  virtual void In(const DataCarrier& carrier) = 0;
  // Fills the carrier with the next object. False if there is none.
  virtual bool Out(DataCarrier* carrier) = 0;

  virtual bool CanExecute(const std::string& command) const = 0;
  // The command says what `argument` points to.
  virtual void Execute(const std::string& command, const void* argument) = 0;
};

class FaceLibrary {
 public:
  virtual ~FaceLibrary() = default;

  // Prepares the library to read modules. Only the first call counts.
  virtual void Initialize() = 0;

  virtual std::unique_ptr<DataCarrier> NewCarrier() const = 0;

  // Objects that are no modules are errors, too: "Incorrect object loaded: "
  // and their class.
  virtual std::unique_ptr<LibraryModule> ReadModule(const void* data,
                                                    size_t size) const = 0;
  // Looks for relative paths in the folders of the environment variable
  // TQL_PATH as well. Null if there is no such file.
  virtual std::unique_ptr<LibraryModule> ReadModuleFile(
      const std::string& path) const = 0;
};

// The library offers itself when it is loaded. Null takes it away again; nobody
// may use it then.
void RegisterFaceLibrary(FaceLibrary* library);
FaceLibrary* GetFaceLibrary();  // Null if there is none.

}  // namespace albari_vision_face_sdk

#endif  // ALBARI_VISION_FACE_SDK_INTERNAL_FACE_LIBRARY_H_
