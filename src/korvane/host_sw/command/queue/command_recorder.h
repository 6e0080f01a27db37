#ifndef KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_RECORDER_H_
#define KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_RECORDER_H_

#include <cstdint>
#include <memory>
#include <string>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "base/flags.h"
#include "google/protobuf/io/zero_copy_stream_impl.h"
#include "korvane/host_sw/command/proto/command.pb.h"
#include "korvane/host_sw/command/proto/command_record.pb.h"

// Where to record, or nothing.
DECLARE_FLAG(std::string, command_record_file);

namespace ipu {

// Writes down whatever passes between the host and an image processor on
// another chip, for developers who want to replay it. The bytes of buffers go
// into files of their own: those of "run.rec" are "run.rec_files/read_0",
// "write_1" and so on.
//
// What cannot be written is logged and left out. The file is complete at any
// time, as the recorder of a session lasts until its process ends. Any thread
// may call.
class CommandRecorder {
 public:
  explicit CommandRecorder(
      const std::string& path = FlagValue(FLAGS_command_record_file));
  CommandRecorder(const CommandRecorder&) = delete;
  CommandRecorder& operator=(const CommandRecorder&) = delete;

  // If not, all other functions do nothing.
  bool IsEnabled() const { return is_enabled_; }

  void RecordCommands(const CommandMessages& commands);
  void RecordStatuses(const CommandStatusMessages& statuses);
  void RecordBufferAlloc(uint32_t size, uint32_t align, int32_t handle);
  void RecordBufferFree(int32_t handle);
  void RecordBufferRead(int32_t handle, int32_t offset, uint32_t size,
                        const void* data);
  void RecordBufferWrite(int32_t handle, int32_t offset, uint32_t size,
                         const void* data);

 private:
  // Appends it to the records so far.
  void Write(const CommandRecordFile& file);
  // Returns the path of the new file.
  std::string WriteFile(const char* prefix, uint32_t size, const void* data);

  const std::string path_;
  absl::Mutex mutex_;
  std::unique_ptr<google::protobuf::io::FileOutputStream> file_
      ABSL_GUARDED_BY(mutex_);
  int next_file_ ABSL_GUARDED_BY(mutex_) = 0;
  const bool is_enabled_;
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_RECORDER_H_
