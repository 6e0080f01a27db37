/*
 * Runs a Comm server and client against a simulated driver, which can also interrupt waits and
 * spoil answers. The fixture opens both ends and starts the server's receiving thread, whose
 * messages land in an Inbox that the test thread empties. Sending a payload blocks until the other
 * side takes or cancels it, so tests that do both use a second thread for the sender. Where the
 * receiving thread is expected to end, JoinReceiving waits for that before the results are
 * checked.
 */
#include "korvane/system/comm/comm.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "google/protobuf/wrappers.pb.h"
#include "gtest/gtest.h"
#include "korvane/simulator/simulated_link.h"
#include "korvane/system/comm/link_driver_interface.h"
#include "platform/simulated_device_node.h"

namespace tavik {
namespace {

using google::protobuf::BytesValue;
using testing::Contains;
using testing::HasSubstr;

constexpr int32_t kService = 5;
constexpr absl::Duration kSoon = absl::Milliseconds(20);
constexpr absl::Duration kLong = absl::Seconds(20);

// Borrows the memory of the vector, which has to outlive the transfer and keep its size. Receiving
// writes there in spite of the const.
HardwareBuffer Wrap(const std::vector<uint8_t>& bytes) {
  HardwareBuffer buffer;
  buffer.address = bytes.data();
  buffer.size = static_cast<uint32_t>(bytes.size());
  return buffer;
}

// Keeps messages until somebody asks.
class Inbox : public MessageHandler {
 public:
  void OnReceive(std::unique_ptr<Message> message) override {
    absl::MutexLock lock(&mutex_);
    messages_.push_back(std::move(message));
  }
  // The oldest message, or null after 20 seconds, so that a lost one fails the test instead of
  // hanging it.
  std::unique_ptr<Message> Take() {
    absl::MutexLock lock(&mutex_);
    const auto has_message = [this] { return !messages_.empty(); };
    // The mutex is released while this waits, which lets OnReceive in, and is held again
    // afterwards.
    if (!mutex_.AwaitWithTimeout(absl::Condition(&has_message), kLong)) {
      return nullptr;
    }
    auto message = std::move(messages_.front());
    messages_.erase(messages_.begin());
    return message;
  }

 private:
  absl::Mutex mutex_;
  std::vector<std::unique_ptr<Message>> messages_;
};

class CommTest : public testing::Test {
 protected:
  CommTest() {
    // The server opens first: with no time to wait, a client that comes before it gets -ETIME.
    EXPECT_EQ(server_.Open(kService, absl::ZeroDuration()), 0);
    EXPECT_EQ(client_.Open(kService, absl::ZeroDuration()), 0);
    server_.RegisterHandler(0, &inbox_);
    EXPECT_EQ(server_.StartReceiving(), 0);
  }

