// Death tests start their own program again. The kernel cannot run it when it
// was built for another processor, so this execv() asks the emulator, for every
// program that the kernel refuses.

#include <errno.h>
#include <unistd.h>

#include <vector>

extern "C" int execv(const char* path, char* const arguments[]) {
  execve(path, arguments, environ);
  if (errno != ENOEXEC) return -1;
  std::vector<const char*> command = {QUILL_EMULATOR, path};
  for (int i = 1; arguments[i - 1] != nullptr; ++i) {
    command.push_back(arguments[i]);
  }
  return execvp(command[0], const_cast<char* const*>(command.data()));
}
