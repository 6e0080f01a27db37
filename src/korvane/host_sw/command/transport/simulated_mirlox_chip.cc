/*
 * Simulates the chip's three device nodes on top of a SimulatedIpu, so that host code can run
 * against ordinary descriptors. An ioctl on the image processor's node opens a job queue; commands
 * written to it are decoded at fixed byte offsets, carried out before the write returns, and
 * answered by statuses that Read hands out. Cores are held in the name of the chip object, so its
 * job queues share them. The chip's mutex guards the injected faults and the table of registered
 * buffers, while each queue has its own mutex for its statuses.
 */
#include "korvane/host_sw/command/transport/simulated_mirlox_chip.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <utility>
#include <vector>

#include "absl/time/time.h"
#include "base/check.h"
#include "korvane/interfaces/software/buffer_description.h"

namespace ipu {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::IpuDescription;
using common::hardware::LineBufferConfig;
using korvane::SimulatedIpu;

// Appends the value as it lies in memory, without padding, so the order of calls is the layout of
// the record.
template <typename T>
void Add(T value, std::string* bytes) {
  bytes->append(reinterpret_cast<const char*>(&value), sizeof(value));
}

// One bit per interrupt: 3 interrupts give 8 - 1 = 7. The count must stay below 64, as the shift
// isn't defined beyond that.
uint64_t AllInterrupts(const IpuDescription& ipu) {
  return (uint64_t{1} << ipu.interrupt_desc.num_interrupts) - 1;
}

}  // namespace

// Bytes at offsets.
class SimulatedMirloxChip::Record {
 public:
  // Neither copies the bytes nor knows their length, so they must outlive the record and reach as
  // far as the offsets read.
  explicit Record(const void* bytes)
      : bytes_(static_cast<const uint8_t*>(bytes)) {}

  Record operator+(size_t offset) const { return Record(bytes_ + offset); }
  const uint8_t* bytes() const { return bytes_; }
  template <typename T>
  T Get(size_t offset) const {
    T value;
    // Copied rather than dereferenced, because commands are aligned to 4 bytes only and may hold
    // 8-byte fields.
    std::memcpy(&value, bytes_ + offset, sizeof(value));
    return value;
  }
  int32_t Int(size_t offset) const { return Get<int32_t>(offset); }
  uint16_t Short(size_t offset) const { return Get<uint16_t>(offset); }
  uint8_t Byte(size_t offset) const { return bytes_[offset]; }

 private:
  const uint8_t* bytes_;
};

// Turns written commands into a stream of statuses. It never holds its own mutex and the chip's
// together, so the two need no locking order.
class SimulatedMirloxChip::JobQueueFile : public platform::SimulatedFile {
 public:
  explicit JobQueueFile(SimulatedMirloxChip* chip) : chip_(chip) {}

  ssize_t Write(const void* data, size_t size) override {
    {
      absl::MutexLock lock(&chip_->mutex_);
      // Both checks come before the first command, so a write that fails here has done nothing and
      // can be repeated whole.
      if (chip_->write_error_ != 0) return Fail(chip_->write_error_);
      if (chip_->IsInterrupted()) return Fail(EINTR);
    }
    // A command begins with its own size in bytes. Sizes of 12 and 20 in one write put the second
    // command at 12 and end the loop at 32.
    for (size_t i = 0; i < size;) {
      const Record command = Record(data) + i;
      CHECK_EQ(command.Int(0) % 4, 0);
      const std::string status = chip_->Perform(command);
      i += command.Int(0);
      // Taken only after the command is done, so that a reader can fetch earlier statuses while
      // this one still waits for an interrupt.
      absl::MutexLock lock(&mutex_);
      statuses_ += status;
    }
    return static_cast<ssize_t>(size);
  }

  ssize_t Read(void* data, size_t size) override {
    size_t max_size;
    {
      absl::MutexLock lock(&chip_->mutex_);
      max_size = chip_->max_read_size_;
      if (chip_->IsInterrupted()) return Fail(EINTR);
    }
    absl::MutexLock lock(&mutex_);
    const auto is_ready = [this] { return is_closed_ || !statuses_.empty(); };
    // Sleeps until there is a status or the queue is closed. The mutex checks the condition again
    // whenever another thread releases it, so no explicit wake-up is needed.
    mutex_.Await(absl::Condition(&is_ready));
    // Closing takes precedence: statuses not yet read are no longer delivered.
    if (is_closed_) return Fail(ECONNABORTED);
    // Statuses aren't kept apart. With 32 bytes pending and a limit of 20, one read gets 20 bytes
    // and the next 12, so the reader must put them together itself.
    const size_t read = std::min({size, max_size, statuses_.size()});
    std::memcpy(data, statuses_.data(), read);
    statuses_.erase(0, read);
    return static_cast<ssize_t>(read);
  }

