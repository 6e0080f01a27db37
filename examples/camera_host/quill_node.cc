/*
 * Looks up the library's functions by name once, then calls them for a node and stops at a refusal
 * that it checks for. QuillLibrary fills its function pointers from the opened library; QuillNode
 * borrows that table, owns one node made through it, and times each call that processes a frame.
 */
#include "quill_node.h"

#include <dlfcn.h>

#include <chrono>

#include "console.h"

namespace camera_host {
namespace {

// The pointer's own type supplies the cast, so a function's signature comes from its declaration
// in the header.
template <typename Function>
void Find(void* library, const char* name, Function** function) {
  *function = reinterpret_cast<Function*>(dlvsym(library, name, "VERS_1.0"));
  if (*function == nullptr) Fail(dlerror());
}

}  // namespace

QuillLibrary::QuillLibrary(const std::string& path) {
  // The library stays loaded: its threads end with the process.
  void* const library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  // With RTLD_NOW, functions that the library itself lacks make it fail here and not in the middle
  // of a video.
  if (library == nullptr) Fail(dlerror());
  Find(library, "QuillNodeInitStatic", &InitStatic);
  Find(library, "QuillNodeCreate", &Create);
  Find(library, "QuillNodeDestroy", &Destroy);
  Find(library, "QuillNodeHALSetupFrameDimension", &SetupFrameDimension);
  Find(library, "QuillNodeHALCallProcessFrame", &ProcessFrame);
  Find(library, "SendDataToQuillNode", &SendData);
  Find(library, "ReceiveDataFromQuillNode", &ReceiveData);
  Find(library, "QuillNodeSetProperty", &SetProperty);
  Find(library, "QuillNodeGetProperty", &GetProperty);
  Find(library, "QuillNodeBindFrame", &BindFrame);
  Find(library, "QuillNodeGetFrame", &GetFrame);
}

// Only a reference to the library is kept, so it has to outlive the node.
QuillNode::QuillNode(const QuillLibrary& library, QuillNodeType type)
    : library_(library), node_(library.Create(type)) {
  Require(node_ != nullptr, "a new node");
}

void QuillNode::Require(int32_t success, const char* what) {
  if (!success) FailAsLogged("the library refused " + std::string(what));
}

void QuillNode::SetFrameSize(const std::vector<std::string>& ports,
                             int32_t width, int32_t height) {
  std::vector<QuillFrameDimension> dimensions;
  for (const std::string& port : ports) {
    // The name points into the caller's string and isn't copied here.
    dimensions.push_back({{port.data(), port.size()}, width, height});
  }
  library_.SetupFrameDimension(node_, dimensions.data(), dimensions.size());
}

void QuillNode::BindFrame(const char* port, int64_t frame, QuillFrame* record) {
  // The port's name doubles as the text of the error.
  Require(library_.BindFrame(node_, port, frame, record), port);
}

QuillFrame QuillNode::GetFrame(const char* port, int64_t frame) {
  QuillFrame record = {};
  Require(library_.GetFrame(node_, port, frame, &record), port);
  return record;
}

void QuillNode::Process(int64_t frame) {
  using Clock = std::chrono::steady_clock;
  // A steady clock ignores changes to the time of day. The average divides by the count, so it
  // needs at least one processed frame.
  const Clock::time_point start = Clock::now();
  library_.ProcessFrame(node_, frame);
  total_ms_ +=
      std::chrono::duration<double, std::milli>(Clock::now() - start).count();
  ++num_frames_;
}

}  // namespace camera_host
