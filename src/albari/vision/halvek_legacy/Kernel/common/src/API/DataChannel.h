#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_DATACHANNEL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_DATACHANNEL_H_

#include <deque>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"

FACE_NAMESPACE_BEGIN

// Holds carriers between two steps: in() queues one, out() hands out the oldest
// as approved. A full channel, as every new one is, drops what comes in.
class epi_DataChannel : public epi_Module {
 public:
  FACE_CLASS_ID(epi_DataChannel)

  epi_DataChannel() = default;
  epi_DataChannel(const epi_DataChannel& channelA) : epi_DataChannel() {
    *this = channelA;
  }

  // Copies what is queued, but not suppressCopy.
  epi_DataChannel& operator=(const epi_DataChannel& channelA);
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  int32 maxBufferSize() const { return maxSizeE; }
  // Another size drops what is queued.
  void maxBufferSize(int32 sizeA);
  int32 bufferSize() const { return static_cast<int32>(queueE.size()); }
  bool isFull() const { return bufferSize() >= maxSizeE; }
  bool isEmpty() const { return queueE.empty(); }
  void clearBuffer() { queueE.clear(); }
  // 0 is the oldest. Raises if there is none.
  const epi_CommonDCR& operator[](int32 indexA) const;

  bool approved() const override { return !isEmpty(); }
  epi_CommonDCR& commonDCR() override { return outCarrierE; }
  epi_DataFlowType dataFlowType() const override { return epi_DATA_CONTAINER; }

  // Queues carriers that share their entries with those that came in.
  bool suppressCopy = false;

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  int32 maxSizeE = 0;
  std::deque<epi_CommonDCR> queueE;
  epi_CommonDCR outCarrierE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_DATACHANNEL_H_
