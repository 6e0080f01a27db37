#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_NAMESPACE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_NAMESPACE_H_

// The face library is compiled twice from one source, with and without a
// namespace. Every file wraps its content in these two. No file may include
// headers of both builds: their include guards are the same.
#ifdef FACE_NAMESPACE
#define FACE_NAMESPACE_BEGIN namespace FACE_NAMESPACE {
#define FACE_NAMESPACE_END }
#else
#define FACE_NAMESPACE_BEGIN
#define FACE_NAMESPACE_END
#endif

FACE_NAMESPACE_BEGIN

using int8 = signed char;
using uint8 = unsigned char;
using int16 = short;
using uint16 = unsigned short;
using int32 = int;
using uint32 = unsigned int;
using int64 = long long;
using uint64 = unsigned long long;

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_NAMESPACE_H_
