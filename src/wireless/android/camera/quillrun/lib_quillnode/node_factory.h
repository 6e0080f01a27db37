#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_FACTORY_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_FACTORY_H_

#include <cstdint>
#include <memory>

#include "wireless/android/camera/quillrun/lib_quillnode/node.h"

namespace wireless_android_camera {
namespace quillrun {

// The numbers by which the host asks for nodes.
enum NodeType : int32_t {
  kBareboneNode = 1,
  kLlvNode = 2,
  kWarpingNode = 3,
  kEisNode = 4,
};

// Makes nodes of one type.
struct NodeFactory {
  std::unique_ptr<Node> (*create)() = nullptr;
  // Prepares, once, what all these nodes share. The host gets the result. Null
  // if they share nothing.
  int (*init_static)() = nullptr;
};

void RegisterNodeFactory(NodeType type, const NodeFactory& factory);

// Null for types that nobody has registered.
const NodeFactory* FindNodeFactory(int32_t type);

// Registers a node type while the library loads, from its own .cc:
//
//   const NodeRegistration<EisNode> registration(kEisNode);
template <typename T>
struct NodeRegistration {
  explicit NodeRegistration(NodeType type, int (*init_static)() = nullptr) {
    RegisterNodeFactory(
        type, {[]() -> std::unique_ptr<Node> { return std::make_unique<T>(); },
               init_static});
  }
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_FACTORY_H_
