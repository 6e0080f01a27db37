/*
 * Pins the exact serialized bytes of a command batch and of a record file, so a change of field
 * numbers or types fails here.
 */
#include <string>

#include "gtest/gtest.h"
#include "korvane/host_sw/command/proto/command.pb.h"
#include "korvane/host_sw/command/proto/command_record.pb.h"

namespace ipu {
namespace {

// Command processors read these bytes.
TEST(CommandProtoTest, SendsPayloadOfZeros) {
  CommandMessages batch;
  CommandMessage* const command = batch.add_cmds();
  command->set_cmd_id(1);
  command->set_type(CommandMessage::BUFFER_FREE);
  // A zero handle adds no bytes of its own, but setting it still makes the submessage present.
  command->mutable_buf_free()->set_handle(0);
  // The length is explicit because the bytes contain a zero.
  EXPECT_EQ(batch.SerializeAsString(),
            std::string("\x12\x08\x08\x01\x10\xad\x02\xea\x12\x00", 10));
}

TEST(CommandProtoTest, RecordsEachBatchAsAFile) {
  CommandRecordFile file;
  CommandStatusMessage* const status =
      file.add_record()->mutable_statuses()->add_statuses();
  status->set_cmd_id(1);
  status->set_error(CommandStatusMessage::ERROR_NONE);
  EXPECT_EQ(file.SerializeAsString(),
            std::string("\x0a\x08\x12\x06\x12\x04\x08\x01\x10\x01", 10));
}

}  // namespace
}  // namespace ipu
