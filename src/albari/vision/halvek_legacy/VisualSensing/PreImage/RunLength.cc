/*
 * Packs bytes by replacing runs of equal ones, and unpacks them again. Packed data holds the size
 * in four bytes, the escape byte, the body and a sum of the unpacked bytes in four more. The
 * decoder trusts none of it: it checks the bounds before each step and the sum at the end.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/RunLength.h"

#include <array>

#include "albari/vision/halvek_legacy/VisualSensing/PreImage/ByteForm.h"

FACE_NAMESPACE_BEGIN

namespace {

// The length less one has to fit in a byte.
constexpr int32 kMaxRun = 256;
constexpr int32 kHeaderSize = 5;
constexpr int32 kSumSize = 4;

// The escape byte announces a run: its length less one, and what repeats.
uint8 rarestByte(const ebs_ByteArr& arrA) {
  std::array<int32, 256> counts = {};
  for (const uint8 byte : arrA) ++counts[byte];
  // Among equal counts the lowest byte wins, so empty input gives 0.
  return static_cast<uint8>(std::min_element(counts.begin(), counts.end()) -
                            counts.begin());
}

[[noreturn]] void raiseDecodingError(const char* reasonA) {
  throw ert_Error(
      "void vpi_rlDecode( const ebs_ByteArr& inA, ebs_ByteArr& outA ):\n%s",
      reasonA);
}

[[noreturn]] void raiseCorrupt() {
  raiseDecodingError("decoding error (input maybe corrupt)");
}

}  // namespace

ebs_ByteArr vpi_rlEncode(const ebs_ByteArr& inA) {
  ebs_ByteArr out;
  vpi_appendBytes(static_cast<uint32>(inA.size()), out);
  const uint8 escape = rarestByte(inA);
  out.append(escape);
  for (const uint8* byte = inA.begin(); byte != inA.end();) {
    const uint8* const limit =
        byte + std::min<int64>(inA.end() - byte, kMaxRun);
    const uint8* const runEnd =
        std::find_if(byte, limit, [byte](uint8 b) { return b != *byte; });
    const int32 length = static_cast<int32>(runEnd - byte);
    // A run takes three bytes, so shorter ones stay as they are: five times 7 becomes escape, 4,
    // 7. The escape byte itself is written as a run even when single, or the decoder would take it
    // for an announcement.
    if (length >= 3 || *byte == escape) {
      out.append(escape);
      out.append(static_cast<uint8>(length - 1));
      out.append(*byte);
    } else {
      for (int32 i = 0; i < length; ++i) out.append(*byte);
    }
    byte = runEnd;
  }
  vpi_appendBytes(vpi_byteSum(inA), out);
  return out;
}

ebs_ByteArr vpi_rlDecode(const ebs_ByteArr& inA) {
  const int64 packedSize = int64{inA.size()} - kHeaderSize - kSumSize;
  if (packedSize < 0) raiseCorrupt();
  const int64 size = vpi_getBytes(inA.data);
  // No body byte can stand for more than 256 bytes, so a false size is refused before memory is
  // taken for it.
  if (size > packedSize * kMaxRun) raiseCorrupt();
  const uint8 escape = inA[kHeaderSize - 1];

  ebs_ByteArr out;
  out.size(static_cast<int32>(size), false);
  const uint8* in = inA.begin() + kHeaderSize;
  const uint8* const inEnd = inA.end() - kSumSize;
  for (uint8* byte = out.begin(); byte != out.end();) {
    if (in == inEnd) raiseCorrupt();
    if (*in != escape) {
      *byte++ = *in++;
      continue;
    }
    if (inEnd - in < 3) raiseCorrupt();
    const int32 length = in[1] + 1;
    if (length > out.end() - byte) raiseCorrupt();
    byte = std::fill_n(byte, length, in[2]);
    in += 3;
  }
  // The loop never moves past inEnd, so four bytes are left to read here.
  if (vpi_getBytes(in) != vpi_byteSum(out))
    raiseDecodingError("checksum error");
  return out;
}

FACE_NAMESPACE_END
