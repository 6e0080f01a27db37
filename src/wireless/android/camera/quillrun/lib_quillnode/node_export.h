#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_EXPORT_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_EXPORT_H_

#include <cstdint>

#include "wireless/android/camera/common/quill_frame.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node.h"

// All that the camera host sees of the library. Per node it calls, from one
// thread at a time:
//
//   node = QuillNodeCreate(1);
//   QuillNodeSetProperty(node, ...);
//   QuillNodeHALSetupFrameDimension(node, ...);
//   for each frame, with ids that go up:
//     SendDataToQuillNode(node, ...);
//     QuillNodeBindFrame(node, ...);
//     QuillNodeHALCallProcessFrame(node, frame_id);
//     ReceiveDataFromQuillNode(node, ...);
//   QuillNodeDestroy(node);
//
// Numbers returned are 0 for failure, whose reason is in the log. For the other
// arguments see Node.
namespace wireless_android_camera {
namespace quillrun {
extern "C" {

int32_t QuillNodeInitStatic(int32_t node_type);

// Null for unknown types.
Node* QuillNodeCreate(int32_t node_type);
void QuillNodeDestroy(Node* node);

void QuillNodeHALSetupFrameDimension(Node* node, const FrameDimension* dims,
                                     uint32_t count);
void QuillNodeHALCallProcessFrame(Node* node, int64_t frame_id);

int32_t SendDataToQuillNode(Node* node, uint32_t tag_id, int32_t type_code,
                            uint32_t count, uint32_t offset, int64_t frame_id,
                            const void* data);
int32_t ReceiveDataFromQuillNode(Node* node, uint32_t tag_id, int32_t type_code,
                                 uint32_t count, uint32_t offset,
                                 int64_t frame_id, void* data);

int32_t QuillNodeSetProperty(Node* node, const char* name, int32_t type_code,
                             uint32_t count, uint32_t offset, const void* data);
int32_t QuillNodeGetProperty(Node* node, const char* name, int32_t type_code,
                             uint32_t count, uint32_t offset, void* data);

int32_t QuillNodeBindFrame(Node* node, const char* port_name, int64_t frame_id,
                           common::QuillFrame* frame);
int32_t QuillNodeGetFrame(Node* node, const char* port_name, int64_t frame_id,
                          common::QuillFrame* frame);

}  // extern "C"
}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_EXPORT_H_
