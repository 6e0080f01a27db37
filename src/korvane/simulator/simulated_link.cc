/*
 * Plays both ends of a message link in memory, where an open end is a File that answers driver
 * requests under one shared mutex. Register ties an end to the current Connection, whose two
 * queues hold the messages of the two directions. SendMessage queues the sizes and WriteData
 * supplies the bytes; the receiver learns of them in WaitForMessage, fetches them with ReadData
 * and takes a DMA part with ReceiveDma, straight from the memory that SendDma offers. A connection
 * that is down stays down, so the ends have to register for a new one.
 */
#include "korvane/simulator/simulated_link.h"

#include <sys/mman.h>

#include <cerrno>
#include <cstring>
#include <utility>

#include "absl/time/time.h"
#include "korvane/simulator/driver_record.h"

namespace korvane {
namespace {

enum Request : uint32_t {
  kRegister = 0x4004ea00,
  kShutDown = 0xea08,
  kSendMessage = 0xc004ea01,
  kReadData = 0x4004ea02,
  kWriteData = 0x4004ea03,
  kSendDma = 0x4004ea04,
  kReceiveDma = 0x4004ea05,
  kWaitForMessage = 0xc004ea07,
  kSendDmaPart = 0x4028ea0c,
  kReceiveDmaPart = 0x4028ea0d,
};

// The address starts at byte 8, and 12 leaves it 4 bytes; kLater moves all the fields behind it
// when it takes more.
struct Buffer {
  explicit Buffer(const Record& record)
      : message_id(record.Get<uint64_t>(0)),
        address(record.Get<uint8_t*>(8)),
        ion_fd(record.Int(12 + kLater)),
        size(record.Get<uint32_t>(20 + kLater)),
        timeout_ms(record.Int(24 + kLater)),
        ion_offset(record.Get<uint32_t>(28 + kLater)) {}

  // A negative time waits without end, and 0 makes Wait look once without blocking.
  absl::Duration timeout() const {
    return timeout_ms < 0 ? absl::InfiniteDuration()
                          : absl::Milliseconds(timeout_ms);
  }

  uint64_t message_id;
  uint8_t* address;
  int32_t ion_fd;
  uint32_t size;
  int32_t timeout_ms;
  uint32_t ion_offset;
};

// The memory behind a buffer, mapped if it is an ION one.
class Memory {
 public:
  // With a negative ion_fd the caller's address is used as it is. Otherwise the mapping starts at
  // 0, because mmap takes offsets of whole pages only: offset 100 and size 50 map 150 bytes, and
  // bytes_ points at byte 100.
  explicit Memory(const Buffer& buffer) : bytes_(buffer.address) {
    if (buffer.ion_fd < 0) return;
    mapped_size_ = size_t{buffer.ion_offset} + buffer.size;
    mapping_ = mmap(nullptr, mapped_size_, PROT_READ | PROT_WRITE, MAP_SHARED,
                    buffer.ion_fd, 0);
    bytes_ = mapping_ == MAP_FAILED
                 ? nullptr
                 : static_cast<uint8_t*>(mapping_) + buffer.ion_offset;
  }
  ~Memory() {
    // mapped_size_ stays 0 for a plain address, and bytes_ is null after a failed mmap; neither
    // has anything to unmap.
    if (mapped_size_ != 0 && bytes_ != nullptr) munmap(mapping_, mapped_size_);
  }
  Memory(const Memory&) = delete;

  uint8_t* bytes() const { return bytes_; }

 private:
  uint8_t* bytes_;
  void* mapping_ = nullptr;
  size_t mapped_size_ = 0;
};

}  // namespace

// An open end. Functions return 0 or what errno becomes.
class SimulatedLink::File : public platform::SimulatedFile {
 public:
  File(std::shared_ptr<State> link, bool is_server)
      : link_(std::move(link)), is_server_(is_server) {}

  // The lock covers the whole request. A request that blocks gives it up inside Wait, so the other
  // end can get in and fulfil the condition.
  int Ioctl(uint32_t request, uintptr_t argument) override {
    absl::MutexLock lock(&link_->mutex);
    const int error = Handle(request, argument);
    return error != 0 ? Fail(error) : 0;
  }

  void Close() override {
    absl::MutexLock lock(&link_->mutex);
    ShutDown();
  }

