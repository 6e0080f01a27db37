/*
 * Copies frames from one port to the other and registers the node that does so as QUILL_COPY_NODE.
 * HALCallProcessFrame() marks the input ready and lets the event manager run; this calls Process()
 * for the frames whose input is ready, which copies the pixels and marks the output ready in turn.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/barebone_node.h"

#include <optional>

#include "base/log.h"
#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Frame420;
using common::QuillFrame;

const NodeRegistration<BareboneNode> registration(QUILL_COPY_NODE);

void CopyPixels(const QuillFrame& from, const QuillFrame& to,
                bool has_ion_memory) {
  const std::optional<Frame420> input = Frame420::FromQuillFrame(from);
  std::optional<Frame420> output = Frame420::FromQuillFrame(to);
  if (!input || !output) return;
  // The CPU's cache has to be invalidated before the copy, or it could read stale pixels, and
  // flushed after it, or other devices could miss the new ones. Memory that is not from ION needs
  // neither.
  if (has_ion_memory) InvalidateFrame(from);
  if (input->CopyTo(&*output) && has_ion_memory) FlushFrame(to);
}

}  // namespace

// A result of 0 means that ION can be used. Otherwise the node still copies, only without the
// cache calls.
BareboneNode::BareboneNode() : has_ion_memory_(aion::Init() == 0) {
  RegisterFramePort("frame_in", &frame_in_);
  RegisterFramePort("frame_out", &frame_out_);
  events_.HookInvokeFunction(SingleSeriesConditions(&frame_in_, 0, 0),
                             [this](int64_t frame_id) { Process(frame_id); });
}

BareboneNode::~BareboneNode() { aion::Deinit(); }

void BareboneNode::HALCallProcessFrame(int64_t frame_id) {
  // Done once, with whichever id comes first; it need not be 0.
  if (first_frame_) {
    SetFrameSideInfo(&frame_in_, frame_id);
    SetFrameSideInfo(&frame_out_, frame_id);
    first_frame_ = false;
  }
  ReportUnbound(frame_in_, frame_id, &is_unbound_);
  events_.MarkReady(&frame_in_, frame_id);
  events_.ProcessEvents();
}

void BareboneNode::Process(int64_t frame_id) {
  const QuillFrame* const input = frame_in_.Read(frame_id);
  if (input == nullptr) return;  // The host left the frame out.
  if (HasEvenSize(*input, frame_id, &is_odd_)) {
    CopyPixels(*input, frame_out_[frame_id], has_ion_memory_);
  }
  // Reached even if an odd size kept the frame from being copied, so that the frame still counts
  // as done.
  events_.MarkReady(&frame_out_, frame_id);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
