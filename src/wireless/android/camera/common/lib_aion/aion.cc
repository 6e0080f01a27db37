/*
 * Hands out memory from the phone's ION library and shows it as GL textures, with malloc() behind
 * Alloc while the library is not open. The public functions at the end share one State, whose
 * mutex is held shared to map and to sync caches, and alone where the library or the table of
 * blocks may change. IonLibrary holds the entry points and a table of its textures, under a second
 * mutex that is taken inside the first. Init and Deinit count users, and the library closes when
 * neither users nor ION blocks are left.
 */
#include "wireless/android/camera/common/lib_aion/aion.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>
#include <dlfcn.h>

#include <cstdlib>
#include <ios>
#include <memory>
#include <tuple>

#include "absl/base/thread_annotations.h"
#include "absl/container/flat_hash_map.h"
#include "absl/synchronization/mutex.h"
#include "base/log.h"

namespace aion {
namespace {

constexpr char kLibraryName[] = "lib_aion_buffer.so";
constexpr uint32_t kGpuStrideAlignment = 64;

// All that the phone's library takes and returns are machine words.
using Word = uintptr_t;

// What kind of image EGL finds in the library's native buffers. Where EGL does
// not know Android's, they are GL textures.
Word ImageTarget() {
#ifdef __ANDROID__
  return EGL_NATIVE_BUFFER_ANDROID;
#else
  return EGL_GL_TEXTURE_2D_KHR;
#endif
}

void* PassThrough(void* pointer) { return pointer; }

// What is current on this thread.
struct EglState {
  static EglState Current() {
    return {eglGetCurrentDisplay(), eglGetCurrentContext(),
            eglGetCurrentSurface(EGL_DRAW), eglGetCurrentSurface(EGL_READ)};
  }
  bool MakeCurrent() const {
    return eglMakeCurrent(display, draw, read, context);
  }
  // Surfaces are left out, because textures belong to the context and the host may have switched
  // surfaces since.
  bool IsCurrent() const {
    return eglGetCurrentContext() == context &&
           eglGetCurrentDisplay() == display;
  }

