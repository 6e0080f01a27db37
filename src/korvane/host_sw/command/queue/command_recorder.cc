#include "korvane/host_sw/command/queue/command_recorder.h"

#include <fcntl.h>

#include "absl/strings/str_cat.h"
#include "base/file_path.h"
#include "base/log.h"
#include "google/protobuf/io/coded_stream.h"
#include "korvane/base/directory.h"

DEFINE_FLAG(std::string, command_record_file, "",
            "Path to save replayable file");

namespace ipu {
namespace {

using google::protobuf::io::CodedOutputStream;
using google::protobuf::io::FileOutputStream;

// Null, with errno, if that fails.
std::unique_ptr<FileOutputStream> CreateFile(const std::string& path) {
  const int fd =
      open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (fd < 0) return nullptr;
  auto file = std::make_unique<FileOutputStream>(fd);
  file->SetCloseOnDelete(true);
  return file;
}

std::unique_ptr<FileOutputStream> CreateRecordFile(const std::string& path) {
  if (path.empty()) return nullptr;
  auto file = CreateFile(path);
  if (file == nullptr) {
    PLOG(ERROR) << "Failed to create a command recording file at " << path;
  }
  return file;
}

CommandRecord::BufferAccess MakeAccess(int32_t handle, int32_t offset,
                                       uint32_t size, const std::string& file) {
  CommandRecord::BufferAccess access;
  access.set_handle(handle);
  access.set_offset(offset);
  access.set_size(size);
  access.set_file(file);
  return access;
}

}  // namespace

CommandRecorder::CommandRecorder(const std::string& path)
    : path_(path),
      file_(CreateRecordFile(path)),
      is_enabled_(file_ != nullptr) {}

void CommandRecorder::RecordCommands(const CommandMessages& commands) {
  if (!IsEnabled()) return;
  CommandRecordFile file;
  *file.add_record()->mutable_commands() = commands;
  Write(file);
}

void CommandRecorder::RecordStatuses(const CommandStatusMessages& statuses) {
  if (!IsEnabled()) return;
  CommandRecordFile file;
  *file.add_record()->mutable_statuses() = statuses;
  Write(file);
}

void CommandRecorder::RecordBufferAlloc(uint32_t size, uint32_t align,
                                        int32_t handle) {
  if (!IsEnabled()) return;
  CommandRecordFile file;
  auto* const alloc = file.add_record()->mutable_buffer_alloc();
  alloc->set_size(size);
  alloc->set_align(align);
  alloc->set_handle(handle);
  Write(file);
}

void CommandRecorder::RecordBufferFree(int32_t handle) {
  if (!IsEnabled()) return;
  CommandRecordFile file;
  file.add_record()->mutable_buffer_free()->set_handle(handle);
  Write(file);
}

void CommandRecorder::RecordBufferRead(int32_t handle, int32_t offset,
                                       uint32_t size, const void* data) {
  if (!IsEnabled()) return;
  CommandRecordFile file;
  *file.add_record()->mutable_buffer_read() =
      MakeAccess(handle, offset, size, WriteFile("read_", size, data));
  Write(file);
}

void CommandRecorder::RecordBufferWrite(int32_t handle, int32_t offset,
                                        uint32_t size, const void* data) {
  if (!IsEnabled()) return;
  CommandRecordFile file;
  *file.add_record()->mutable_buffer_write() =
      MakeAccess(handle, offset, size, WriteFile("write_", size, data));
  Write(file);
}

void CommandRecorder::Write(const CommandRecordFile& file) {
  absl::MutexLock lock(&mutex_);
  if (!file.SerializeToZeroCopyStream(file_.get()) || !file_->Flush()) {
    LOG(ERROR) << "Failed to record to " << path_;
  }
}

std::string CommandRecorder::WriteFile(const char* prefix, uint32_t size,
                                       const void* data) {
  int number;
  {
    absl::MutexLock lock(&mutex_);
    number = next_file_++;
  }
  const auto [folder, name] = base::SplitFilePath(path_);
  const std::string files = base::JoinPath(folder.empty() ? "." : folder,
                                           absl::StrCat(name, "_files"));
  const std::string path = base::JoinPath(files, absl::StrCat(prefix, number));
  if (!base::MakeDirectories(files)) {
    LOG(ERROR) << "Failed to create directories in " << files;
    return path;
  }
  const auto file = CreateFile(path);
  if (file == nullptr) {
    PLOG(ERROR) << "Failed to open file at " << path;
    return path;
  }
  if (size != 0) {
    CodedOutputStream stream(file.get());
    stream.WriteRaw(data, static_cast<int>(size));
  }
  if (!file->Flush()) LOG(ERROR) << "Failed to write all data to " << path;
  return path;
}

}  // namespace ipu