  void Close() override {
    absl::MutexLock lock(&mutex_);
    is_closed_ = true;
  }

 private:
  SimulatedMirloxChip* const chip_;
  absl::Mutex mutex_;
  // Unread bytes of finished commands, oldest first.
  std::string statuses_;
  bool is_closed_ = false;
};

class SimulatedMirloxChip::IpuFile : public platform::SimulatedFile {
 public:
  explicit IpuFile(SimulatedMirloxChip* chip) : chip_(chip) {}

  int Ioctl(uint32_t request, uintptr_t argument) override {
    // Made for every request, though some arguments aren't addresses. That works because nothing
    // is read from it until a case asks for a field.
    const Record record(reinterpret_cast<const void*>(argument));
    {
      absl::MutexLock lock(&chip_->mutex_);
      if (chip_->IsInterrupted()) return Fail(EINTR);
    }
    switch (request) {
      case 0x80246901:
        return GetCapabilities(reinterpret_cast<uint32_t*>(argument));
      // Each call opens a separate queue with its own statuses.
      case 0x6902:
        return platform::OpenSimulatedFile(
            std::make_shared<JobQueueFile>(chip_));
      // Offsets 0, 8, 16 and 24 are the three masks and the timeout of mirlox::Cores.
      case 0x40206903: {
        const int error = chip_->ipu_->Allocate(
            chip_,
            {{SimulatedIpu::kProcessor, record.Get<uint64_t>(0)},
             {SimulatedIpu::kLineBufferPool, record.Get<uint64_t>(8)},
             {SimulatedIpu::kDmaChannel, record.Get<uint64_t>(16)}},
            absl::Nanoseconds(record.Get<uint64_t>(24)));
        return error != 0 ? Fail(error) : 0;
      }
      case 0x6904:
        chip_->FreeCores();
        return 0;
      case 0xc00c6905: {
        absl::MutexLock lock(&chip_->mutex_);
        const int32_t id = ++chip_->last_buffer_id_;
        // The descriptor is stored as given, without duplication, so it must stay open as long as
        // transfers use the id.
        chip_->buffers_[id] = record.Int(0);
        // Index 2 is byte offset 8, where BufferRegistration has its buffer_id.
        reinterpret_cast<int32_t*>(argument)[2] = id;
        return 0;
      }
      case 0x40046906: {
        absl::MutexLock lock(&chip_->mutex_);
        // Here the argument is the id itself, not the address of a record.
        const auto id = static_cast<int32_t>(argument);
        return chip_->buffers_.erase(id) != 0 ? 0 : Fail(EINVAL);
      }
      default:
        return Fail(ENOTTY);
    }
  }

 private:
  // Fills words 0 and 3 to 8 of the caller's record. Words 1 and 2 keep what the caller put there.
  int GetCapabilities(uint32_t* record) {
    const IpuDescription& ipu = chip_->ipu_->description();
    record[0] = static_cast<uint32_t>(ipu.hardware_version_major);
    record[3] = ipu.hardware_id;
    record[4] = ipu.num_stencil_processors;
    record[5] = ipu.controller_num_interrupts;
    record[6] = ipu.num_line_buffer_pools;
    record[7] = ipu.dma_desc.num_channels;
    record[8] = chip_->is_emulator_;
    return 0;
  }

  SimulatedMirloxChip* const chip_;
};

// Each allocation becomes a simulated file of its own, whose descriptor CopyFile later reads and
// writes.
class SimulatedMirloxChip::MemoryFile : public platform::SimulatedFile {
 public:
  int Ioctl(uint32_t request, uintptr_t size) override {
    if (request != 0x40046101) return Fail(ENOTTY);
    return platform::OpenSimulatedFile(
        std::make_shared<platform::SimulatedFile>(), size);
  }
};

