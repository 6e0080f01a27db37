/*
 * Implements streams over memory: one walks through a block with a position, the other appends to
 * a string. Both raise when single bytes are requested or put while closed. At the end of the
 * input single bytes come back as 0, and blocks come back shorter than requested.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"

#include <algorithm>
#include <cstring>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

void esm_InMemStream::open(const void* blockA, int64 sizeA,
                           esm_IOType ioTypeA) {
  // Refused even for size 0, because a null block is what marks the stream as closed.
  if (blockA == nullptr) {
    throw ert_Error(
        "bool esm_InMemStream::open( const void* blockA, int64 sizeA, "
        "esm_IOType ioTypeA  ): blockA is NULL");
  }
  blockE = static_cast<const uint8*>(blockA);
  sizeE = sizeA;
  positionE = 0;
  setIOType(ioTypeA);
}

void esm_InMemStream::close() {
  blockE = nullptr;
  sizeE = 0;
  positionE = 0;
}

uint8 esm_InMemStream::_get() {
  // A closed stream has size 0 and so counts as at its end, which keeps the check for it off the
  // usual path. The 0 returned at the end looks like a stored 0; only eof() tells them apart.
  if (!eof()) return blockE[positionE++];
  if (!isOpen()) {
    throw ert_Error("uint8 esm_InMemStream::_get(): stream is closed");
  }
  return 0;
}

uint8 esm_InMemStream::_peek() {
  if (!eof()) return blockE[positionE];
  if (!isOpen()) {
    throw ert_Error("uint8 esm_InMemStream::_peek(): stream is closed");
  }
  return 0;
}

// The block is read-only, so the byte is ignored and only the position moves.
void esm_InMemStream::_putBack(uint8) {
  if (positionE > 0) --positionE;
}

int64 esm_InMemStream::_read(void* bufA, int64 sizeA) {
  const int64 size = _peek(bufA, sizeA);
  positionE += size;
  return size;
}

int64 esm_InMemStream::_peek(void* bufA, int64 sizeA) {
  const int64 size = std::min(sizeA, sizeE - positionE);
  // With 10 bytes and position 8, a request for 5 gives 2. A position of 12 makes the difference
  // -2, which must not reach std::memcpy.
  if (size <= 0) return 0;
  std::memcpy(bufA, blockE + positionE, size);
  return size;
}

int64 esm_InMemStream::seekg(int64 indexA, int32 seekTypeA) {
  // Indexed by seekTypeA, which has to be 0 for the start, 1 for the current position or 2 for the
  // end. Of 10 bytes, type 2 with -3 gives 7.
  const int64 starts[] = {0, positionE, sizeE};
  return positionE = std::max<int64>(starts[seekTypeA] + indexA, 0);
}

void esm_OutMemStream::open(esm_IOType ioTypeA) {
  dataE.clear();
  isOpenE = true;
  setIOType(ioTypeA);
}

void esm_OutMemStream::close() {
  // The contents go as well, so they have to be fetched before closing.
  dataE.clear();
  isOpenE = false;
}

bool esm_OutMemStream::_put(uint8 byteA) {
  if (!isOpen()) {
    throw ert_Error(
        "bool esm_OutMemStream::_put( uint8 byteA ): stream is closed");
  }
  dataE += static_cast<char>(byteA);
  return true;
}

int64 esm_OutMemStream::_write(const void* bufA, int64 sizeA) {
  if (!isOpen()) {
    throw ert_Error(
        "int64 esm_OutMemStream::_write( const void* bufA, int64 sizeA ): "
        "stream is closed");
  }
  // The explicit size lets zero bytes through.
  dataE.append(static_cast<const char*>(bufA), sizeA);
  return sizeA;
}

int64 esm_OutMemStream::seekp(int64, int32) {
  throw ert_NotImplementedError(
      "int64 esm_OutMemStream::seekp( int64, int32 ): the function is not "
      "available for output memory stream");
}

FACE_NAMESPACE_END
