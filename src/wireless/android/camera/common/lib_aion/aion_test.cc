#include "wireless/android/camera/common/lib_aion/aion.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>
#include <GLES3/gl3.h>
#include <dlfcn.h>

#include <cstring>
#include <string>
#include <thread>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"

namespace {

// Read each time an image is attached to a texture. A test that sets it has to reset it, or later
// mappings in the process fail too.
bool driver_refuses_images = false;

}  // namespace

// Drivers may make an image of a format that they take for no such texture.
extern "C" __eglMustCastToProperFunctionPointerType eglGetProcAddress(
    const char* name) {
  constexpr char kSetImage[] = "glEGLImageTargetTexture2DOES";
  // This definition hides the one in the EGL library, so RTLD_NEXT looks up the next after it; a
  // plain call would come back here.
  static const auto drivers = reinterpret_cast<decltype(&eglGetProcAddress)>(
      dlsym(RTLD_NEXT, "eglGetProcAddress"));
  // Static, so that the lambda below can use it without a capture; one with a capture would not
  // convert to a function pointer.
  static const auto set_image =
      reinterpret_cast<PFNGLEGLIMAGETARGETTEXTURE2DOESPROC>(drivers(kSetImage));
  if (strcmp(name, kSetImage) != 0) return drivers(name);
  return reinterpret_cast<__eglMustCastToProperFunctionPointerType>(
      +[](GLenum target, GLeglImageOES image) {
        set_image(target, driver_refuses_images ? nullptr : image);
      });
}

namespace aion {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

constexpr uint32_t kRgba8888 = 1;
constexpr uint32_t kLuma = 0x10D;

TEST(AionWithoutLibraryTest, MemoryComesFromTheHeap) {
  base::LogCapture log;
  EXPECT_EQ(Init(), -1);
  EXPECT_THAT(log.Errors(),
              ElementsAre(StartsWith("Error loading lib_aion_buffer.so ")));
  void* const block = Alloc(4096);
  ASSERT_NE(block, nullptr);
  memset(block, 1, 4096);
  Free(block);
  EXPECT_EQ(Deinit(), 0);
}

TEST(AionWithoutLibraryTest, OtherOperationsSayWhatIsMissing) {
  const platform::EglTestHost host;
  base::LogCapture log;
  char block[64];
  EXPECT_EQ(Invalidate(block), 0);
  EXPECT_EQ(Flush(block), 0);
  EXPECT_EQ(FlushInvalidate(block), 0);
  EXPECT_EQ(MapNativeImageBuffer(block, 8, 8, 64, 8, kLuma, 64), nullptr);
  UnmapNativeImageBuffer(block);
  EXPECT_EQ(MapTexture2D(block, 8, 8, 64, 8, kLuma, 64, false), 0);
  UnmapTexture2D(1);
  std::vector<std::string> expected;
  // The log is compared in order, so this list has to follow the calls above.
  for (const char* operation :
       {"Invalidate", "Flush", "FlushInvalidate", "MapNativeImageBuffer",
        "UnmapNativeImageBuffer", "MapTexture2D", "UnmapTexture2D"}) {
    expected.push_back("Software fallback not implemented for aion::" +
                       std::string(operation) + "!");
  }
  EXPECT_EQ(log.Errors(), expected);
}

TEST(AionWithoutLibraryTest, IncompleteLibraryIsNotUsed) {
  const Standin ion(Standin::kOnlyInit);
  base::LogCapture log;
  EXPECT_EQ(Init(), -1);
  // One error for each of the twelve entry points after AIonInit, in the order in which they are
  // looked up.
  EXPECT_THAT(log.Errors(),
              ElementsAre("AIonDeinit load failed", "AIonAlloc load failed",
                          "AIonGetFd load failed", "AIonFindFromFd load failed",
                          "AIonImportFd load failed",
                          "AIonImportView load failed", "AIonFree load failed",
                          "AIonMapNativeImageBuffer load failed",
                          "AIonUnmapNativeImageBuffer load failed",
                          "AIonInvalidate load failed", "AIonFlush load failed",
                          "AIonFlushInvalidate load failed"));
  Free(Alloc(1));
  Deinit();
}

class AionTest : public testing::Test {
 protected:
  const Standin ion_;
};

TEST_F(AionTest, LastDeinitClosesTheLibrary) {
  EXPECT_EQ(Init(), 0);
  EXPECT_EQ(Init(), 0);
  EXPECT_EQ(Deinit(), 0);
  EXPECT_EQ(ion_.counts().sessions, 1);
  EXPECT_EQ(Deinit(), 0);
  EXPECT_EQ(ion_.counts().sessions, 0);
}

TEST_F(AionTest, SurplusDeinitIsRefused) {
  // If this call counted, the Init below would be cancelled and no session would be open at the
  // check.
  Deinit();
  EXPECT_EQ(Init(), 0);
  void* const block = Alloc(1);
  Free(block);
  EXPECT_EQ(ion_.counts().sessions, 1);
  Deinit();
  EXPECT_EQ(ion_.counts().sessions, 0);
}

// A node closes the library before its frames free their memory.
TEST_F(AionTest, LibraryStaysOpenUntilItsLastBlockIsFreed) {
  Init();
  void* const first = Alloc(100);
  void* const second = Alloc(100);
  // Both blocks are still out, so the last Deinit does not close the library yet.
  Deinit();
  EXPECT_EQ(Flush(first), 0);
  Free(first);
  EXPECT_EQ(ion_.counts().sessions, 1);
  Free(second);
  EXPECT_EQ(ion_.counts().blocks, 0);
  EXPECT_EQ(ion_.counts().sessions, 0);
}

TEST_F(AionTest, BlocksGoBackWhereTheyCameFrom) {
  void* const from_heap = Alloc(100);
  Init();
  void* const from_ion = Alloc(100);
  EXPECT_EQ(ion_.counts().blocks, 1);
  Free(from_heap);  // The stand-in aborts on a block that is not its own.
  // Must not reach AIonFree, which aborts on null as on any unknown block.
  Free(nullptr);
  Free(from_ion);
  EXPECT_EQ(ion_.counts().blocks, 0);
  Deinit();
}

TEST_F(AionTest, NodesMayComeAndGoAtOnce) {
  std::vector<std::thread> nodes;
  for (int i = 0; i < 4; ++i) {
    nodes.emplace_back([] {
      for (int j = 0; j < 50; ++j) {
        EXPECT_EQ(Init(), 0);
        void* const block = Alloc(64);
        EXPECT_EQ(Flush(block), 0);
        // The thread still holds its block here, so whichever Deinit is the last, the library has
        // to stay open for the two calls below.
        Deinit();
        EXPECT_EQ(Invalidate(block), 0);
        Free(block);
      }
    });
  }
  for (std::thread& node : nodes) node.join();
  EXPECT_EQ(ion_.counts().blocks, 0);
  EXPECT_EQ(ion_.counts().sessions, 0);
}

class AionTextureTest : public AionTest {
 protected:
  AionTextureTest() { Init(); }
  ~AionTextureTest() override { Deinit(); }