 private:
  int Handle(uint32_t request, uintptr_t argument)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    // These two work without a connection: Register is what sets connection_, and shutting down an
    // unregistered end succeeds. Here the argument is the service number itself, not the address
    // of a record.
    if (request == kRegister) return Register(static_cast<uint32_t>(argument));
    if (request == kShutDown) return ShutDown();
    if (connection_ == nullptr) return EINVAL;
    if (connection_->is_down) return ESHUTDOWN;
    const Record record(argument);
    switch (request) {
      case kSendMessage:
        return SendMessage(record);
      case kWriteData:
        return WriteData(Buffer(record));
      case kWaitForMessage:
        return WaitForMessage(record);
      case kReadData:
        return ReadData(Buffer(record));
      case kSendDma:
      case kSendDmaPart:
        return SendDma(Buffer(record));
      case kReceiveDma:
      case kReceiveDmaPart:
        return ReceiveDma(Buffer(record));
      default:
        return ENOTTY;
    }
  }

  // The server creates the connection and the client joins it, so a client that comes first, or
  // names another service, gets ENODEV. A second server or client gets EBUSY while the connection
  // is up.
  int Register(uint32_t service) ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    if (link_->is_gone) return ENODEV;
    std::shared_ptr<Connection>& current = link_->connection;
    const bool is_up = current != nullptr && !current->is_down;
    if (is_server_) {
      if (is_up) return EBUSY;
      // A new object, not the old one reset: the other end may still hold the old connection and
      // has to go on seeing is_down there.
      current = std::make_shared<Connection>();
      current->service = service;
    } else {
      if (!is_up || current->service != service) return ENODEV;
      if (current->has_client) return EBUSY;
      current->has_client = true;
    }
    connection_ = current;
    return 0;
  }

  int ShutDown() ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    if (connection_ != nullptr) connection_->is_down = true;
    return 0;
  }

  int SendMessage(const Record& record)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    auto message = std::make_shared<Message>();
    // The count belongs to the link and not to the connection, so an id from an earlier connection
    // never matches a message of a later one.
    message->id = ++link_->last_id;
    message->size = record.Get<uint32_t>(16);
    message->dma_size = record.Get<uint32_t>(20);
    // The sender needs this id for WriteData and SendDma.
    record.Set(0, message->id);
    messages(!is_server_).push_back(std::move(message));
    return 0;
  }

  int WriteData(const Buffer& buffer)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    const auto message = Find(!is_server_, buffer.message_id);
    if (message == nullptr || buffer.size != message->size) return EINVAL;
    // The bytes are copied, so the sender may reuse its buffer as soon as the request returns.
    message->bytes.assign(buffer.address, buffer.address + buffer.size);
    message->is_written = true;
    return 0;
  }

  int WaitForMessage(const Record& record)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    std::shared_ptr<Message> next;
    // Takes the oldest message that is written and not yet announced. If message 1 still lacks its
    // bytes and 2 has them, 2 is announced first.
    const int error = Wait(absl::InfiniteDuration(), [&] {
      for (const auto& message : messages(is_server_)) {
        if (!message->is_written || message->is_announced) continue;
        next = message;
        return true;
      }
      return false;
    });
    if (error != 0) return error;
    next->is_announced = true;
    record.Set(0, next->id);
    record.Set(16, next->size);
    record.Set(20, next->dma_size);
    if (next->size == 0) Forget(*next);
    return 0;
  }

  int ReadData(const Buffer& buffer)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    const auto message = Find(is_server_, buffer.message_id);
    if (message == nullptr || buffer.size != message->size) return EINVAL;
    std::memcpy(buffer.address, message->bytes.data(), buffer.size);
    // A message with a DMA part stays queued, because ReceiveDma has yet to find it by its id.
    if (message->dma_size == 0) Forget(*message);
    return 0;
  }

  int SendDma(const Buffer& buffer)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    const auto message = Find(!is_server_, buffer.message_id);
    if (message == nullptr || buffer.size != message->dma_size) return EINVAL;
    if (message->dma == Dma::kTaken) return 0;  // Dropped before it came.
    // Must live until the end of this function: the receiver copies straight out of it while Wait
    // blocks.
    const Memory memory(buffer);
    if (memory.bytes() == nullptr) return EFAULT;
    message->dma_bytes = memory.bytes();
    message->dma = Dma::kOffered;
    const int error = Wait(buffer.timeout(),
                           [&message] { return message->dma == Dma::kTaken; });
    // Looks at the state before the error: if the bytes were taken and the link then went down,
    // Wait says ESHUTDOWN although the transfer succeeded.
    if (message->dma == Dma::kTaken) return 0;
    // Withdraws the offer before the memory is unmapped, so that no receiver copies from it later.
    // The sender may offer again.
    message->dma = Dma::kNone;
    return error;
  }

  int ReceiveDma(const Buffer& buffer)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    const auto message = Find(is_server_, buffer.message_id);
    if (message == nullptr || message->dma_size == 0) return EINVAL;
    if (buffer.size == 0) {  // Dropped.
      const bool is_offered = message->dma == Dma::kOffered;
      message->dma = Dma::kTaken;
      // A waiting sender holds the message itself. One that has not come yet must still find it in
      // the queue, where kTaken lets SendDma return at once.
      if (is_offered) Forget(*message);
      return 0;
    }
    if (buffer.size != message->dma_size) return EINVAL;
    const Memory memory(buffer);
    if (memory.bytes() == nullptr) return EFAULT;
    const int error = Wait(
        buffer.timeout(), [&message] { return message->dma == Dma::kOffered; });
    if (error != 0) return error;
    // Wait returns with the mutex held, so the sender cannot withdraw its memory during the copy.
    std::memcpy(memory.bytes(), message->dma_bytes, buffer.size);
    message->dma = Dma::kTaken;
    Forget(*message);
    return 0;
  }

  // Returns 0 with the condition true, or else EINTR, ETIMEDOUT or ESHUTDOWN. A link that is down
  // wins even if the condition holds as well.
  template <typename Condition>
  int Wait(absl::Duration timeout, const Condition& condition)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(link_->mutex) {
    const auto is_over = [&] { return connection_->is_down || condition(); };
    // A time-out comes all the same.
    if (!is_over() && timeout > absl::ZeroDuration() &&
        link_->is_interrupted != nullptr && link_->is_interrupted()) {
      return EINTR;
    }
    // The mutex is released while this blocks. Nobody has to notify: absl::Mutex checks the
    // condition again when other threads release the lock.
    if (!link_->mutex.AwaitWithTimeout(absl::Condition(&is_over), timeout)) {
      return ETIMEDOUT;
    }
    return connection_->is_down ? ESHUTDOWN : 0;
  }

  // For an end, messages(is_server_) is what it receives and messages(!is_server_) what it sends.
  std::deque<std::shared_ptr<Message>>& messages(bool to_server) {
    return connection_->messages[to_server];
  }

  std::shared_ptr<Message> Find(bool to_server, uint64_t id) {
    for (const auto& message : messages(to_server)) {
      if (message->id == id) return message;
    }
    return nullptr;
  }

  // What this end has received.
  void Forget(const Message& message) {
    auto& received = messages(is_server_);
    for (auto it = received.begin(); it != received.end(); ++it) {
      // Compares addresses. Callers keep a shared_ptr of their own, so the message outlives its
      // place in the queue.
      if (it->get() != &message) continue;
      received.erase(it);
      return;
    }
  }

  const std::shared_ptr<State> link_;
  const bool is_server_;
  std::shared_ptr<Connection> connection_;  // Also guarded by the link's mutex.
};

