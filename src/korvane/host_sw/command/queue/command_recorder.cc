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

}  // namespace

CommandRecorder::CommandRecorder(const std::string& path)
    : path_(path),
      file_(CreateRecordFile(path)),
      is_enabled_(file_ != nullptr) {}

template <typename Fill>
void CommandRecorder::Write(const Fill& fill) {
  CommandRecordFile record;
  fill(record.add_record());
  absl::MutexLock lock(&mutex_);
  if (!record.SerializeToZeroCopyStream(file_.get())) {
    LOG(ERROR) << "Failed to record to " << path_;
  }
}

void CommandRecorder::RecordCommands(const CommandMessages& commands) {
  if (!IsEnabled()) return;
  Write([&](CommandRecord* record) { *record->mutable_commands() = commands; });
}

void CommandRecorder::RecordStatuses(const CommandStatusMessages& statuses) {
  if (!IsEnabled()) return;
  Write([&](CommandRecord* record) { *record->mutable_statuses() = statuses; });
}

void CommandRecorder::RecordBufferAlloc(uint32_t size, uint32_t align,
                                        int32_t handle) {
  if (!IsEnabled()) return;
  Write([=](CommandRecord* record) {
    auto* const alloc = record->mutable_buffer_alloc();
    alloc->set_size(size);
    alloc->set_align(align);
    alloc->set_handle(handle);
  });
}

void CommandRecorder::RecordBufferFree(int32_t handle) {
  if (!IsEnabled()) return;
  Write([=](CommandRecord* record) {
    record->mutable_buffer_free()->set_handle(handle);
  });
}

void CommandRecorder::RecordBufferRead(int32_t handle, int32_t offset,
                                       uint32_t size, const void* data) {
  if (!IsEnabled()) return;
  const std::string file = WriteFile("read_", size, data);
  Write([&](CommandRecord* record) {
    auto* const access = record->mutable_buffer_read();
    access->set_handle(handle);
    access->set_offset(offset);
    access->set_size(size);
    access->set_file(file);
  });
}

void CommandRecorder::RecordBufferWrite(int32_t handle, int32_t offset,
                                        uint32_t size, const void* data) {
  if (!IsEnabled()) return;
  const std::string file = WriteFile("write_", size, data);
  Write([&](CommandRecord* record) {
    auto* const access = record->mutable_buffer_write();
    access->set_handle(handle);
    access->set_offset(offset);
    access->set_size(size);
    access->set_file(file);
  });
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
