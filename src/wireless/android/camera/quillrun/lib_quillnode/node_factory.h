#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_FACTORY_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_FACTORY_H_

#include <cstdint>
#include <memory>

#include "wireless/android/camera/quillrun/lib_quillnode/node.h"
#include "zenv_quillrun_nodes.h"

namespace wireless_android_camera {
namespace quillrun {

// Makes nodes of one type.
struct NodeFactory {
  std::unique_ptr<Node> (*create)() = nullptr;
  // Prepares, once, what all these nodes share. The host gets the result. Null
  // if they share nothing.
  int (*init_static)() = nullptr;
};

void RegisterNodeFactory(QuillNodeType type, const NodeFactory& factory);

// Null for types that nobody has registered.
const NodeFactory* FindNodeFactory(int32_t type);

// Registers a node type while the library loads, from its own .cc:
//
//   const NodeRegistration<EisNode> registration(QUILL_STABILIZER_NODE);
template <typename T>
struct NodeRegistration {
  explicit NodeRegistration(QuillNodeType type,
                            int (*init_static)() = nullptr) {
    RegisterNodeFactory(
        type, {[]() -> std::unique_ptr<Node> { return std::make_unique<T>(); },
               init_static});
  }
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_FACTORY_H_
