#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FSTREAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FSTREAM_H_

#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// Reads a file. Those that cannot be opened raise esm_NotFoundError,
// esm_AccessError, esm_HandleError or plain esm_Error.
class esm_InFStream : public esm_InStream {
 public:
  esm_InFStream() = default;
  esm_InFStream(const std::string& fileA, esm_IOType ioTypeA) {
    open(fileA, ioTypeA);
  }
  // Leaves the descriptor open in the end. Only files can be read, no pipes.
  esm_InFStream(int32 descriptorA, esm_IOType ioTypeA);
  ~esm_InFStream() override { close(); }

  void open(const std::string& fileA, esm_IOType ioTypeA);
  void close();

  using esm_InStream::_peek;
  bool eof() const override;
  uint8 _get() override;
  uint8 _peek() override;
  void _putBack(uint8 byteA) override;
  int64 _read(void* bufA, int64 sizeA) override;
  int64 _peek(void* bufA, int64 sizeA) override;
  bool isOpen() const override { return descriptorE >= 0; }
  int64 length() const override;
  const char* fileName() const override;
  const char* directory() const override;
  int32 fileDescriptor() const override { return descriptorE; }
  int64 seekg(int64 indexA, int32 seekTypeA) override;
  int64 tellg() const override { return positionE; }

 private:
  bool isLoaded() const {
    return positionE >= windowStartE &&
           positionE - windowStartE < static_cast<int64>(windowE.size());
  }
  // Gets the part of the file that begins here, unless the file ends here.
  bool load();

  int32 descriptorE = -1;
  bool ownsDescriptorE = false;
  std::string fileNameE;
  std::string directoryE;
  int64 lengthE = 0;  // When it was opened; -1 if it may still grow.
  int64 positionE = 0;
  int64 windowStartE = 0;
  std::vector<uint8> windowE;
};

// Writes to a descriptor and leaves it open in the end. Positions exist in
// binary forms only. What cannot be written raises, at the latest in sync().
class esm_OutFStream : public esm_OutStream {
 public:
  esm_OutFStream(int32 descriptorA, esm_IOType ioTypeA);
  ~esm_OutFStream() override;

  void close();
  int64 length() const;

  bool _put(uint8 byteA) override;
  int64 _write(const void* bufA, int64 sizeA) override;
  void sync() override;
  bool isOpen() const override { return descriptorE >= 0; }
  int32 fileDescriptor() const override { return descriptorE; }
  int64 seekp(int64 indexA, int32 seekTypeA) override;
  int64 tellp() const override;

 private:
  void checkBinary(const char* functionA) const;

  int32 descriptorE;
  std::vector<uint8> bufferE;
  int64 bufferStartE = 0;
  int64 lengthE = 0;
};

// Shared, and closed by the last holder.
using esm_InStreamPtr = ert_TmplPtr<esm_InStream>;
using esm_OutStreamPtr = ert_TmplPtr<esm_OutStream>;

esm_InStreamPtr esm_openInStream(const std::string& fileA, esm_IOType ioTypeA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FSTREAM_H_