class SimulatedMirloxChip::CopyFile : public platform::SimulatedFile {
 public:
  int Ioctl(uint32_t request, uintptr_t argument) override {
    if (request != 0x40045501) return Fail(ENOTTY);
    const Record record(reinterpret_cast<const void*>(argument));
    // A pointer of 8 bytes is aligned to 8, which moves it from offset 4 to 8 and the fields
    // behind it from 8 to 16.
    constexpr bool kIsPhone = sizeof(void*) == 4;
    void* const host = record.Get<void*>(kIsPhone ? 4 : 8);
    const Record rest = record + (kIsPhone ? 8 : 16);
    const auto size = static_cast<ssize_t>(rest.Int(0));
    const int fd = rest.Int(8);
    // Direction 1 writes to the chip's file, other values read from it, both from its beginning. A
    // short transfer counts as a failure: 4000 of 4096 bytes give EIO.
    return (rest.Int(16) == 1 ? pwrite(fd, host, size, 0)
                              : pread(fd, host, size, 0)) == size
               ? 0
               : Fail(EIO);
  }
};

// The nodes and the files they make point back to this object, so it must outlive their use.
SimulatedMirloxChip::SimulatedMirloxChip(SimulatedIpu* ipu)
    : ipu_(ipu),
      ipu_node_("/dev/ipu",
                [this](int) { return std::make_shared<IpuFile>(this); }),
      memory_node_("/dev/qd-dram",
                   [](int) { return std::make_shared<MemoryFile>(); }),
      copy_node_("/dev/qdx-pcie-dma",
                 [](int) { return std::make_shared<CopyFile>(); }) {
  // Takes the interrupts, so that they are there before any core is allocated.
  FreeCores();
}

// Works once, on whichever queue finishes a command next. A second call before that replaces the
// first fault.
void SimulatedMirloxChip::SpoilNextStatus(Fault fault) {
  absl::MutexLock lock(&mutex_);
  fault_ = std::move(fault);
}

void SimulatedMirloxChip::SetIsEmulator(bool is_emulator) {
  is_emulator_ = is_emulator;
}

// Unlike a spoilt status, this lasts: writes fail until it is set to 0 again.
void SimulatedMirloxChip::FailWrites(int error) {
  absl::MutexLock lock(&mutex_);
  write_error_ = error;
}

// The function is called with mutex_ held, so it must not call back into a method that locks it.
void SimulatedMirloxChip::SetSignals(std::function<bool()> is_interrupted) {
  absl::MutexLock lock(&mutex_);
  is_interrupted_ = std::move(is_interrupted);
}

// Callers hold mutex_. Without a function nothing is ever interrupted.
bool SimulatedMirloxChip::IsInterrupted() {
  return is_interrupted_ != nullptr && is_interrupted_();
}

void SimulatedMirloxChip::SetMaxReadSize(size_t size) {
  absl::MutexLock lock(&mutex_);
  max_read_size_ = size;
}

// The interrupts are always the chip's own.
void SimulatedMirloxChip::FreeCores() {
  // This gives up the interrupts as well, so they are taken again right away. The timeout is zero,
  // and the check fails if they can't be had at once.
  ipu_->FreeAll(this);
  CHECK_EQ(ipu_->Allocate(
               this,
               {{SimulatedIpu::kInterrupt, AllInterrupts(ipu_->description())}},
               absl::ZeroDuration()),
           0);
}

// Builds a status of four words, namely total size, type, the command's word at offset 8 and
// outcome, followed by the result. Type 102 has an 8-byte result, so its status says 24, 102, that
// word, 1. A timeout says 16, 0, that word, 4, and other errors have outcome 3.
std::string SimulatedMirloxChip::Perform(const Record& command) {
  const auto type = command.Get<uint32_t>(4);
  std::string result;
  const int error = Perform(type, command, &result);
  // Drops what a failed command has already appended, so the methods below may add to the result
  // before they look at their error.
  if (error != 0) result.clear();
  std::string status;
  Add<uint32_t>(16 + static_cast<uint32_t>(result.size()), &status);
  Add<uint32_t>(result.empty() ? 0 : type, &status);
  Add<uint32_t>(command.Int(8), &status);
  Add<uint32_t>(error == 0 ? 1 : error == ETIMEDOUT ? 4 : 3, &status);
  status += result;
  Fault fault;
  {
    absl::MutexLock lock(&mutex_);
    // Taken out under the lock, which makes it work only once, but called after the lock is
    // released.
    fault = std::exchange(fault_, nullptr);
  }
  if (fault != nullptr) fault(&status);
  return status;
}

