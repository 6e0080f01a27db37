/*
 * Keeps a way to the user open while the rest of the process writes to a log. LogToFile copies the
 * two standard descriptors into streams of its own, then points the originals at the file. Print
 * and Fail use the copies, or the standard streams before that.
 */
#include "console.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

namespace camera_host {
namespace {

std::FILE* user_output = stdout;
std::FILE* user_errors = stderr;
std::string* log_path = nullptr;  // Null while the log goes to the user.

}  // namespace

void LogToFile(const std::string& path) {
  const int log = open(path.c_str(), O_CREAT | O_TRUNC | O_WRONLY, 0644);
  if (log < 0) Fail("cannot write " + path);
  // Text still in the buffer would otherwise end up in the log.
  std::fflush(stdout);
  user_output = fdopen(dup(STDOUT_FILENO), "w");
  user_errors = fdopen(dup(STDERR_FILENO), "w");
  dup2(log, STDOUT_FILENO);
  dup2(log, STDERR_FILENO);
  close(log);
  log_path = new std::string(path);
}

void Print(const std::string& text) {
  std::fputs(text.c_str(), user_output);
  std::fflush(user_output);
}

void Fail(const std::string& message) {
  std::fprintf(user_errors, "camera_host: %s\n", message.c_str());
  std::exit(1);
}

void FailAsLogged(const std::string& message) {
  if (log_path == nullptr) Fail(message);
  Fail(message + "; " + *log_path + " says why");
}

}  // namespace camera_host
