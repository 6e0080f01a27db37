#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OUTSTREAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OUTSTREAM_H_

#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IOType.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Ptr.h"

FACE_NAMESPACE_BEGIN

// Where objects are written to, as text or in binary form:
//
//   out << "size = " << size;   // Text "size = 3".
//
// Numbers become text of up to six significant digits, or their bytes. Nothing
// is put between them; classes write their own blanks and labels, in text form
// only. Whatever cannot be written raises.
class esm_OutStream : public ert_RefCounter {
 public:
  esm_IOType ioType() const { return ioTypeE; }
  bool isText() const { return ioTypeE == esm_IO_TEXT; }
  // Starts at the margin again.
  void setIOType(esm_IOType ioTypeA);

  // In text form, each line begins with a tab for every level of indentation.
  void indent() { ++indentationE; }
  void unindent() { --indentationE; }

  void put(uint8 byteA);
  void endl();
  void write(const char* stringA);
  void write(char charA);  // In every form the character itself.
  void write(bool boolA);
  void write(int8 int8A);
  void write(uint8 uint8A);
  void write(int16 int16A);
  void write(uint16 uint16A);
  void write(int32 int32A);
  void write(uint32 uint32A);
  void write(int64 int64A);
  void write(float floatA);
  void write(double doubleA);
  void writeHex(uint32 uint32A);
  // The bytes themselves, in every form.
  void writeBlock(const void* blockA, int64 sizeA);

  esm_OutStream& operator<<(const char* stringA) {
    write(stringA);
    return *this;
  }
  // Values, and whatever has a write( esm_OutStream& ).
  template <typename T>
  esm_OutStream& operator<<(const T& valueA) {
    if constexpr (std::is_arithmetic_v<T>) {
      write(valueA);
    } else {
      valueA.write(*this);
    }
    return *this;
  }

  // What streams provide. _put and _write tell what the device took.
  virtual bool _put(uint8 byteA) = 0;
  virtual int64 _write(const void* bufA, int64 sizeA);
  virtual void sync() {}
  virtual bool isOpen() const = 0;
  virtual const char* fileName() const { return nullptr; }
  virtual const char* directory() const { return nullptr; }
  virtual int32 fileDescriptor() const { return 0; }
  // Counts from the start, the current position or the end: 0, 1 or 2.
  virtual int64 seekp(int64 indexA, int32 seekTypeA) = 0;
  virtual int64 tellp() const = 0;

 protected:
  esm_OutStream() = default;
  esm_OutStream(const esm_OutStream&) = delete;
  esm_OutStream& operator=(const esm_OutStream&) = delete;

 private:
  bool tryPut(uint8 byteA);
  template <typename T>
  void writeNumber(T valueA, const char* formatA, const char* typeA);

  esm_IOType ioTypeE = esm_IO_TEXT;
  int32 indentationE = 0;
  bool atLineStartE = true;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OUTSTREAM_H_
