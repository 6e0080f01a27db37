/*
 * Declares the records and a set of function pointers, which LoadLibrary fills from a shared
 * library opened at run time. LoadLibrary must run before any of the pointers is called, as they
 * are null until then. Everything is static, so a source file that includes this has its own set
 * of pointers. A library that cannot be opened, or that lacks one of the functions, ends the
 * program with status 1.
 */
#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_C_HOST_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_C_HOST_H_

// What a camera host in plain C knows of the finished library: its eleven
// functions and the layout of two records. For test programs of one file each,
// which define _GNU_SOURCE first.

#include <dlfcn.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

struct FrameDimension {
  const char* port_name;
  size_t port_name_length;
  int32_t width;
  int32_t height;
};

struct Frame {
  uint8_t initialized;
  uint32_t hal_format;
  uint32_t texture_id;
  uint8_t* buffer;
  uint32_t num_planes;
  uint32_t width[4];
  uint32_t height[4];
  uint32_t stride[4];
  uint32_t scanline[4];
  uint8_t* base_ptr[4];
};

// Checked only where pointers have 4 bytes: 4 + 4 + 4 + 4 = 16.
_Static_assert(sizeof(void*) != 4 || sizeof(struct FrameDimension) == 16,
               "phones have this layout");
// With 4-byte pointers, the first byte is padded to 4, four more fields bring that to 20, four
// arrays of 16 make 84 and the last pointers 100. Adding or reordering fields breaks the match
// with the library.
_Static_assert(sizeof(void*) != 4 || sizeof(struct Frame) == 100,
               "phones have this layout");

static void* (*Create)(int32_t type);
static void (*Destroy)(void* node);
static void (*SetupFrameDimension)(void* node, const struct FrameDimension*,
                                   uint32_t count);
static void (*CallProcessFrame)(void* node, int64_t id);
static int32_t (*Send)(void* node, uint32_t tag, int32_t type, uint32_t count,
                       uint32_t offset, int64_t id, const void* data);
static int32_t (*Receive)(void* node, uint32_t tag, int32_t type,
                          uint32_t count, uint32_t offset, int64_t id,
                          void* data);
static int32_t (*SetProperty)(void* node, const char* name, int32_t type,
                              uint32_t count, uint32_t offset,
                              const void* data);
static int32_t (*GetProperty)(void* node, const char* name, int32_t type,
                              uint32_t count, uint32_t offset, void* data);
static int32_t (*BindFrame)(void* node, const char* port, int64_t id,
                            struct Frame* frame);
static int32_t (*GetFrame)(void* node, const char* port, int64_t id,
                           struct Frame* frame);
static int32_t (*InitStatic)(int32_t type);

static void LoadLibrary(const char* path) {
  // RTLD_NOW makes unresolved symbols fail here and not at a later call. The handle is never
  // closed, so the pointers stay valid until the program ends.
  void* const library = dlopen(path, RTLD_NOW | RTLD_LOCAL);
  if (library == NULL) {
    printf("%s\n", dlerror());
    exit(1);
  }
  // Pairs each exported name with the address of the pointer variable that receives it. The
  // signatures are not checked, so each must agree with the library's.
  const struct {
    const char* name;
    void* function;
  } functions[] = {{"QuillNodeInitStatic", &InitStatic},
                   {"QuillNodeCreate", &Create},
                   {"QuillNodeDestroy", &Destroy},
                   {"QuillNodeHALSetupFrameDimension", &SetupFrameDimension},
                   {"QuillNodeHALCallProcessFrame", &CallProcessFrame},
                   {"SendDataToQuillNode", &Send},
                   {"ReceiveDataFromQuillNode", &Receive},
                   {"QuillNodeSetProperty", &SetProperty},
                   {"QuillNodeGetProperty", &GetProperty},
                   {"QuillNodeBindFrame", &BindFrame},
                   {"QuillNodeGetFrame", &GetFrame}};
  for (size_t i = 0; i < sizeof(functions) / sizeof(functions[0]); ++i) {
    // Finds a symbol only under this version name, which also tests how the library exports it.
    // dlvsym is a GNU extension, hence _GNU_SOURCE.
    void* const found = dlvsym(library, functions[i].name, "VERS_1.0");
    if (found == NULL) {
      printf("%s\n", dlerror());
      exit(1);
    }
    // Standard C has no conversion from an object pointer to a function pointer, so the bytes are
    // copied.
    memcpy(functions[i].function, &found, sizeof(found));
  }
}

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_C_HOST_H_
