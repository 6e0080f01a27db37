/*
 * Reads and writes files through POSIX descriptors, each stream with one buffer. The reader keeps
 * a window of the file and its own position: moving the position reads nothing, and the next
 * access loads a window if the current one doesn't cover it. The writer collects bytes until the
 * buffer is full, or until sync(), seekp() or close() writes them out. Failures are thrown as
 * ert_Error or a derived kind, except in the writer's destructor, which warns.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Path.h"

FACE_NAMESPACE_BEGIN

namespace {

// Size of the reader's window and the writer's buffer, and so the most that can be peeked at once.
constexpr int64 kBufferSize = 16384;

// -1 if it has none.
int64 fileLength(int32 descriptorA) {
  struct stat status;
  // Pipes, devices and directories have no length that could be relied on, so they count as having
  // none.
  const bool isFile =
      fstat(descriptorA, &status) == 0 && S_ISREG(status.st_mode);
  return isFile ? status.st_size : -1;
}

bool isDirectory(int32 descriptorA) {
  struct stat status;
  return fstat(descriptorA, &status) == 0 && S_ISDIR(status.st_mode);
}

// Turns an errno value into the matching kind of error. Its messages name open(), the function the
// caller used.
[[noreturn]] void raiseOpenError(const std::string& fileA, int errorA) {
  constexpr char kFunction[] =
      "void esm_InFStream::open( const ert_String& fileA, esm_IOType ioTypeA )";
  const char* const file = fileA.c_str();
  switch (errorA) {
    case ENOENT:
      throw esm_NotFoundError("%s: (File '%s') File not found", kFunction,
                              file);
    case EACCES:
      throw esm_AccessError(
          "%s: (File '%s') Read permission denied or given path is directory",
          kFunction, file);
    case EMFILE:
      throw esm_HandleError(
          "%s: (File '%s') No more file handles available (too many open "
          "files)",
          kFunction, file);
    default:
      throw esm_Error("%s: could not open file '%s'", kFunction, file);
  }
}

}  // namespace

// A length of -1 makes length() ask the system at each call, so a file that grows is followed.
esm_InFStream::esm_InFStream(int32 descriptorA, esm_IOType ioTypeA)
    : descriptorE(descriptorA), lengthE(-1) {
  setIOType(ioTypeA);
}

void esm_InFStream::open(const std::string& fileA, esm_IOType ioTypeA) {
  // Lets a stream be opened again, and leaves it closed if this attempt fails.
  close();
  const std::string fileName = esm_toSlashes(fileA);
  // A pipe is refused below; without O_NONBLOCK, it would first be waited for.
  descriptorE = ::open(fileName.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (!isOpen()) raiseOpenError(fileA, errno);
  // Set before the checks below, so that the close() there gives the descriptor back.
  ownsDescriptorE = true;
  lengthE = fileLength(descriptorE);
  if (lengthE < 0) {
    // A directory can be opened for reading, so it is recognized only here and gets the error
    // whose text mentions it. Pipes and the like get the general one.
    const int error = isDirectory(descriptorE) ? EACCES : EINVAL;
    close();
    raiseOpenError(fileA, error);
  }
  fileNameE = fileName;
  directoryE = esm_directory(fileName);
  // A bare file name lies in the current directory; directory() would otherwise give null for an
  // open file.
  if (directoryE.empty()) directoryE = ".";
  setIOType(ioTypeA);
}

void esm_InFStream::close() {
  if (ownsDescriptorE) ::close(descriptorE);
  descriptorE = -1;
  ownsDescriptorE = false;
  fileNameE.clear();
  directoryE.clear();
  // Zero and not -1: a closed stream then has length 0 and length() doesn't ask for a descriptor
  // that is gone.
  lengthE = 0;
  positionE = 0;
  windowE.clear();
}

int64 esm_InFStream::length() const {
  if (lengthE >= 0) return lengthE;
  const int64 length = fileLength(descriptorE);
  if (length < 0) {
    throw esm_Error(
        "int64 esm_InFStream::length() const: descriptor '%i' is no file",
        descriptorE);
  }
  return length;
}

const char* esm_InFStream::fileName() const {
  return fileNameE.empty() ? nullptr : fileNameE.c_str();
}

const char* esm_InFStream::directory() const {
  return directoryE.empty() ? nullptr : directoryE.c_str();
}

bool esm_InFStream::load() {
  // The window starts at the position itself. In a file of 20000 bytes, the first holds 16384 and
  // the one from there 3616. At or beyond the end nothing is loaded.
  const int64 size = std::min(kBufferSize, length() - positionE);
  if (size <= 0) return false;
  windowStartE = positionE;
  windowE.resize(size);
  int64 loaded = 0;
  while (loaded < size) {
    // pread takes the offset as an argument and leaves the descriptor's own one alone. It may
    // deliver less than asked for, hence the loop.
    const ssize_t count = pread(descriptorE, windowE.data() + loaded,
                                size - loaded, windowStartE + loaded);
    if (count < 0 && errno == EINTR) continue;
    // No bytes before the expected size means that the file has become shorter. The window is
    // dropped so that its unfilled part is never read as data.
    if (count <= 0) {
      windowE.clear();
      throw ert_Error(
          "bool esm_InFStream::setBuffer( int64 bufOffsetA, int64 bufIndexA, "
          "int64 bufSizeA ): file is inconsistent");
    }
    loaded += count;
  }
  return true;
}

bool esm_InFStream::eof() const { return !isLoaded() && positionE >= length(); }

uint8 esm_InFStream::_get() {
  // A 0 also stands for the end of the file; eof() tells it from a zero byte.
  if (!isLoaded() && !load()) return 0;
  return windowE[positionE++ - windowStartE];
}

uint8 esm_InFStream::_peek() {
  if (!isLoaded() && !load()) return 0;
  return windowE[positionE - windowStartE];
}

// Ignores the byte and steps back in the file, which still holds it. At the start of an open file
// that isn't empty, the position stays.
void esm_InFStream::_putBack(uint8) {
  if (positionE > 0) {
    --positionE;
  } else if (!isOpen()) {
    throw ert_Error(
        "void esm_InFStream::_putBack( uint8 /*byteA*/ ): file is closed");
  } else if (length() == 0) {
    throw ert_Error(
        "void esm_InFStream::_putBack( uint8 /*byteA*/ ): file length is zero");
  }
}