  // Members are destroyed from the last to the first. The server thus joins its thread while the
  // inbox still exists, and the link outlives both ends.
  korvane::SimulatedLink link_;
  Inbox inbox_;
  Comm server_{LinkDevice::Side::kServer};
  Comm client_{LinkDevice::Side::kClient};
};

TEST_F(CommTest, CarriesBodiesOfAnyLength) {
  const int overhead = 16 + 3;  // The header, and the message's own.
  // With a tag and a two-byte length, 12269 characters make a message of exactly 12288 bytes, the
  // most that goes inline. With 12270 it is 12289, and the body travels as a DMA buffer.
  for (const int size : {0, 1, 12288 - overhead, 12289 - overhead, 100000}) {
    SCOPED_TRACE(size);
    BytesValue sent, received;
    sent.set_value(std::string(size, 'x'));
    ASSERT_EQ(client_.Send(0, sent, {}, kLong), 0);
    const auto message = inbox_.Take();
    ASSERT_NE(message, nullptr);
    // Even a body that came as a buffer must not look like a payload.
    EXPECT_EQ(message->payload_size(), 0u);
    ASSERT_TRUE(message->ToProto(&received));
    EXPECT_EQ(received.value(), sent.value());
  }
}

TEST_F(CommTest, CarriesPayloadsFromIonBuffers) {
  const int fd = memfd_create("ion", 0);
  const std::string text = "not this: payload";
  ASSERT_EQ(write(fd, text.data(), text.size()),
            static_cast<ssize_t>(text.size()));
  HardwareBuffer payload;
  payload.ion_fd = fd;
  // Skips the ten characters of "not this: ". An offset other than 0 also selects the extended
  // requests of the driver.
  payload.ion_offset = 10;
  payload.size = 7;
  payload.id = 3;
  std::thread sender([&] { EXPECT_EQ(client_.Send(0, payload, kLong), 0); });
  const auto message = inbox_.Take();
  ASSERT_NE(message, nullptr);
  EXPECT_EQ(message->kind(), Message::kNoBody);
  EXPECT_EQ(message->payload_id(), 3u);
  std::vector<uint8_t> received(7);
  EXPECT_EQ(server_.ReceivePayload(*message, Wrap(received), kLong), 0);
  sender.join();
  EXPECT_EQ(std::string(received.begin(), received.end()), "payload");
  close(fd);
}

TEST_F(CommTest, SendersOfPayloadsWaitOnlySoLong) {
  const std::vector<uint8_t> payload(8);
  EXPECT_EQ(client_.Send(0, Wrap(payload), kSoon), -ETIMEDOUT);
  // The send timed out, but its message was delivered. It is taken out here so that the next Take
  // gets the second one.
  const auto ignored = inbox_.Take();
  ASSERT_NE(ignored, nullptr);

  std::thread sender(
      [&] { EXPECT_EQ(client_.Send(0, Wrap(payload), kLong), 0); });
  const auto dropped = inbox_.Take();
  ASSERT_NE(dropped, nullptr);
  // Three bytes do not match the eight announced. The refusal leaves the payload pending, so it
  // can still be cancelled, and for the sender that counts as success.
  EXPECT_EQ(server_.ReceivePayload(*dropped, Wrap({1, 2, 3}), kLong), -EINVAL);
  EXPECT_EQ(server_.CancelPayload(*dropped), 0);
  sender.join();
}

TEST_F(CommTest, DropsMessagesWithoutAHeader) {
  client_.Close();
  server_.Close();
  // A bare device, because Comm would put a header before whatever it sends.
  LinkDevice client(LinkDevice::Side::kClient);
  ASSERT_EQ(server_.Open(kService, absl::ZeroDuration()), 0);
  ASSERT_EQ(server_.StartReceiving(), 0);
  ASSERT_EQ(client.Open(kService, absl::ZeroDuration()), 0);
  base::LogCapture log;
  // Sixteen zeros are a whole header: channel 0, kBytes, and no DMA body. The first 15 of them are
  // one byte short.
  const std::vector<uint8_t> header(16);
  EXPECT_EQ(client.Send(absl::MakeSpan(header).first(15), {}, kLong), 0);
  EXPECT_EQ(client.Send(header, {}, kLong), 0);
  // Messages are read in order, so once this one is here, the short one has been dropped and
  // logged.
  const auto message = inbox_.Take();
  ASSERT_NE(message, nullptr);
  EXPECT_TRUE(message->body().empty());
  EXPECT_THAT(log.Errors(), Contains(HasSubstr("Dropped a message of 15")));
}

TEST_F(CommTest, StopsReceivingWhenAMessageIsTooLong) {
  base::LogCapture log;
  const platform::SpoiledAnswers spoiled(
      [](uint32_t request, uintptr_t argument) {
        if (request != driver::kWaitForMessage) return;
        // Far above the 12288 bytes allowed, so Receive fails without allocating that much, and
        // the thread ends.
        reinterpret_cast<driver::Message*>(argument)->size = 0xfffffff0;
      });
  EXPECT_EQ(client_.Send(0, absl::Span<const uint8_t>(), {}, kLong), 0);
  server_.JoinReceiving();
  EXPECT_THAT(log.Errors(), Contains(HasSubstr("ReadData failed")));
}

TEST_F(CommTest, DropsBodiesThatNoMessageHas) {
  base::LogCapture log;
  BytesValue body;
  // Too long to go inline, so the body is announced as a buffer, whose size is then spoiled.
  body.set_value(std::string(13000, 'x'));
  {
    const platform::SpoiledAnswers spoiled(
        [](uint32_t request, uintptr_t argument) {
          if (request != driver::kWaitForMessage) return;
          reinterpret_cast<driver::Message*>(argument)->dma_size = 0xfffffff0;
        });
    // Returns once the receiver has cancelled the buffer. The error is logged before that, so the
    // check below needs no other wait.
    EXPECT_EQ(client_.Send(0, body, {}, kLong), 0);
  }
  EXPECT_THAT(log.Errors(), Contains(HasSubstr("Dropped a message with a body "
                                               "of 4294967280 bytes")));
  // The thread must have survived the dropped body, and the answers are no longer spoiled.
  EXPECT_EQ(client_.Send(0, {}, kLong), 0);
  EXPECT_EQ(inbox_.Take()->payload_size(), 0u);
}

TEST_F(CommTest, StopsReceivingWhenNobodyHandlesAMessage) {
  const std::vector<uint8_t> payload(8);
  // Nobody handles channel 7. The send succeeds all the same, as the payload is cancelled before
  // the thread ends.
  EXPECT_EQ(client_.Send(7, Wrap(payload), kLong), 0);
  server_.JoinReceiving();
  EXPECT_FALSE(server_.IsConnected());
}

// Each wait is interrupted a few times.
TEST_F(CommTest, TakesNoSignalForAnError) {
  client_.Close();
  server_.Close();
  std::atomic<int> num_signals = 0;
  // Three attempts are interrupted, and the fourth goes through. The lambda refers to a local
  // variable, so it has to be replaced before the test returns.
  link_.SetSignals([&num_signals] { return ++num_signals % 4 != 0; });
  ASSERT_EQ(server_.Open(kService, absl::ZeroDuration()), 0);
  ASSERT_EQ(server_.StartReceiving(), 0);
  ASSERT_EQ(client_.Open(kService, absl::ZeroDuration()), 0);
  std::vector<uint8_t> payload(8), received(8);
  std::thread sender(
      [&] { EXPECT_EQ(client_.Send(0, Wrap(payload), kLong), 0); });
  const auto message = inbox_.Take();
  ASSERT_NE(message, nullptr);
  EXPECT_EQ(server_.ReceivePayload(*message, Wrap(received), kLong), 0);
  sender.join();
  // Whichever end is first, one waits for the other, at the fourth attempt.
  EXPECT_GE(num_signals, 4);
  // Nor does it make a wait longer.
  link_.SetSignals([] { return true; });
  // Every attempt is interrupted now, so this ends only if the time left shrinks from one to the
  // next.
  EXPECT_EQ(client_.Send(0, Wrap(payload), kSoon), -ETIMEDOUT);
  link_.SetSignals(nullptr);
}

TEST_F(CommTest, ClosingEndsWhateverIsUnderWay) {
  const std::vector<uint8_t> payload(8);
  std::thread sender([&] {
    EXPECT_EQ(client_.Send(0, Wrap(payload), absl::InfiniteDuration()),
              -ESHUTDOWN);
  });
  // Once the message is here, the sender has only its payload left to wait for, without a time
  // limit.
  ASSERT_NE(inbox_.Take(), nullptr);
  client_.Close();
  sender.join();
  EXPECT_EQ(client_.StartReceiving(), -ECONNREFUSED);
  EXPECT_EQ(client_.Send(0, {}, kLong), -ECONNREFUSED);
  // The client's closing ends the server's thread too; otherwise this would hang.
  server_.JoinReceiving();
}

TEST_F(CommTest, OpensOnceTheLinkIsUp) {
  // Fails at once in spite of the long timeout: waiting does not help an end that is already open.
  EXPECT_EQ(client_.Open(kService, kLong), -EBUSY);
  client_.Close();
  server_.Close();
  EXPECT_EQ(client_.Open(kService, kSoon), -ETIME);
  std::thread opener([&] { EXPECT_EQ(client_.Open(kService, kLong), 0); });
  EXPECT_EQ(server_.Open(kService, absl::ZeroDuration()), 0);
  opener.join();
}

TEST(CommOpenPersistentTest, ServesClientsOneAfterTheOther) {
  // Optional, so that the test can take the link away while the server still runs.
  std::optional<korvane::SimulatedLink> link(std::in_place);
  Inbox inbox;
  Comm server(LinkDevice::Side::kServer);
  server.RegisterHandler(0, &inbox);
  std::thread service([&] { EXPECT_LT(server.OpenPersistent(kService), 0); });
  for (int i = 0; i < 2; ++i) {
    Comm client(LinkDevice::Side::kClient);
    // The server may still be reopening after the client before, hence the long timeout.
    ASSERT_EQ(client.Open(kService, kLong), 0);
    EXPECT_EQ(client.Send(0, {}, kLong), 0);
    EXPECT_NE(inbox.Take(), nullptr);
  }
  // Without the link the server cannot reopen, which is the one way out of its loop.
  link.reset();
  service.join();
}

}  // namespace
}  // namespace tavik
