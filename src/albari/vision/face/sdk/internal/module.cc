/*
 * Forwards calls to a module of the registered face library and turns the exceptions it throws
 * into false and a line in the log. InitSdk comes first, then Load, which keeps what the library
 * reads in module_; the other calls fetch it from there. Reading and every later call run inside
 * Try, which compares each error with the last one.
 */
#include "albari/vision/face/sdk/internal/module.h"

#include <atomic>
#include <exception>
#include <utility>

#include "base/log.h"

namespace albari_vision_face_sdk {
namespace {

std::atomic<bool> is_initialized = false;

}  // namespace

void InitSdk() {
  if (FaceLibrary* const library = GetFaceLibrary()) library->Initialize();
  // Set even without a library, so that Load then returns false instead of ending the process.
  is_initialized = true;
}

bool Module::Load(const std::string& path) {
  return Read(path, [&](const FaceLibrary& library) {
    return library.ReadModuleFile(path);
  });
}

bool Module::Load(const void* data, size_t size) {
  return Read("A module", [&](const FaceLibrary& library) {
    return library.ReadModule(data, size);
  });
}

bool Module::Read(const std::string& name, const Reader& reader) {
  if (!is_initialized) {
    LOG(FATAL) << "SDK was not initialized! Call 'InitSdk' once.";
  }
  const FaceLibrary* const library = GetFaceLibrary();
  if (library == nullptr) {
    LOG(ERROR) << name << " needs the face library, which is missing.";
    return false;
  }
  std::unique_ptr<LibraryModule> module;
  // Without this, a second Load that fails for the same reason would log nothing.
  last_error_.clear();
  // The result waits in a local, so a failed Load leaves the earlier module in use.
  if (!Try([&] { module = reader(*library); })) return false;
  if (module == nullptr) {
    LOG(ERROR) << name << " is missing.";
    return false;
  }
  module_ = std::move(module);
  return true;
}

bool Module::Process(const DataCarrier& carrier) {
  LibraryModule* const loaded = module();
  return Try([&] { loaded->In(carrier); });
}

bool Module::NextResult(DataCarrier* carrier) {
  LibraryModule* const loaded = module();
  bool has_result = false;
  // Try has to stand on the left, since it sets has_result.
  return Try([&] { has_result = loaded->Out(carrier); }) && has_result;
}

bool Module::SetRange(float min, float max) {
  const float range[] = {min, max};
  return Execute("set range", range);
}

bool Module::SetRoll(float angle) { return Execute("set roll", &angle); }

bool Module::SetMaxObjects(float count) {
  return Execute("set max objects", &count);
}

bool Module::Execute(const char* command, const void* argument) {
  LibraryModule* const loaded = module();
  bool can_execute = false;
  return Try([&] {
           can_execute = loaded->CanExecute(command);
           // If this throws, can_execute is already true, and the false from Try decides.
           if (can_execute) loaded->Execute(command, argument);
         }) &&
         can_execute;
}

bool Module::Try(const std::function<void()>& work) {
  try {
    work();
    return true;
  } catch (const std::exception& error) {
    // Success does not clear last_error_: the same error before and after a good frame is logged
    // once.
    if (error.what() != last_error_) LOG(ERROR) << error.what();
    last_error_ = error.what();
    return false;
  }
}

LibraryModule* Module::module() const {
  if (module_ == nullptr) {
    LOG(FATAL) << "No module loaded! Call 'Load' once.";
  }
  return module_.get();
}

}  // namespace albari_vision_face_sdk