int64 esm_InFStream::_read(void* bufA, int64 sizeA) {
  uint8* const buf = static_cast<uint8*>(bufA);
  int64 copied = 0;
  // Goes on from window to window. The result is smaller than sizeA where the file ends first.
  while (copied < sizeA && (isLoaded() || load())) {
    const int64 index = positionE - windowStartE;
    const int64 size = std::min<int64>(sizeA - copied, windowE.size() - index);
    std::memcpy(buf + copied, windowE.data() + index, size);
    copied += size;
    positionE += size;
  }
  return copied;
}

int64 esm_InFStream::_peek(void* bufA, int64 sizeA) {
  if (sizeA > kBufferSize) {
    throw ert_Error(
        "int64 esm_InFStream::_peek( void* bufA, int64 sizeA ): sizeA '%lli' "
        "is larger than buffer size '%lli'",
        sizeA, kBufferSize);
  }
  const int64 size = _read(bufA, sizeA);
  // Steps back by what was really read, which may be less than sizeA. If the read went on to a
  // later window, the next access loads again.
  positionE -= size;
  return size;
}

int64 esm_InFStream::seekg(int64 indexA, int32 seekTypeA) {
  // Indexed by seekTypeA, which must be 0 for the start, 1 for the position or 2 for the end.
  // length() is called for all three, so a descriptor that is no file raises here in any case.
  const int64 starts[] = {0, positionE, length()};
  // Stops at the start but not at the end: from beyond it, reads deliver nothing and eof() is
  // true.
  return positionE = std::max<int64>(starts[seekTypeA] + indexA, 0);
}

esm_OutFStream::esm_OutFStream(int32 descriptorA, esm_IOType ioTypeA)
    : descriptorE(descriptorA) {
  bufferE.reserve(kBufferSize);
  setIOType(ioTypeA);
}

esm_OutFStream::~esm_OutFStream() {
  // An exception that left a destructor would end the program. Who needs to know of a failed write
  // calls close() first.
  try {
    close();
  } catch (const ert_Error& error) {
    ert_warn("%s", error.text());
  }
}