// The callbacks hold the state and not this object, so files that are still open can outlive the
// link.
SimulatedLink::SimulatedLink() {
  client_node_.emplace("/dev/tavikcomm-client", [state = state_](int) {
    return std::make_shared<File>(state, /*is_server=*/false);
  });
  server_node_.emplace("/dev/tavikcomm-server", [state = state_](int) {
    return std::make_shared<File>(state, /*is_server=*/true);
  });
}

// The nodes go first, so that nothing new is opened. Then is_gone stops open files from
// registering again, and is_down wakes those that wait.
SimulatedLink::~SimulatedLink() {
  client_node_.reset();
  server_node_.reset();
  absl::MutexLock lock(&state_->mutex);
  state_->is_gone = true;
  if (state_->connection != nullptr) state_->connection->is_down = true;
}

// Blocks without a time limit. A connection that is down does not count, so after Break this waits
// for the server to register anew.
void SimulatedLink::WaitForServer() {
  const auto is_up = [this] {
    state_->mutex.AssertHeld();
    return state_->connection != nullptr && !state_->connection->is_down;
  };
  absl::MutexLock lock(&state_->mutex);
  state_->mutex.Await(absl::Condition(&is_up));
}

void SimulatedLink::Break() {
  absl::MutexLock lock(&state_->mutex);
  if (state_->connection != nullptr) state_->connection->is_down = true;
}

// Wait calls the function with the link's mutex held, so it must not call back into the link:
// absl::Mutex cannot be locked twice by one thread.
void SimulatedLink::SetSignals(std::function<bool()> is_interrupted) {
  absl::MutexLock lock(&state_->mutex);
  state_->is_interrupted = std::move(is_interrupted);
}

}  // namespace korvane
