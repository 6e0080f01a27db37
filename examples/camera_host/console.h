#ifndef EXAMPLES_CAMERA_HOST_CONSOLE_H_
#define EXAMPLES_CAMERA_HOST_CONSOLE_H_

#include <string>

namespace camera_host {

// The library logs to the phone's system log, and on other machines to standard
// error; its solvers write to standard output. From here on, all that goes to a
// file instead, and only the functions below reach the user.
void LogToFile(const std::string& path);

void Print(const std::string& text);

// Ends the program with a message.
[[noreturn]] void Fail(const std::string& message);
// The same for what the library did not do: its log has the reason.
[[noreturn]] void FailAsLogged(const std::string& message);

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_CONSOLE_H_