// Returns 0 or a positive errno, which the caller turns into the outcome.
int SimulatedMirloxChip::Perform(uint32_t type, const Record& command,
                                 std::string* result) {
  const IpuDescription& ipu = ipu_->description();
  // A command of 12 bytes ends before this field; reading it would run into the next command or
  // past the write.
  const int32_t id = command.Int(0) > 12 ? command.Int(12) : 0;
  const auto use_processor = [&](auto use) {
    return ipu_->UseProcessor(this, id, use);
  };
  switch (type) {
    case 101:
      return 0;
    case 102:
      Add<uint64_t>(ipu_->GetTimeNs(), result);
      return 0;
    case 404:
      return SetUpTransfer(command);
    case 405:
      return ipu_->StartTransfer(this, id);
    case 503:
      return WaitForInterrupts(command, result);
    case 602:
      return SetUpLineBuffer(command);
    case 705:
    case 712:
      // Bound before the start, so that a program that ends quickly already has its interrupt.
      ipu_->BindInterrupt(this, SimulatedIpu::kProcessor, id,
                          ipu.interrupt_desc.GetInterruptForStp(id));
      return use_processor([type](auto* stp) {
        // Type 712 resumes a stalled processor but starts one that isn't stalled, just as 705
        // does.
        return type == 712 && stp->stalled ? stp->Resume() : stp->Start();
      });
    case 706:
      return use_processor([result](auto* stp) {
        Add<uint32_t>(stp->program_counter, result);
        // Bit 0 is enabled and bit 8 stalled, so a processor that is both gives 257.
        Add<uint32_t>((stp->enabled ? 1 : 0) | (stp->stalled ? 1 << 8 : 0),
                      result);
        return 0;
      });
    case 709:
      return use_processor([](auto* stp) { return stp->Reset(); });
    case 710:
      // Ids of processors start at 1. Errors are passed over, so the command succeeds even if some
      // can't be reset.
      for (int32_t stp_id = 1; stp_id <= ipu.num_stencil_processors; ++stp_id) {
        ipu_->UseProcessor(this, stp_id,
                           [](auto* stp) { return stp->Reset(); });
      }
      return 0;
    case 603:
    case 604:
    case 717:
    case 719:
    case 720:
    case 721:
    case 722:
    case 723:
      return UseMemory(type, command, result);
    case 800:
      // Allocation takes the id plus one, freeing the id itself: 3 allocates monitor 2, and 2
      // frees it.
      return ipu_->Allocate(this, SimulatedIpu::kPerformanceMonitor, id - 1);
    case 801:
      return ipu_->Free(this, SimulatedIpu::kPerformanceMonitor, id);
    case 802:
    case 803:
    case 804:
      return UseCounter(type, command, result);
    case 805:
      return ipu_->EnableCounters(this, id, command.Int(16),
                                  command.Byte(20) != 0);
    default:
      return EINVAL;
  }
}

