/*
 * Queues carriers that come in and hands them out in the order of their arrival. inProcess() fills
 * the back of the queue while there is room, and outProcess() moves the front into outCarrierE,
 * whose top flag tells whether there was one. Changing the maximum size empties the queue, which
 * assignment and reading have to allow for.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/DataChannel.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"

FACE_NAMESPACE_BEGIN

epi_DataChannel& epi_DataChannel::operator=(const epi_DataChannel& channelA) {
  if (this == &channelA) return *this;
  epi_Module::operator=(channelA);
  suppressCopy = false;
  // Set directly, since a full source may even hold more than its maximum after an assignment.
  maxSizeE = channelA.maxSizeE;
  queueE.clear();
  for (const epi_CommonDCR& carrier : channelA.queueE) {
    queueE.emplace_back().copy(carrier);
  }
  return *this;
}

ebs_Object& epi_DataChannel::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<epi_DataChannel>(objectA);
}

esm_OutStream& epi_DataChannel::write(esm_OutStream& outA) const {
  epi_Module::write(outA);
  if (outA.isText()) {
    outA << "max buffer size = " << maxSizeE
         << "\nbuffer size =     " << bufferSize()
         << "\nsuppress copy =   " << suppressCopy << "\n";
  } else {
    outA << maxSizeE << bufferSize() << suppressCopy;
  }
  for (const epi_CommonDCR& carrier : queueE) outA << carrier;
  return outA;
}

esm_InStream& epi_DataChannel::read(esm_InStream& inA) {
  epi_Module::read(inA);
  int32 maxSize;
  int32 size;
  ebs_readField(inA, "max buffer size =", maxSize);
  ebs_readField(inA, "buffer size =", size);
  ebs_readField(inA, "suppress copy =", suppressCopy);
  // maxBufferSize() returns early if the size stays the same, so what was queued has to go first.
  clearBuffer();
  maxBufferSize(maxSize);
  for (int32 i = 0; i < size; ++i) {
    epi_CommonDCR carrier;
    inA >> carrier;
    // Carriers beyond the maximum are still read, or the stream would stop in the middle of them.
    if (!isFull()) queueE.push_back(carrier);
  }
  return inA;
}

void epi_DataChannel::free() {
  maxSizeE = 0;
  queueE.clear();
  suppressCopy = false;
}

void epi_DataChannel::maxBufferSize(int32 sizeA) {
  if (sizeA < 0) {
    throw ert_Error(
        "void epi_DataChannel::maxBufferSize( int32 sizeA ): sizeA = %i < 0",
        sizeA);
  }
  if (sizeA == maxSizeE) return;
  maxSizeE = sizeA;
  queueE.clear();
}

const epi_CommonDCR& epi_DataChannel::operator[](int32 indexA) const {
  if (indexA < 0 || indexA >= bufferSize()) {
    throw ert_RangeError(
        "epi_CommonDCR epi_DataChannel::operator[]( int32 indexA ) const: "
        "indexA = '%i' is out of range [0,%i]",
        indexA, bufferSize() - 1);
  }
  return queueE[indexA];
}

void epi_DataChannel::inProcess() {
  if (isFull()) return;
  epi_CommonDCR& carrier = workingCarrier();
  if (suppressCopy) {
    queueE.push_back(carrier);
    // The queued carrier keeps the shared entries.
    carrier.free();
  } else {
    queueE.emplace_back().copy(carrier);
  }
}

void epi_DataChannel::outProcess() {
  // With an empty queue the carrier handed out before stays, but no longer counts as approved.
  outCarrierE.setTopFlag(false);
  if (isEmpty()) return;
  outCarrierE = queueE.front();
  outCarrierE.setTopFlag(true);
  queueE.pop_front();
}

FACE_NAMESPACE_END
