#ifndef KORVANE_COMPILER_REPRESENTATION_HOVER_HIGHLIGHT_PAGE_H_
#define KORVANE_COMPILER_REPRESENTATION_HOVER_HIGHLIGHT_PAGE_H_

#include <string>

namespace korvane {

// An HTML page with this text, where a word or number lights up everywhere when
// the pointer rests on one of its places. A click keeps it lit. With a
// program's text, this shows where its registers are used.
std::string MakeHoverHighlightPage(const std::string& text);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_HOVER_HIGHLIGHT_PAGE_H_