  EGLDisplay display;
  EGLContext context;
  EGLSurface draw;
  EGLSurface read;
};

// Bundles the description of an image, so that it passes through CallLibrary as one argument.
struct ImageLayout {
  void* buffer;
  uint32_t width;
  uint32_t height;
  uint32_t stride;
  uint32_t scanline;
  uint32_t hal_format;
  size_t size;
};

EGLImageKHR CreateImage(const EglState& egl, void* native_buffer,
                        bool protected_content) {
  // Looked up at the first call and kept for the life of the process, as are the other extension
  // functions below.
  static const auto create = reinterpret_cast<PFNEGLCREATEIMAGEKHRPROC>(
      eglGetProcAddress("eglCreateImageKHR"));
  if (create == nullptr) return EGL_NO_IMAGE_KHR;
  // The first EGL_NONE ends the list, so it starts out empty. Protected content fills the first
  // two entries, and the third then ends it.
  EGLint attributes[] = {EGL_NONE, EGL_NONE, EGL_NONE};
  if (protected_content) {
    attributes[0] = EGL_PROTECTED_CONTENT_EXT;
    attributes[1] = EGL_TRUE;
  }
  const EGLenum target = ImageTarget();
  // For Android's native buffers EGL insists on EGL_NO_CONTEXT, whereas a GL texture is found only
  // through a context that knows its name.
  return create(
      egl.display,
      target == EGL_NATIVE_BUFFER_ANDROID ? EGL_NO_CONTEXT : egl.context,
      target, native_buffer, attributes);
}

void DestroyImage(EGLDisplay display, EGLImageKHR image) {
  static const auto destroy = reinterpret_cast<PFNEGLDESTROYIMAGEKHRPROC>(
      eglGetProcAddress("eglDestroyImageKHR"));
  destroy(display, image);
}

// False if GL takes the image for no such texture, which depends on its format.
bool BindImageToTexture(EGLImageKHR image, GLuint texture) {
  static const auto set_image =
      reinterpret_cast<PFNGLEGLIMAGETARGETTEXTURE2DOESPROC>(
          eglGetProcAddress("glEGLImageTargetTexture2DOES"));
  // The host may be in the middle of drawing.
  GLint previous = 0;
  // Put back at the end, so that the host's next call on GL_TEXTURE_2D still reaches its own
  // texture.
  glGetIntegerv(GL_TEXTURE_BINDING_2D, &previous);
  glBindTexture(GL_TEXTURE_2D, texture);
  glGetError();  // An earlier one.
  set_image(GL_TEXTURE_2D, image);
  const bool is_texture = glGetError() == GL_NO_ERROR;
  // By default a texture is filtered over several levels, and without them
  // black.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  glBindTexture(GL_TEXTURE_2D, previous);
  return is_texture;
}

// A context that shares the owner's textures, or none if the owner is gone.
EGLContext CreateSharingContext(const EglState& owner) {
  EGLint config_id = 0;
  if (!eglQueryContext(owner.display, owner.context, EGL_CONFIG_ID,
                       &config_id)) {
    return EGL_NO_CONTEXT;
  }
  EGLConfig config = EGL_NO_CONFIG_KHR;
  // An id of 0 means that the owner was made without a config, and the new context then gets none
  // either. Otherwise the id alone picks the config, since EGL ignores other attributes next to
  // EGL_CONFIG_ID.
  if (config_id != 0) {
    const EGLint wanted[] = {EGL_CONFIG_ID, config_id, EGL_NONE};
    EGLint count = 0;
    eglChooseConfig(owner.display, wanted, &config, 1, &count);
  }
  const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
  return eglCreateContext(owner.display, config, owner.context, version);
}

// Deletes a texture of any context. Unless that is current here, it stays
// untouched: it may be the host's, who may want it on another thread any time.
void DeleteTexture(const EglState& owner, GLuint texture) {
  if (owner.IsCurrent()) {
    glDeleteTextures(1, &texture);
    return;
  }
  // Any context that shares the texture can delete it, so a short-lived one does, and the owner
  // need not become current here.
  const EGLContext sharing = CreateSharingContext(owner);
  if (sharing == EGL_NO_CONTEXT) return;  // The texture has ended with it.
  const EglState callers = EglState::Current();
  if (eglMakeCurrent(owner.display, EGL_NO_SURFACE, EGL_NO_SURFACE, sharing)) {
    glDeleteTextures(1, &texture);
    // Released first, because EGL puts off destroying a context for as long as it is current.
    eglMakeCurrent(owner.display, EGL_NO_SURFACE, EGL_NO_SURFACE,
                   EGL_NO_CONTEXT);
  }
  eglDestroyContext(owner.display, sharing);
  // Without a display nothing was current before, and there is nothing to go back to.
  if (callers.display != EGL_NO_DISPLAY) callers.MakeCurrent();
}

// The phone's library while it is open.
class IonLibrary {
 public:
  // Null if the library or an entry point is missing.
  static std::unique_ptr<IonLibrary> Open();
  ~IonLibrary();

  // The bare numbers here and below ask for memory that the CPU, the GPU and
  // the camera can all use.
  void* Alloc(size_t size) { return alloc_(size, 12, 0x2000000, 1); }
  void Free(void* block) { free_(block); }
  int Invalidate(const void* address) { return invalidate_(address, 0); }
  int Flush(const void* address) { return flush_(address, 0); }
  int FlushInvalidate(const void* address) {
    return flush_invalidate_(address, 0);
  }

  void* MapNativeBuffer(const ImageLayout& layout);
  void UnmapNativeBuffer(void* native_buffer) {
    unmap_native_buffer_(native_buffer);
  }

  GLuint MapTexture(const ImageLayout& layout, bool protected_content);
  void UnmapTexture(GLuint texture);
  // Whatever their context.
  void UnmapTexturesIn(const void* block, size_t size);
  void UnmapAllTextures();

 private:
  using TextureKey = std::tuple<EGLDisplay, EGLContext, GLuint>;
  // Everything that MapTexture made for one texture and that has to be released with it. `buffer`
  // is only the address of the pixels, kept to find the textures of a block.
  struct Texture {
    EglState egl;  // In which the texture was made.
    const void* buffer;
    // Null only in an entry that operator[] has just added, which is how MapTexture tells a new
    // key from a left-over one.
    void* native_buffer = nullptr;
    EGLImageKHR image;
    GLuint name;
  };

  // Takes over the handle, which the destructor closes even if an entry point turns out to be
  // missing.
  explicit IonLibrary(void* handle) : handle_(handle) {}
  bool ResolveAll();
  template <typename Function>
  bool Resolve(const char* name, Function* function);
  void Unmap(const Texture& texture);

  void* const handle_;
  bool initialized_ = false;