// Translates a command into the configuration of one DMA channel. The image lies at offset 24, the
// source at 64, the destination at 100 and the sheet size at 136.
int SimulatedMirloxChip::SetUpTransfer(const Record& command) {
  using namespace common::hardware;
  static constexpr DmaChannelTerminal kTerminals[][2] = {
      {DMA_CHANNEL_TERMINAL_DRAM, DMA_CHANNEL_TERMINAL_LBP},
      {DMA_CHANNEL_TERMINAL_DRAM, DMA_CHANNEL_TERMINAL_STP},
      {DMA_CHANNEL_TERMINAL_LBP, DMA_CHANNEL_TERMINAL_DRAM}};
  // A row of the table: 0 and 1 read from DRAM, 2 writes to it.
  const int32_t kind = command.Int(20);
  DmaChannelConfig config;
  config.src_terminal = kTerminals[kind][0];
  config.dst_terminal = kTerminals[kind][1];
  const Record image = command + 24;
  common::software::BufferDescription& buffer = config.buffer_description;
  buffer = {image.Byte(31) != 0 ? common::software::BUFFER_LAYOUT_TILED
                                : common::software::BUFFER_LAYOUT_LINEAR,
            image.Int(8),
            image.Int(12),
            image.Byte(29),
            image.Byte(28),
            image.Byte(30)};
  if (image.Byte(32) != 0) {
    buffer.is_raw_packing = true;
    // Raw packing has two encodings here: 10 bits per component select RAW10, any other number
    // RAW12.
    buffer.encoding = buffer.bits_per_component == 10
                          ? common::software::BUFFER_ENCODING_RAW10
                          : common::software::BUFFER_ENCODING_RAW12;
    buffer.ComputeStrides();
  }
  // Set after ComputeStrides, so that the command's own strides replace the computed ones.
  buffer.plane_stride_in_bytes = image.Get<int64_t>(0);
  buffer.row_stride_in_bytes = image.Int(24);
  config.image_offset = {image.Int(16), image.Int(20)};

  const Record source = command + 64, destination = command + 100;
  // Both ends have room for either form. Only kind 2 has DRAM as its destination, so the ends are
  // swapped for it.
  const Record dram = kind == 2 ? destination : source;
  const Record core = kind == 2 ? source : destination;
  buffer.shareable = true;
  buffer.share_offset_bytes = dram.Get<uint32_t>(4);
  {
    absl::MutexLock lock(&mutex_);
    // The command names the buffer by the id from its registration, while the simulated channel
    // needs the descriptor behind it.
    const auto found = buffers_.find(dram.Int(0));
    if (found == buffers_.end()) return EINVAL;
    buffer.share_fd = found->second;
  }
  // A transfer to a processor uses the line buffer fields too. The second offset is in steps of 4:
  // a word of 3 and a byte of 1 give 4 * (3 - 1 + 1) = 12.
  if (kind == 1) {
    config.line_buffer_address.pool_id = core.Int(4);
    config.line_buffer_offset = {core.Int(8),
                                 4 * (core.Int(12) - 1 + core.Byte(16))};
  } else {
    config.line_buffer_address.pool_id = core.Int(0);
    config.line_buffer_address.lb_id = core.Int(4);
    config.line_buffer_address.ptr_id = core.Int(8);
    config.line_buffer_offset = {core.Int(12), core.Int(16)};
    config.gather_mode = core.Byte(20) != 0;
  }
  config.sheet_size = {command.Int(136), command.Int(140)};
  const int32_t channel = command.Int(16);
  // Other queues' waits may let it run at once.
  const int error = ipu_->BindInterrupt(
      this, SimulatedIpu::kDmaChannel, channel,
      ipu_->description().interrupt_desc.GetInterruptForDmaChannel(channel));
  if (error != 0) return error;
  // Byte 157 goes before byte 156. Both are passed as bool, so the compiler wouldn't notice an
  // exchange.
  return ipu_->SetUpTransfer(this, channel, config, command.Byte(157) != 0,
                             command.Byte(156) != 0);
}

// Unpacks the packed fields into a configuration. The pool's id is byte 53, and the buffer's id
// within the pool is the 16-bit field at 50.
int SimulatedMirloxChip::SetUpLineBuffer(const Record& command) {
  LineBufferConfig config;
  config.fb_base_address = command.Int(12);
  config.sb_base_address = command.Int(16);
  config.image_offset = {command.Int(20), command.Int(24), command.Int(28)};
  config.fb_offset = command.Int(32);
  config.fb_rows = command.Short(36);
  config.image_width = command.Short(38);
  config.image_height = command.Short(40);
  config.sb_rows = command.Short(42);
  config.sb_cols = command.Short(44);
  // Read as signed, because Short would turn -1 into 65535.
  config.padding.value_or_period = command.Get<int16_t>(46);
  config.num_components = command.Short(48);
  // These two come as their value + 1.
  config.padding.method =
      static_cast<common::hardware::PaddingMethod>(command.Byte(52) - 1);
  config.address_mode = static_cast<common::hardware::LineBufferAddressMode>(
      command.Byte(57) - 1);
  config.num_consumers = command.Byte(54);
  config.num_reuse_rows = command.Byte(55);
  config.enable_chaining = command.Byte(56) != 0;
  return ipu_->UseLineBufferPool(this, command.Byte(53), [&](auto* pool) {
    return pool->SetUpLineBuffer(command.Short(50), config);
  });
}

