#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INSTREAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INSTREAM_H_

#include <string>
#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IOType.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Ptr.h"

FACE_NAMESPACE_BEGIN

// Where objects are read from, in the form in which they were written:
//
//   if (in.isText()) in.expect("size =");
//   arr.size(in.readCount(sizeof(float)), false);
//
// Text may hold blanks, line feeds and comments from '#' to the end of the line
// before every number and every expected token, but not inside. A missing
// number reads as 0 and leaves what stands there to the next read. Missing
// tokens and bytes raise a parse error that names the file and the line.
class esm_InStream : public ert_RefCounter {
 public:
  esm_IOType ioType() const { return ioTypeE; }
  bool isText() const { return ioTypeE == esm_IO_TEXT; }
  // Counts lines from here. esm_IO_DETECT finds the form out, by the name of
  // the file or its first bytes.
  void setIOType(esm_IOType ioTypeA);
  // Whether detection met the binary form of old files.
  bool isOldBinary() const { return isOldBinaryE; }

  // The end of the data gives 0, and stays the end.
  uint8 get();
  // Only what get() gave, and not what it gave at the end.
  void putBack(uint8 byteA);

  void skipSpaces() { skip(" \t", ""); }
  void skipBlanks() { skip(" \t\n\r", ""); }
  void skipBlanksAndComments() { skip(" \t\n\r", "#"); }
  void skip(const char* blanksA, const char* commentsA);
  // Up to the line feed.
  void skipLine();

  // Skip blanks and comments, then accept() and expect() take the token if it
  // is there, and lookAhead() only looks.
  bool accept(const char* tokenA);
  bool lookAhead(const char* tokenA);
  void expect(const char* tokenA);

  // Everything up to one of the delimiters, but at most so many characters.
  std::string readSymbol(int32 maxLengthA, const char* delimitersA);
  std::string peekSymbol(int32 maxLengthA, const char* delimitersA);

  void read(char& charA);  // In every form the next character.
  void read(bool& boolA);
  void read(int8& int8A);
  void read(uint8& uint8A);
  void read(int16& int16A);
  void read(uint16& uint16A);
  void read(int32& int32A);
  void read(uint32& uint32A);
  void read(int64& int64A);
  void read(float& floatA);
  void read(double& doubleA);
  // Exactly the next bytes, in every form.
  void readBlock(void* blockA, int64 sizeA);
  // How many elements follow, each of which takes so many bytes in binary form.
  // Raises unless there is enough data left, so that memory for them can be
  // allocated.
  int32 readCount(int64 elementSizeA);
  // How many bytes are left, for sizes that are more than a count.
  int64 remaining() const;

  // Values, and whatever has a read( esm_InStream& ).
  template <typename T>
  esm_InStream& operator>>(T& valueA) {
    if constexpr (std::is_arithmetic_v<T>) {
      read(valueA);
    } else {
      valueA.read(*this);
    }
    return *this;
  }

  [[noreturn, gnu::format(printf, 2, 3)]] void raiseParseError(
      const char* formatA, ...) const;

  // What streams provide. At the end _get() and _peek() give 0.
  virtual bool eof() const = 0;
  virtual uint8 _get() = 0;
  virtual uint8 _peek() = 0;
  virtual void _putBack(uint8 byteA) = 0;
  // Up to so many bytes. They tell how many there were.
  virtual int64 _read(void* bufA, int64 sizeA) = 0;
  virtual int64 _peek(void* bufA, int64 sizeA) = 0;
  virtual bool isOpen() const = 0;
  virtual int64 length() const = 0;
  virtual const char* fileName() const { return nullptr; }
  // Of the file, for the names of others that stand in it. Null if it has none.
  virtual const char* directory() const { return nullptr; }
  virtual int32 fileDescriptor() const { return 0; }
  // Counts from the start, the current position or the end: 0, 1 or 2.
  virtual int64 seekg(int64 indexA, int32 seekTypeA) = 0;
  virtual int64 tellg() const = 0;

 protected:
  esm_InStream() = default;
  esm_InStream(const esm_InStream&) = delete;
  esm_InStream& operator=(const esm_InStream&) = delete;

 private:
  struct Digits;

  esm_IOType detectIOType();
  bool readMinus();
  Digits readDigits();
  template <typename T>
  void readInteger(T& valueA, const char* typeA);
  template <typename T>
  void readBinary(T& valueA, const char* typeA);

  esm_IOType ioTypeE = esm_IO_DETECT;
  bool isOldBinaryE = false;
  int32 lineFeedsE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INSTREAM_H_