  void (*init_)(Word (*image_target)(), void* state,
                void* (*pass_through)(void*));
  void (*deinit_)();
  void* (*alloc_)(Word size, Word, Word, Word);
  Word (*get_fd_)();
  Word (*find_from_fd_)();
  Word (*import_fd_)();
  Word (*import_view_)();
  void (*free_)(void* block);
  void* (*map_native_buffer_)(void* buffer, Word width, Word height,
                              Word stride, Word scanline, Word format,
                              Word size, Word, Word, Word, Word, Word, Word,
                              Word);
  void (*unmap_native_buffer_)(void* native_buffer);
  int (*invalidate_)(const void* address, Word);
  int (*flush_)(const void* address, Word);
  int (*flush_invalidate_)(const void* address, Word);

  // Threads that hold State::mutex shared can map and unmap at the same time, so the table needs a
  // lock of its own.
  absl::Mutex textures_mutex_;
  // The key includes display and context because two contexts may each have a texture named 1.
  absl::flat_hash_map<TextureKey, Texture> textures_
      ABSL_GUARDED_BY(textures_mutex_);
};

std::unique_ptr<IonLibrary> IonLibrary::Open() {
  void* const handle = dlopen(kLibraryName, RTLD_NOW);
  if (handle == nullptr) {
    LOG(ERROR) << "Error loading " << kLibraryName << " " << dlerror();
    return nullptr;
  }
  std::unique_ptr<IonLibrary> library(new IonLibrary(handle));
  if (!library->ResolveAll()) return nullptr;
  // The library gets the same ImageTarget that CreateImage asks, so both go by one answer.
  library->init_(&ImageTarget, library.get(), &PassThrough);
  library->initialized_ = true;
  return library;
}

IonLibrary::~IonLibrary() {
  // Without init_ there are no textures, and deinit_ may be null. Textures go before deinit_
  // because releasing them calls the library, and dlclose() comes last because it may unload that
  // code.
  if (initialized_) {
    UnmapAllTextures();
    deinit_();
  }
  dlclose(handle_);
}

bool IonLibrary::ResolveAll() {
  // Every missing one is logged.
  bool complete = Resolve("AIonInit", &init_);
  // Unlike &&, this calls Resolve even after an earlier failure.
  complete &= Resolve("AIonDeinit", &deinit_);
  complete &= Resolve("AIonAlloc", &alloc_);
  complete &= Resolve("AIonGetFd", &get_fd_);
  complete &= Resolve("AIonFindFromFd", &find_from_fd_);
  complete &= Resolve("AIonImportFd", &import_fd_);
  complete &= Resolve("AIonImportView", &import_view_);
  complete &= Resolve("AIonFree", &free_);
  complete &= Resolve("AIonMapNativeImageBuffer", &map_native_buffer_);
  complete &= Resolve("AIonUnmapNativeImageBuffer", &unmap_native_buffer_);
  complete &= Resolve("AIonInvalidate", &invalidate_);
  complete &= Resolve("AIonFlush", &flush_);
  complete &= Resolve("AIonFlushInvalidate", &flush_invalidate_);
  return complete;
}

template <typename Function>
bool IonLibrary::Resolve(const char* name, Function* function) {
  *function = reinterpret_cast<Function>(dlsym(handle_, name));
  if (*function != nullptr) return true;
  LOG(ERROR) << name << " load failed";
  return false;
}

void* IonLibrary::MapNativeBuffer(const ImageLayout& layout) {
  // Only a warning: a stride of 100 is logged and 128 is not, but the library is asked either way.
  if (layout.stride % kGpuStrideAlignment != 0) {
    LOG(ERROR) << "MapNativeImageBuffer received a buffer with stride "
               << layout.stride << " but the GPU requires an alignment of "
               << kGpuStrideAlignment << " bytes.";
  }
  return map_native_buffer_(layout.buffer, layout.width, layout.height,
                            layout.stride, layout.scanline, layout.hal_format,
                            layout.size, 0x120088, 0x20002, 0, 0x102, 0, 0x300,
                            0);
}

// Stacks three layers: the library's native buffer over the pixels, an EGL image over that, and a
// GL texture over the image. A failure takes down the layers made so far, topmost first, and
// returns 0, which GL never gives out as a texture name.
GLuint IonLibrary::MapTexture(const ImageLayout& layout,
                              bool protected_content) {
  const EglState egl = EglState::Current();
  void* const native_buffer = MapNativeBuffer(layout);
  if (native_buffer == nullptr) {
    LOG(ERROR) << "MapTexture2D failed!";
    return 0;
  }
  const EGLImageKHR image = CreateImage(egl, native_buffer, protected_content);
  if (image == EGL_NO_IMAGE_KHR) {
    // Read at once, because eglGetError() tells only of this thread's latest EGL call and the
    // library runs next.
    const EGLint error = eglGetError();
    LOG(ERROR) << "eglCreateImageKHR failed.";
    UnmapNativeBuffer(native_buffer);
    if (error != EGL_SUCCESS) {
      LOG(ERROR) << "eglCreateImageKHR failed! Error: " << std::hex << error;
    }
    return 0;
  }
  GLuint texture = 0;
  glGenTextures(1, &texture);
  if (texture == 0 || !BindImageToTexture(image, texture)) {
    LOG(ERROR) << "Failed to allocate texture.";
    // GL ignores the name 0, so this also fits when glGenTextures() gave none.
    glDeleteTextures(1, &texture);
    DestroyImage(egl.display, image);
    UnmapNativeBuffer(native_buffer);
    return 0;
  }
  // Needed only from here on, as no other thread knows of the objects made above.
  absl::MutexLock lock(&textures_mutex_);
  Texture& entry = textures_[{egl.display, egl.context, texture}];
  if (entry.native_buffer != nullptr) {
    // Its texture has ended with a context that had this one's handle.
    DestroyImage(entry.egl.display, entry.image);
    // The texture name is not deleted, since the new texture goes by it.
    UnmapNativeBuffer(entry.native_buffer);
  }
  entry = {egl, layout.buffer, native_buffer, image, texture};
  return texture;
}

void IonLibrary::UnmapTexture(GLuint texture) {
  void* native_buffer;
  {
    // Looking up and erasing under one lock means that of two calls for the same texture only one
    // finds it.
    absl::MutexLock lock(&textures_mutex_);
    const auto found = textures_.find(
        {eglGetCurrentDisplay(), eglGetCurrentContext(), texture});
    if (found == textures_.end()) {
      LOG(ERROR) << "Cannot found texture id for UnmapTexture2D: " << texture;
      return;
    }
    // Copied out, because erase() ends the entry before the buffer is released.
    native_buffer = found->second.native_buffer;
    // The key matched the current context, so the name is the right one here and the detour of
    // DeleteTexture is not needed.
    glDeleteTextures(1, &texture);
    DestroyImage(found->second.egl.display, found->second.image);
    textures_.erase(found);
  }
  UnmapNativeBuffer(native_buffer);
}

void IonLibrary::UnmapTexturesIn(const void* block, size_t size) {
  const uintptr_t start = reinterpret_cast<uintptr_t>(block);
  absl::MutexLock lock(&textures_mutex_);
  // A block can hold several images, so each address is tested against the whole range. For a
  // block at 0x1000 of size 0x100, a buffer at 0x10ff gives 0xff and is inside, 0x1100 gives 0x100
  // and is not, and 0x0fff gives the largest uintptr_t.
  absl::erase_if(textures_, [&](const auto& entry) {
    const Texture& texture = entry.second;
    // Wraps around for those in front of the block.
    const bool inside =
        reinterpret_cast<uintptr_t>(texture.buffer) - start < size;
    if (inside) Unmap(texture);
    return inside;
  });
}

void IonLibrary::UnmapAllTextures() {
  absl::MutexLock lock(&textures_mutex_);
  for (const auto& [key, texture] : textures_) Unmap(texture);
  textures_.clear();
}

// Undoes MapTexture from the top layer down, for a texture of any context. The caller holds
// textures_mutex_ and removes the entry itself.
void IonLibrary::Unmap(const Texture& texture) {
  DeleteTexture(texture.egl, texture.name);
  DestroyImage(texture.egl.display, texture.image);
  UnmapNativeBuffer(texture.native_buffer);
}

struct State {
  // Held shared while the library works, alone to open, close, allocate and
  // free.
  absl::Mutex mutex;
  // Calls of Init without their Deinit, including those that could not open the library.
  int users ABSL_GUARDED_BY(mutex) = 0;
  std::unique_ptr<IonLibrary> library ABSL_GUARDED_BY(mutex);
  // The sizes of the library's blocks.
  absl::flat_hash_map<void*, size_t> ion_blocks ABSL_GUARDED_BY(mutex);