// Writes the rest out and forgets the descriptor without closing it; that is left to whoever
// opened it. If writing fails, the stream stays open.
void esm_OutFStream::close() {
  sync();
  descriptorE = -1;
}

void esm_OutFStream::sync() {
  std::vector<uint8> buffer;
  // Emptied before writing: after a failure the bytes are lost, and a later sync(), such as the
  // destructor's, doesn't write them a second time.
  buffer.swap(bufferE);
  bufferE.reserve(kBufferSize);
  size_t written = 0;
  while (written < buffer.size()) {
    const ssize_t count =
        ::write(descriptorE, buffer.data() + written, buffer.size() - written);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) {
      throw esm_Error(
          "void esm_OutFStream::sync(): could not write to file: %s",
          std::strerror(errno));
    }
    // write() may take only a part. Counting each part keeps bufferStartE, the file position of
    // the buffer's first byte, right even if a later part fails.
    written += count;
    bufferStartE += count;
    lengthE = std::max(lengthE, bufferStartE);
  }
}

bool esm_OutFStream::_put(uint8 byteA) {
  if (!isOpen()) {
    throw ert_Error("bool esm_OutFStream::_put( uint8 byteA ): file is closed");
  }
  if (static_cast<int64>(bufferE.size()) == kBufferSize) sync();
  bufferE.push_back(byteA);
  return true;
}

int64 esm_OutFStream::_write(const void* bufA, int64 sizeA) {
  if (!isOpen()) {
    throw ert_Error(
        "int64 esm_OutFStream::_write( const void* bufA, int64 sizeA ): file "
        "is closed");
  }
  const uint8* from = static_cast<const uint8*>(bufA);
  const uint8* const end = from + sizeA;
  // Cuts the data into pieces that fit. Of 20000 bytes for an empty buffer, 16384 fill it and are
  // written out when the next piece comes; 3616 stay.
  while (from != end) {
    if (static_cast<int64>(bufferE.size()) == kBufferSize) sync();
    const int64 space = kBufferSize - static_cast<int64>(bufferE.size());
    const uint8* const next = from + std::min<int64>(space, end - from);
    bufferE.insert(bufferE.end(), from, next);
    from = next;
  }
  return sizeA;
}

// Positions and lengths are offered for binary streams only.
void esm_OutFStream::checkBinary(const char* functionA) const {
  if (!isText()) return;
  throw ert_NotImplementedError("%s: function is not available in ascii mode",
                                functionA);
}

int64 esm_OutFStream::tellp() const {
  checkBinary("int64 esm_OutFStream::tell()");
  return bufferStartE + static_cast<int64>(bufferE.size());
}

int64 esm_OutFStream::length() const {
  checkBinary("int64 esm_OutFStream::length()");
  // After a seek back the position is no longer the end: with 100 bytes written, a seek to 10 and
  // 5 more, tellp() is 15 and the length 100.
  return std::max(tellp(), lengthE);
}

int64 esm_OutFStream::seekp(int64 indexA, int32 seekTypeA) {
  checkBinary("int64 esm_OutFStream::seek( int64 indexA, int32 seekTypeA )");
  const int64 starts[] = {0, tellp(), length()};
  const int64 index = starts[seekTypeA] + indexA;
  // The end itself is allowed, to go on appending; beyond it a gap would arise.
  if (index < 0 || index > length()) {
    throw esm_BoundsError(
        "void esm_OutFStream::setBuffer( int64 indexA ): attempt to set write "
        "index '%lli' beyond file boundaries [0,%lli]",
        index, length());
  }
  // Must come before lseek, or the buffered bytes would land at the new position.
  sync();
  if (lseek(descriptorE, index, SEEK_SET) != index) {
    throw esm_Error(
        "void esm_OutFStream::setBuffer( int64 indexA ): could not set write "
        "pointer");
  }
  return bufferStartE = index;
}

esm_InStreamPtr esm_openInStream(const std::string& fileA, esm_IOType ioTypeA) {
  auto* const stream = new esm_InFStream;
  esm_InStreamPtr ptr;
  // Gives the stream an owner before open(), which may throw.
  ptr.adopt(stream);
  stream->open(fileA, ioTypeA);
  return ptr;
}

FACE_NAMESPACE_END
