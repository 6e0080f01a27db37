#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"

#include <map>

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Outlives static objects, as the host may still call while the process ends.
std::map<int32_t, NodeFactory>& Factories() {
  static auto& factories = *new std::map<int32_t, NodeFactory>;
  return factories;
}

}  // namespace

void RegisterNodeFactory(QuillNodeType type, const NodeFactory& factory) {
  Factories()[type] = factory;
}

const NodeFactory* FindNodeFactory(int32_t type) {
  const auto found = Factories().find(type);
  return found == Factories().end() ? nullptr : &found->second;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