  // Resetting the pointer runs the destructor, which closes the library. Remaining blocks prevent
  // that, because only the library can free them.
  void CloseIfUnused() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex) {
    if (users == 0 && ion_blocks.empty()) library = nullptr;
  }
};

// Outlives static objects that free their blocks when the process ends.
State& GetState() {
  static State& state = *new State;
  return state;
}

void LogNoFallback(const char* operation) {
  LOG(ERROR) << "Software fallback not implemented for aion::" << operation
             << "!";
}

// Calls an operation of the open library; null or 0 without one.
template <typename Result, typename... Parameters, typename... Arguments>
Result CallLibrary(const char* name,
                   Result (IonLibrary::*operation)(Parameters...),
                   Arguments... arguments) {
  State& state = GetState();
  // Shared, so that operations can run side by side while no Free or Deinit closes the library
  // under them.
  absl::ReaderMutexLock lock(&state.mutex);
  if (state.library != nullptr) {
    return (state.library.get()->*operation)(arguments...);
  }
  LogNoFallback(name);
  // Also valid where Result is void, so the unmapping calls need no version of their own.
  return Result();
}

}  // namespace

int Init() {
  State& state = GetState();
  absl::MutexLock lock(&state.mutex);
  // Counted before the outcome is known, because a failed Init wants its Deinit too.
  ++state.users;
  // Blocks may have kept the library open after the last Deinit, and then it is used again. After
  // a failure the next Init makes another attempt.
  if (state.library == nullptr) state.library = IonLibrary::Open();
  return state.library != nullptr ? 0 : -1;
}

