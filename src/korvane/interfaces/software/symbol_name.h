#ifndef KORVANE_INTERFACES_SOFTWARE_SYMBOL_NAME_H_
#define KORVANE_INTERFACES_SOFTWARE_SYMBOL_NAME_H_

#include <cstdint>
#include <string>
#include <string_view>

// Names of the numbers that a stage program only learns when it is run. Stored
// applications contain them, so they must not change.
namespace common::software {

enum class LoopBound : int32_t { kStart = 0, kEnd = 1, kStep = 2 };

// "__blur.start.0" for the columns (dimension 0) of the program "blur".
std::string MakeLoopBoundSymbolName(std::string_view program, LoopBound bound,
                                    int32_t dimension);

// "__blur.image.input.left" and the like, for one side or property of a buffer.
std::string MakeInputSymbolName(std::string_view program,
                                std::string_view buffer, std::string_view key);
std::string MakeOutputSymbolName(std::string_view program,
                                 std::string_view buffer, std::string_view key);
std::string MakePaddingSymbolName(std::string_view program,
                                  std::string_view buffer,
                                  std::string_view key);
// "__blur.image.lb_addr": one of the registers that lead to a line buffer.
std::string MakeLineBufferSymbolName(std::string_view program,
                                     std::string_view buffer,
                                     std::string_view key);
std::string MakeUpdateBoundSymbolName(std::string_view program,
                                      std::string_view buffer,
                                      std::string_view key);

}  // namespace common::software

#endif  // KORVANE_INTERFACES_SOFTWARE_SYMBOL_NAME_H_
