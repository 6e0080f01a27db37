/*
 * Turns the flat C calls of the host into calls on a Node object. Each function that takes a node
 * checks the pointer first, then the data pointer if it has one; a null pointer is logged under
 * the name of the called function and ends the call with 0 or without effect. What passes the
 * checks goes to a method of the node, whose bool comes back as 0 or 1. Nodes come from the
 * factory registered for their type and belong to the caller until QuillNodeDestroy.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/node_export.h"

#include <string_view>

#include "base/log.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::QuillFrame;

// Callers pass __func__, so one check serves them all and the log still names the function that
// the host called.
bool HasNode(const char* function, const Node* node) {
  if (node != nullptr) return true;
  LOG(ERROR) << function << " called with a null node ptr!";
  return false;
}

// The node is checked first, so a call with both pointers null logs one error, the one about the
// node.
bool HasNodeAndData(const char* function, const Node* node, const void* data) {
  if (!HasNode(function, node)) return false;
  if (data != nullptr) return true;
  LOG(ERROR) << function << " called with a null data ptr!";
  return false;
}

// The node reports a missing name.
std::string_view ToName(const char* name) {
  // A string_view must not be built from a null char pointer, so null becomes the empty name.
  return name == nullptr ? std::string_view() : name;
}

}  // namespace

int32_t QuillNodeInitStatic(int32_t node_type) {
  const NodeFactory* const factory = FindNodeFactory(node_type);
  // An unknown type and a type without the hook both give 0, with nothing logged.
  if (factory == nullptr || factory->init_static == nullptr) return 0;
  return factory->init_static();
}

Node* QuillNodeCreate(int32_t node_type) {
  const NodeFactory* const factory = FindNodeFactory(node_type);
  if (factory == nullptr) {
    LOG(ERROR) << "Unrecognized node_type in QuillNodeCreate!";
    return nullptr;
  }
  // release() ends the ownership of the unique_ptr; without it the node would be deleted on
  // return.
  return factory->create().release();
}

void QuillNodeDestroy(Node* node) {
  if (HasNode(__func__, node)) delete node;
}

void QuillNodeHALSetupFrameDimension(Node* node, const FrameDimension* dims,
                                     uint32_t count) {
  if (HasNode(__func__, node)) node->HALSetupFrameDimension(dims, count);
}

void QuillNodeHALCallProcessFrame(Node* node, int64_t frame_id) {
  // Goes through ProcessFrame rather than straight to HALCallProcessFrame, as the node also uses
  // the id to decide which frames and metadata it still keeps.
  if (HasNode(__func__, node)) node->ProcessFrame(frame_id);
}

int32_t SendDataToQuillNode(Node* node, uint32_t tag_id, int32_t type_code,
                            uint32_t count, uint32_t offset, int64_t frame_id,
                            const void* data) {
  return HasNodeAndData(__func__, node, data) &&
         node->SendMetadata(tag_id, type_code, count, offset, frame_id, data);
}

int32_t ReceiveDataFromQuillNode(Node* node, uint32_t tag_id, int32_t type_code,
                                 uint32_t count, uint32_t offset,
                                 int64_t frame_id, void* data) {
  return HasNodeAndData(__func__, node, data) &&
         node->HALReceiveDataFromQuillNode(tag_id, type_code, count, offset,
                                           frame_id, data);
}

int32_t QuillNodeSetProperty(Node* node, const char* name, int32_t type_code,
                             uint32_t count, uint32_t offset,
                             const void* data) {
  return HasNodeAndData(__func__, node, data) &&
         node->HALSetProperty(ToName(name), type_code, count, offset, data);
}

int32_t QuillNodeGetProperty(Node* node, const char* name, int32_t type_code,
                             uint32_t count, uint32_t offset, void* data) {
  return HasNodeAndData(__func__, node, data) &&
         node->HALGetProperty(ToName(name), type_code, count, offset, data);
}

int32_t QuillNodeBindFrame(Node* node, const char* port_name, int64_t frame_id,
                           QuillFrame* frame) {
  // A null frame is passed on, since the node itself reports it.
  return HasNode(__func__, node) &&
         node->HALBindFrame(ToName(port_name), frame_id, frame);
}

int32_t QuillNodeGetFrame(Node* node, const char* port_name, int64_t frame_id,
                          QuillFrame* frame) {
  return HasNode(__func__, node) &&
         node->HALGetFrame(ToName(port_name), frame_id, frame);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
