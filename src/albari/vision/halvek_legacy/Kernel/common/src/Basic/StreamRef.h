/*
 * Lets a stream object be used before its real stream exists and be redirected later. Reading,
 * writing and seeking go through target(), which gives the stream behind ptr or raises with the
 * signature of the caller. Questions about the state or the file need no stream and have an answer
 * for the empty case. Assigning one reference to another shares the stream, so both then read or
 * write at the same position. The global references at the end need esm_connectStandardStreams()
 * before their first input or output.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STREAMREF_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STREAMREF_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"

FACE_NAMESPACE_BEGIN

// Streams that pass everything on to another one, which copies share. Until
// they have one, every use raises.

class esm_InStreamRef : public esm_InStream {
 public:
  // Assignment hands on ptr alone, so this setting stays with the object when it gets another
  // stream.
  esm_InStreamRef() { setIOType(esm_IO_TEXT); }
  esm_InStreamRef& operator=(const esm_InStreamRef& refA) {
    ptr = refA.ptr;
    return *this;
  }

  using esm_InStream::_peek;
  // The signature passed to target() appears only in the error message. It is plain text, so it
  // has to be changed by hand along with the method.
  bool eof() const override {
    return target("bool esm_InStreamRef::eof()").eof();
  }
  uint8 _get() override {
    return target("uint8 esm_InStreamRef::_get()")._get();
  }
  uint8 _peek() override {
    return target("uint8 esm_InStreamRef::_peek()")._peek();
  }
  // The byte goes back to the shared stream, so another reference to that stream can be the one
  // that reads it again.
  void _putBack(uint8 byteA) override {
    target("void esm_InStreamRef::_putBack( uint8 byteA )")._putBack(byteA);
  }
  int64 _read(void* bufA, int64 sizeA) override {
    return target("int64 esm_InStreamRef::_read( void* bufA, int64 sizeA )")
        ._read(bufA, sizeA);
  }
  int64 _peek(void* bufA, int64 sizeA) override {
    return target("int64 esm_InStreamRef::_peek( void* bufA, int64 sizeA )")
        ._peek(bufA, sizeA);
  }
  // Does not use target(), so callers can ask for a stream without risking an exception.
  bool isOpen() const override { return ptr && ptr->isOpen(); }
  int64 length() const override {
    return target("int64 esm_InStreamRef::length()").length();
  }
  // Null without a stream, so callers have to check before they use the text. The same holds for
  // directory().
  const char* fileName() const override {
    return ptr ? ptr->fileName() : nullptr;
  }
  const char* directory() const override {
    return ptr ? ptr->directory() : nullptr;
  }
  // -1, which is no valid descriptor, if there is no stream.
  int32 fileDescriptor() const override {
    return ptr ? ptr->fileDescriptor() : -1;
  }
  int64 seekg(int64 indexA, int32 seekTypeA) override {
    return target(
               "int64 esm_InStreamRef::seekg( int64 indexA, int32 seekTypeA )")
        .seekg(indexA, seekTypeA);
  }
  int64 tellg() const override {
    return target("int64 esm_InStreamRef::tellg()").tellg();
  }

  // Public, so that a stream can be attached from outside, as esm_connectStandardStreams() does.
  esm_InStreamPtr ptr;

 private:
  // Const, yet gives a stream that can be changed, since eof(), length() and tellg() are const and
  // need it too.
  esm_InStream& target(const char* functionA) const;
};

class esm_OutStreamRef : public esm_OutStream {
 public:
  esm_OutStreamRef() = default;
  // Redirects this reference only. Others that shared the former stream keep it.
  esm_OutStreamRef& operator=(const esm_OutStreamRef& refA) {
    ptr = refA.ptr;
    return *this;
  }

  bool _put(uint8 byteA) override {
    return target("bool esm_OutStreamRef::_put( uint8 byteA )")._put(byteA);
  }
  int64 _write(const void* bufA, int64 sizeA) override {
    return target(
               "int64 esm_OutStreamRef::_write( const void* bufA, int64 sizeA "
               ")")
        ._write(bufA, sizeA);
  }
  // Raises without a stream, like writing, instead of doing nothing.
  void sync() override { target("void esm_OutStreamRef::sync()").sync(); }
  bool isOpen() const override { return ptr && ptr->isOpen(); }
  const char* fileName() const override {
    return ptr ? ptr->fileName() : nullptr;
  }
  const char* directory() const override {
    return ptr ? ptr->directory() : nullptr;
  }
  int32 fileDescriptor() const override {
    return ptr ? ptr->fileDescriptor() : -1;
  }
  // Moves the position for every reference that shares the stream.
  int64 seekp(int64 indexA, int32 seekTypeA) override {
    return target(
               "int64 esm_OutStreamRef::seekp( int64 indexA, int32 seekTypeA )")
        .seekp(indexA, seekTypeA);
  }
  int64 tellp() const override {
    return target("int64 esm_OutStreamRef::tellp()").tellp();
  }

  esm_OutStreamPtr ptr;

 private:
  esm_OutStream& target(const char* functionA) const;
};

// The standard streams of this build, once ebs_initLib() has connected them.
// Messages for developers go to esm_log, which is esm_out unless somebody
// changes it.
extern esm_OutStreamRef esm_out;
extern esm_OutStreamRef esm_err;
// A reference of its own: giving esm_out another stream by assignment later does not redirect
// esm_log.
extern esm_OutStreamRef esm_log;
extern esm_InStreamRef esm_in;

void esm_connectStandardStreams();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STREAMREF_H_