  // Makes the texture what is drawn into and read from.
  static void UseAsFramebuffer(GLuint texture) {
    GLuint framebuffer = 0;
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                           texture, 0);
  }

  // Needs a texture bound by UseAsFramebuffer. For kLuma just the first value, red, carries the
  // pixel.
  static std::vector<int> GpuPixel(int x, int y) {
    uint8_t rgba[4] = {};
    glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
    return {rgba[0], rgba[1], rgba[2], rgba[3]};
  }

  const platform::EglTestHost host_;
};

TEST_F(AionTextureTest, CpuAndGpuShareTheBlock) {
  // Two rows of 64 pixels with 4 bytes each: the second row starts at byte 256, though only 3
  // pixels of a row are mapped.
  auto* const pixels = static_cast<uint8_t*>(Alloc(64 * 4 * 2));
  uint8_t* const second_row = pixels + 64 * 4;
  memcpy(second_row, "\1\2\3\4", 4);
  const GLuint texture =
      MapTexture2D(pixels, 3, 2, 64, 2, kRgba8888, 64 * 4 * 2, false);
  ASSERT_NE(texture, 0);
  UseAsFramebuffer(texture);
  // No Flush was needed: mapping uploads what the block holds.
  EXPECT_THAT(GpuPixel(0, 1), ElementsAre(1, 2, 3, 4));

  second_row[0] = 9;
  EXPECT_EQ(Flush(pixels), 0);
  EXPECT_THAT(GpuPixel(0, 1), ElementsAre(9, 2, 3, 4));

  // Red clears each pixel to 255, 0, 0, 255, so the block's 9 turns into 255 and its 2 into 0.
  glClearColor(1, 0, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  EXPECT_EQ(Invalidate(second_row), 0);
  EXPECT_EQ(second_row[0], 255);
  EXPECT_EQ(second_row[1], 0);
  UnmapTexture2D(texture);
  EXPECT_EQ(ion_.counts().native_buffers, 0);
  Free(pixels);
}

TEST_F(AionTextureTest, AnotherThreadMaySynchronize) {
  auto* const pixels = static_cast<uint8_t*>(Alloc(64));
  const GLuint texture = MapTexture2D(pixels, 64, 1, 64, 1, kLuma, 64, false);
  UseAsFramebuffer(texture);
  std::thread([&] {
    pixels[5] = 77;
    EXPECT_EQ(Flush(pixels), 0);
  }).join();
  EXPECT_EQ(GpuPixel(5, 0)[0], 77);
  UnmapTexture2D(texture);
  Free(pixels);
}

TEST_F(AionTextureTest, OddStrideIsReportedAndMapped) {
  void* const pixels = Alloc(1024);
  base::LogCapture log;
  // 1024 is 16 times 64 and passes silently. 1000 lies 40 above 960, the nearest lower multiple,
  // and is logged, but the mapping still succeeds.
  UnmapTexture2D(MapTexture2D(pixels, 8, 1, 1024, 1, kLuma, 1024, false));
  EXPECT_THAT(log.Errors(), IsEmpty());
  const GLuint texture =
      MapTexture2D(pixels, 8, 1, 1000, 1, kLuma, 1000, false);
  EXPECT_NE(texture, 0);
  EXPECT_THAT(log.Errors(),
              ElementsAre("MapNativeImageBuffer received a buffer with stride "
                          "1000 but the GPU requires an alignment of 64 "
                          "bytes."));
  UnmapTexture2D(texture);
  Free(pixels);
}

TEST_F(AionTextureTest, FailedMappingLeavesNothingBehind) {
  base::LogCapture log;
  char not_ion[64];
  EXPECT_EQ(MapTexture2D(not_ion, 8, 1, 64, 1, kLuma, 64, false), 0);
  EXPECT_THAT(log.Errors(), ElementsAre("MapTexture2D failed!"));
}

TEST_F(AionTextureTest, ImageThatIsNoTextureIsNotMapped) {
  void* const pixels = Alloc(64);
  driver_refuses_images = true;
  base::LogCapture log;
  EXPECT_EQ(MapTexture2D(pixels, 64, 1, 64, 1, kLuma, 64, false), 0);
  driver_refuses_images = false;
  EXPECT_THAT(log.Errors(), ElementsAre("Failed to allocate texture."));
  // The native buffer was mapped before the texture was refused, so it has to be unmapped again,
  // and the driver's GL error must not reach the caller.
  EXPECT_EQ(ion_.counts().native_buffers, 0);
  EXPECT_EQ(glGetError(), GL_NO_ERROR);
  Free(pixels);
}

// Only an EGL that knows protected content can map it.
TEST_F(AionTextureTest, ProtectedContentIsAskedFor) {
  const bool known = strstr(eglQueryString(host_.display(), EGL_EXTENSIONS),
                            "EGL_EXT_protected_content") != nullptr;
  void* const pixels = Alloc(64);
  base::LogCapture log;
  const GLuint texture = MapTexture2D(pixels, 64, 1, 64, 1, kLuma, 64, true);
  EXPECT_EQ(texture != 0, known);
  if (known) {
    UnmapTexture2D(texture);
  } else {
    EXPECT_THAT(log.Errors(),
                ElementsAre("eglCreateImageKHR failed.",
                            StartsWith("eglCreateImageKHR failed! Error: 0x")));
  }
  EXPECT_EQ(ion_.counts().native_buffers, 0);
  Free(pixels);
}

TEST_F(AionTextureTest, TextureBelongsToItsContext) {
  void* const pixels = Alloc(64);
  const GLuint texture = MapTexture2D(pixels, 64, 1, 64, 1, kLuma, 64, false);
  {
    const platform::EglTestHost other;
    base::LogCapture log;
    // The other host's context is current here. The refusal leaves the buffer mapped, which the
    // count of 1 below confirms.
    UnmapTexture2D(texture);
    EXPECT_THAT(log.Errors(),
                ElementsAre("Cannot found texture id for UnmapTexture2D: " +
                            std::to_string(texture)));
  }
  EXPECT_EQ(ion_.counts().native_buffers, 1);
  Free(pixels);
}

TEST_F(AionTextureTest, MappingNeedsAContext) {
  eglMakeCurrent(host_.display(), EGL_NO_SURFACE, EGL_NO_SURFACE,
                 EGL_NO_CONTEXT);
  // Not from Alloc either, yet the log names the display: the context is checked before the
  // memory.
  char pixels[64];
  base::LogCapture log;
  EXPECT_EQ(MapTexture2D(pixels, 64, 1, 64, 1, kLuma, 64, false), 0);
  EXPECT_THAT(log.Errors(), ElementsAre("Current EGL display is not set!"));
}

TEST_F(AionTextureTest, HostsTextureStaysBound) {
  GLuint hosts = 0;
  glGenTextures(1, &hosts);
  glBindTexture(GL_TEXTURE_2D, hosts);
  void* const pixels = Alloc(64);
  const GLuint texture = MapTexture2D(pixels, 64, 1, 64, 1, kLuma, 64, false);
  GLint bound = 0;
  glGetIntegerv(GL_TEXTURE_BINDING_2D, &bound);
  EXPECT_EQ(bound, hosts);
  UnmapTexture2D(texture);
  Free(pixels);
}

// While the host draws, on another thread, in the context that has the texture.
TEST_F(AionTextureTest, FreeingABlockUnmapsItFromAnyThread) {
  auto* const pixels = static_cast<uint8_t*>(Alloc(128));
  auto* const others = static_cast<uint8_t*>(Alloc(64));
  const GLuint first = MapTexture2D(pixels, 64, 1, 64, 1, kLuma, 64, false);
  // A second texture over the other half of the same block; one Free has to remove both.
  const GLuint second =
      MapTexture2D(pixels + 64, 64, 1, 64, 1, kLuma, 64, false);
  const GLuint other = MapTexture2D(others, 64, 1, 64, 1, kLuma, 64, false);
  std::thread([pixels] { Free(pixels); }).join();
  EXPECT_TRUE(host_.Works());
  EXPECT_FALSE(glIsTexture(first));
  EXPECT_FALSE(glIsTexture(second));
  EXPECT_TRUE(glIsTexture(other));
  EXPECT_EQ(ion_.counts().native_buffers, 1);
  Free(others);
  EXPECT_FALSE(glIsTexture(other));
}

TEST_F(AionTextureTest, FreeingABlockUnmapsItFromContextsOfAnyVersion) {
  for (const EGLint version : {2, 3}) {
    SCOPED_TRACE(version);
    const EGLint attributes[] = {EGL_CONTEXT_CLIENT_VERSION, version, EGL_NONE};
    const EGLContext context = eglCreateContext(
        host_.display(), EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, attributes);
    eglMakeCurrent(host_.display(), EGL_NO_SURFACE, EGL_NO_SURFACE, context);
    void* const pixels[] = {Alloc(64), Alloc(64)};
    const GLuint textures[] = {
        MapTexture2D(pixels[0], 64, 1, 64, 1, kLuma, 64, false),
        MapTexture2D(pixels[1], 64, 1, 64, 1, kLuma, 64, false)};
    // One block is freed on the thread that has the context and one on a thread without any.
    Free(pixels[0]);
    std::thread([&] { Free(pixels[1]); }).join();
    EXPECT_FALSE(glIsTexture(textures[0]));
    EXPECT_FALSE(glIsTexture(textures[1]));
    // The context is still current. EGL postpones its end until another context replaces it.
    eglDestroyContext(host_.display(), context);
  }
}

TEST_F(AionTextureTest, LastDeinitUnmapsInEveryContext) {
  // With the fixture's Init this makes two, so the first Deinit below unmaps nothing and the
  // second unmaps both buffers, one of them in a context that is not current.
  Init();
  void* const pixels = Alloc(64);
  const GLuint texture = MapTexture2D(pixels, 64, 1, 64, 1, kLuma, 64, false);
  {
    const platform::EglTestHost other;
    MapTexture2D(pixels, 64, 1, 64, 1, kLuma, 64, false);
    Deinit();
    EXPECT_EQ(ion_.counts().native_buffers, 2);
    Deinit();
    EXPECT_EQ(ion_.counts().native_buffers, 0);
    EXPECT_TRUE(other.Works());
    Init();  // For the fixture.
  }
  // glIsTexture asks the current context, and the name belongs to the host's.
  eglMakeCurrent(host_.display(), host_.surface(), host_.surface(),
                 host_.context());
  EXPECT_FALSE(glIsTexture(texture));
  Free(pixels);
}

TEST(AlignTo64Test, RoundsUp) {
  EXPECT_EQ(AlignTo64(0), 0);
  EXPECT_EQ(AlignTo64(1), 64);
  EXPECT_EQ(AlignTo64(64), 64);
  // 265 is 4 * 64 + 9 and goes up to 5 * 64.
  EXPECT_EQ(AlignTo64(265), 320);
}

}  // namespace
}  // namespace aion
