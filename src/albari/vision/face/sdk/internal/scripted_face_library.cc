/*
 * Plays a face library from scripts that a test fills in. Reading a module looks its script up by
 * path and hands out an object that works on that same script: In records the carrier and starts
 * the results over, Out copies one object after the other into a carrier, and Execute stores its
 * numbers. A test can therefore change a script after loading and see what arrived.
 */
#include "albari/vision/face/sdk/internal/scripted_face_library.h"

#include <algorithm>
#include <stdexcept>

namespace albari_vision_face_sdk {
namespace {

// Refers to an entry of the library's map, so the library must outlive it and the entry must stay.
// Two modules of one path share the script, but each counts its own results.
class ScriptedModule : public LibraryModule {
 public:
  explicit ScriptedModule(ModuleScript* script) : script_(*script) {}

  void In(const DataCarrier& carrier) override {
    // Thrown before anything changes, so last_input and the remaining results stay as they were.
    if (script_.fails) throw std::runtime_error("Color image required");
    const auto& input = static_cast<const ScriptedCarrier&>(carrier);
    script_.last_input = input;
    next_ = 0;
    // Comes after the copy to last_input, which thus shows the carrier as it arrived. An empty
    // list of objects makes at throw.
    if (script_.is_landmarker) {
      // Carriers share their contents with modules.
      const_cast<ScriptedCarrier&>(input).object = script_.objects.at(0);
    }
  }

  bool Out(DataCarrier* carrier) override {
    if (next_ == script_.objects.size()) return false;
    auto* const result = static_cast<ScriptedCarrier*>(carrier);
    result->object = script_.objects[next_++];
    if (script_.removes_image) result->size = std::nullopt;
    return true;
  }

  bool CanExecute(const std::string& command) const override {
    return script_.commands.count(command) > 0;
  }

  void Execute(const std::string& command, const void* argument) override {
    // The script's vector sets how many floats are read: {0, 0} takes two. The argument must have
    // at least that many.
    std::vector<float>& numbers = script_.commands.at(command);
    std::copy_n(static_cast<const float*>(argument), numbers.size(),
                numbers.begin());
  }

 private:
  ModuleScript& script_;
  size_t next_ = 0;
};

}  // namespace

std::optional<DataCarrier::Vector3> ScriptedCarrier::GetLandmark(
    int32_t id) const {
  const auto found = object.landmarks.find(id);
  if (found == object.landmarks.end()) return std::nullopt;
  return found->second;
}

void ScriptedCarrier::SetLandmark(int32_t id, const Vector3& position,
                                  bool clear) {
  if (clear) object = {};
  object.landmarks[id] = position;
}

DataCarrier::Pixels ScriptedCarrier::NewImage(const Size& new_size,
                                              bool has_chroma) {
  size = new_size;
  object = {};
  luma.resize(new_size.width * new_size.height);
  // Two bytes of chroma for each one of luma: an image of 4 by 2 gets 8 and 16.
  chroma.resize(has_chroma ? 2 * luma.size() : 0);
  return {luma.data(), has_chroma ? chroma.data() : nullptr};
}

std::unique_ptr<LibraryModule> ScriptedFaceLibrary::ReadModule(
    const void* data, size_t size) const {
  const std::string name(static_cast<const char*>(data), size);
  std::unique_ptr<LibraryModule> module = ReadModuleFile(name);
  if (module == nullptr) {
    throw std::runtime_error("Incorrect object loaded: " + name);
  }
  return module;
}

std::unique_ptr<LibraryModule> ScriptedFaceLibrary::ReadModuleFile(
    const std::string& path) const {
  const auto found = modules.find(path);
  if (found == modules.end()) return nullptr;
  // A const method can pass on a pointer for writing only because modules is mutable.
  return std::make_unique<ScriptedModule>(&found->second);
}

}  // namespace albari_vision_face_sdk