// Converts between the command's 32-bit masks, one set for DMA channels and one for processors,
// and the chip's single 64-bit numbering of interrupts. The call blocks the writing thread until
// the wait is over.
int SimulatedMirloxChip::WaitForInterrupts(const Record& command,
                                           std::string* result) {
  const auto& interrupts = ipu_->description().interrupt_desc;
  // The first interrupt of each group.
  const int32_t bases[] = {interrupts.GetInterruptForDmaChannel(0),
                           interrupts.GetInterruptForStp(0)};
  SimulatedIpu::Wait wait;
  for (const int group : {0, 1}) {
    // The DMA group's three masks start at 24, the processors' at 36.
    const Record masks = command + (24 + 12 * group);
    // Widened before the shift, so that high bits aren't lost. If a group began at interrupt 16,
    // its bit 2 would become bit 18.
    wait.interrupts |= uint64_t{masks.Get<uint32_t>(0)} << bases[group];
    wait.required |= uint64_t{masks.Get<uint32_t>(4)} << bases[group];
    wait.priority |= uint64_t{masks.Get<uint32_t>(8)} << bases[group];
  }
  std::vector<SimulatedIpu::Interrupt> raised;
  const int error = ipu_->WaitForInterrupts(this, wait, &raised);
  uint32_t completed[2] = {};
  for (const SimulatedIpu::Interrupt& interrupt : raised) {
    // The reverse of the shift above: with a base of 16, interrupt 18 sets bit 2, which is 4. Ids
    // from stp_interrupt_base on belong to the processors.
    const int group = interrupt.id >= interrupts.stp_interrupt_base ? 1 : 0;
    completed[group] |= 1u << (interrupt.id - bases[group]);
  }
  // Each mask is followed by a zero word, which makes the result 16 bytes long.
  for (const uint32_t mask : completed) {
    Add(mask, result);
    Add<uint32_t>(0, result);
  }
  return error;
}

// Serves reads and writes of pools and processors alike, as size and offset have the same place in
// all these commands.
int SimulatedMirloxChip::UseMemory(uint32_t type, const Record& command,
                                   std::string* result) {
  using namespace common::hardware;
  const int32_t size = command.Int(16), offset = command.Int(20);
  // Of the types that get here, 603, 717, 719 and 720 write; 604 and 721 to 723 read.
  const bool writes = type == 603 || (717 <= type && type <= 720);
  const bool is_pool = type < 700;
  // Stays empty for writes, which take their bytes from the command itself, from offset 28 on.
  std::string read(writes ? 0 : size, '\0');
  const void* const data = command.bytes() + 28;
  const IpuMemoryType memory =
      type == 720 || type == 723   ? STP_INSTRUCTION_MEMORY
      : type == 717 || type == 721 ? STP_SCALAR_CONSTANT_MEMORY
                                   : STP_SCALAR_DATA_MEMORY;
  const int error =
      is_pool
          ? ipu_->UseLineBufferPool(
                this, command.Int(12),
                [&](auto* pool) {
                  return writes ? pool->WriteMemory(offset, data, size)
                                : pool->ReadMemory(offset, read.data(), size);
                })
          : ipu_->UseProcessor(this, command.Int(12), [&](auto* stp) {
              return writes
                         ? stp->WriteMemory(memory, offset, data, size)
                         : stp->ReadMemory(memory, offset, read.data(), size);
            });
  if (writes || error != 0) return error;
  // The bytes read follow their count: 8 bytes make a result of 12 and a status of 28.
  Add<uint32_t>(size, result);
  *result += read;
  return 0;
}

// The words at 12, 16 and 20 together name a counter for all three types. What follows from 24 on
// is the mode for 802 and the new value for 803.
int SimulatedMirloxChip::UseCounter(uint32_t type, const Record& command,
                                    std::string* result) {
  const SimulatedIpu::Counter counter = {command.Int(12), command.Int(16),
                                         command.Int(20)};
  if (type == 802) {
    imx_hal::PerformanceMonitorCounterConfig config;
    config.mode = static_cast<imx_hal::PerformanceMonitorMode>(command.Int(24));
    return ipu_->ConfigureCounter(this, counter, config);
  }
  if (type == 803) {
    return ipu_->WriteCounter(this, counter,
                              {command.Get<int64_t>(24), command.Int(32)});
  }
  imx_hal::PerformanceMonitorValue value;
  // The value is appended even on an error, since Perform then clears the result.
  const int error = ipu_->ReadCounter(this, counter, &value);
  Add(value.count, result);
  Add(value.accumulator, result);
  Add<uint32_t>(0, result);
  return error;
}

}  // namespace ipu
