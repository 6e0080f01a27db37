/*
 * Declares an input stream over memory that it does not own and an output stream that owns a
 * growing buffer. Each can be opened again with other data or another type. What the output stream
 * holds can be given to the input stream through data() and length(), as long as it is neither
 * changed nor closed meanwhile.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_MEMSTREAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_MEMSTREAM_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// Reads a block of the caller's memory, which has to stay.
class esm_InMemStream : public esm_InStream {
 public:
  esm_InMemStream() = default;
  esm_InMemStream(const void* blockA, int64 sizeA, esm_IOType ioTypeA) {
    open(blockA, sizeA, ioTypeA);
  }

  void open(const void* blockA, int64 sizeA, esm_IOType ioTypeA);
  void close();

  using esm_InStream::_peek;
  // Not a test for equality, as seekg() may go beyond the end.
  bool eof() const override { return positionE >= sizeE; }
  uint8 _get() override;
  uint8 _peek() override;
  void _putBack(uint8 byteA) override;
  int64 _read(void* bufA, int64 sizeA) override;
  int64 _peek(void* bufA, int64 sizeA) override;
  bool isOpen() const override { return blockE != nullptr; }
  int64 length() const override { return sizeE; }
  int64 seekg(int64 indexA, int32 seekTypeA) override;
  int64 tellg() const override { return positionE; }

 private:
  // Not owned, and null exactly while the stream is closed.
  const uint8* blockE = nullptr;
  int64 sizeE = 0;
  // Never negative, but possibly greater than sizeE.
  int64 positionE = 0;
};

// Keeps what is written, however much it is.
class esm_OutMemStream : public esm_OutStream {
 public:
  explicit esm_OutMemStream(esm_IOType ioTypeA) { open(ioTypeA); }

  void open(esm_IOType ioTypeA);
  void close();
  // What was written so far. Valid until more is written.
  const void* data() const { return dataE.data(); }
  int64 length() const { return static_cast<int64>(dataE.size()); }

  bool _put(uint8 byteA) override;
  int64 _write(const void* bufA, int64 sizeA) override;
  bool isOpen() const override { return isOpenE; }
  int64 seekp(int64 indexA, int32 seekTypeA) override;
  // Writing only appends, so the position is the length.
  int64 tellp() const override { return length(); }

 private:
  std::string dataE;
  // Needed because an empty dataE does not show whether the stream is open.
  bool isOpenE = false;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_MEMSTREAM_H_
