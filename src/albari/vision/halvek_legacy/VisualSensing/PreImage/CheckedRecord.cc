/*
 * Frames a block of bytes with its length in front and its byte sum behind, and checks that sum on
 * reading.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/CheckedRecord.h"

#include "albari/vision/halvek_legacy/VisualSensing/PreImage/ByteForm.h"

FACE_NAMESPACE_BEGIN

void vpi_writeBlock(esm_OutStream& outA, const esm_OutMemStream& blockA) {
  const auto* const bytes = static_cast<const uint8*>(blockA.data());
  outA << static_cast<int32>(blockA.length());
  outA.writeBlock(bytes, blockA.length());
  outA << vpi_byteSum(bytes, bytes + blockA.length());
}

ebs_ByteArr vpi_readBlock(esm_InStream& inA, const ebs_ClassId& cidA) {
  ebs_ByteArr block;
  block.size(inA.readCount(1), false);
  inA.readBlock(block.data, block.size());
  uint32 sum;
  inA >> sum;
  // Raises before the block is handed out, so vpi_TmplCheckedRecord::read takes no fields from a
  // block whose sum is wrong.
  if (sum != vpi_byteSum(block.begin(), block.end())) {
    throw ert_Error(
        "esm_InStream& %s::read( esm_InStream& inA ):\nchecksum test failed",
        cidA.name);
  }
  return block;
}

FACE_NAMESPACE_END