int Deinit() {
  State& state = GetState();
  absl::MutexLock lock(&state.mutex);
  if (state.users == 0) {
    LOG(ERROR) << "aion::Deinit was called more often than aion::Init.";
    return 0;
  }
  // After two calls of Init, the first Deinit takes the count from 2 to 1 and ends here.
  if (--state.users > 0 || state.library == nullptr) return 0;
  // Not left to the destructor, which runs much later if blocks still keep the library open.
  state.library->UnmapAllTextures();
  state.CloseIfUnused();
  return 0;
}

void* Alloc(size_t size) {
  State& state = GetState();
  absl::MutexLock lock(&state.mutex);
  // Heap blocks are not recorded, and that is how Free knows them.
  if (state.library == nullptr) return malloc(size);
  void* const block = state.library->Alloc(size);
  // Free needs the size to find the textures that show any part of the block.
  if (block != nullptr) state.ion_blocks[block] = size;
  return block;
}

void Free(void* block) {
  State& state = GetState();
  absl::MutexLock lock(&state.mutex);
  // The table decides, not whether the library is open: a block from malloc() before Init may be
  // freed after it. Null is not in the table either, and free() ignores it.
  const auto found = state.ion_blocks.find(block);
  if (found == state.ion_blocks.end()) {
    free(block);
    return;
  }
  // Textures go first, while the memory that they show still exists.
  state.library->UnmapTexturesIn(block, found->second);
  state.library->Free(block);
  state.ion_blocks.erase(found);
  // Comes after erase(), so that the last block to go after the last Deinit closes the library.
  state.CloseIfUnused();
}

int Invalidate(const void* address) {
  return CallLibrary("Invalidate", &IonLibrary::Invalidate, address);
}

int Flush(const void* address) {
  return CallLibrary("Flush", &IonLibrary::Flush, address);
}

int FlushInvalidate(const void* address) {
  return CallLibrary("FlushInvalidate", &IonLibrary::FlushInvalidate, address);
}

uint32_t MapTexture2D(void* buffer, uint32_t width, uint32_t height,
                      uint32_t stride, uint32_t scanline, uint32_t hal_format,
                      size_t size, bool protected_content) {
  // The display is needed to create the image and is part of the texture's key. The test comes
  // before the library is looked at, so this is the message even when there is none.
  if (eglGetCurrentDisplay() == EGL_NO_DISPLAY) {
    LOG(ERROR) << "Current EGL display is not set!";
    return 0;
  }
  const ImageLayout layout = {buffer,   width,      height, stride,
                              scanline, hal_format, size};
  return CallLibrary("MapTexture2D", &IonLibrary::MapTexture, layout,
                     protected_content);
}

void UnmapTexture2D(uint32_t texture) {
  CallLibrary("UnmapTexture2D", &IonLibrary::UnmapTexture, texture);
}

void* MapNativeImageBuffer(void* buffer, uint32_t width, uint32_t height,
                           uint32_t stride, uint32_t scanline,
                           uint32_t hal_format, size_t size) {
  const ImageLayout layout = {buffer,   width,      height, stride,
                              scanline, hal_format, size};
  // The result is entered in no table here, so neither Free nor Deinit releases it. The caller has
  // to pass it to UnmapNativeImageBuffer while the library is open.
  return CallLibrary("MapNativeImageBuffer", &IonLibrary::MapNativeBuffer,
                     layout);
}

void UnmapNativeImageBuffer(void* native_buffer) {
  CallLibrary("UnmapNativeImageBuffer", &IonLibrary::UnmapNativeBuffer,
              native_buffer);
}

}  // namespace aion
