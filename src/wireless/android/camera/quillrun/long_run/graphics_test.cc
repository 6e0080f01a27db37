// Watches the graphics of a host whose nodes come and go. Links none of the
// library's units.

#include <GLES3/gl3.h>

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <iterator>
#include <ostream>
#include <thread>
#include <vector>

#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr uint32_t kSize = 512;

// All but the first output frame are the node's own, which the GPU sees as
// textures.
void RunNode(QuillNodeType type) {
  TestHost host(type);
  HostFrame input(kSize, kSize, 1), output(kSize, kSize, 0);
  EXPECT_TRUE(host.BindFrame("frame_out", 0, &output));
  for (int id = 0; id < 3; ++id) {
    EXPECT_TRUE(host.BindFrame("frame_in", id, &input));
    host.Process(id);
  }
  const common::QuillFrame last = host.GetFrame("frame_out", 2);
  EXPECT_NE(last.texture_id, 0u);
  EXPECT_EQ(last.base_ptr[0][0], 1);
}

// On threads that have contexts of their own, and on this one.
void RunNodes() {
  std::vector<std::thread> threads;
  for (const QuillNodeType type : {QUILL_COPY_NODE, QUILL_LOW_LIGHT_NODE}) {
    threads.emplace_back([type] {
      const platform::EglTestHost host;
      RunNode(type);
      EXPECT_TRUE(host.Works());
    });
  }
  RunNode(QUILL_COPY_NODE);
  for (std::thread& thread : threads) thread.join();
}

struct Holdings {
  int textures, native_buffers, blocks;
  int64_t descriptors;
};

bool operator==(const Holdings& a, const Holdings& b) {
  return a.textures == b.textures && a.native_buffers == b.native_buffers &&
         a.blocks == b.blocks && a.descriptors == b.descriptors;
}

std::ostream& operator<<(std::ostream& out, const Holdings& h) {
  return out << h.textures << " textures, " << h.native_buffers
             << " native buffers, " << h.blocks << " blocks, " << h.descriptors
             << " descriptors";
}

Holdings Count(const aion::Standin& ion) {
  int textures = 0;
  for (GLuint name = 1; name < 1000; ++name) textures += glIsTexture(name);
  const std::filesystem::directory_iterator descriptors("/proc/self/fd");
  return {textures, ion.counts().native_buffers, ion.counts().blocks,
          std::distance(begin(descriptors), end(descriptors))};
}

TEST(GraphicsHostTest, DrawsAndLosesNothingWhileNodesComeAndGo) {
  const aion::Standin ion;
  const platform::EglTestHost host;
  // As long as there is a node, the library cannot clean up all at once.
  const TestHost lasting_node(QUILL_COPY_NODE);
  std::atomic<bool> done{false};
  std::thread painter([&done] {
    const platform::EglTestHost canvas;
    int64_t pictures = 0;
    for (; !done; ++pictures) ASSERT_TRUE(canvas.Works()) << pictures;
    EXPECT_GT(pictures, 0);
  });
  RunNodes();
  const Holdings after_first = Count(ion);
  for (int i = 1; i < 20; ++i) RunNodes();
  EXPECT_EQ(Count(ion), after_first);
  EXPECT_EQ(after_first.native_buffers, 0);
  done = true;
  painter.join();
  EXPECT_TRUE(host.Works());
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
