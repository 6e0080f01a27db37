/*
 * Puts a program's text between two fixed pieces of HTML. The text stands in a pre element, and
 * when the page has loaded, the script there cuts it into words and numbers and wraps each in a
 * span. Spans with the same text are painted together.
 */
#include "korvane/compiler/representation/hover_highlight_page.h"

#include "absl/strings/str_replace.h"

namespace korvane {
namespace {

// A browser drops the line break right behind the pre tag, so the text begins in its first line.
constexpr char kBeforeText[] = R"(
<!doctype html>
<head>
</head>
<body>
<pre id="hover_highlight">
)";

// A word needs two characters or more and may contain dots. Each newly selected text moves on to
// the next of the nine colors.
constexpr char kBehindText[] = R"(
</pre>
</body>
<script>
const colors = ["#fbb4ae", "#b3cde3", "#ccebc5", "#decbe4", "#fed9a6",
                "#ffffcc", "#e5d8bd", "#fddaec", "#f2f2f2"];
let color = 0;
const selected = new Set();
const spans = new Map();  // From a text to its places.

function paint(text, background) {
  for (const span of spans.get(text)) span.style.background = background;
}

function addSpan(text, number) {
  const span = document.createElement("span");
  span.id = "match" + number;
  span.className = "match";
  span.textContent = text;
  span.onmouseover = () => {
    if (!selected.has(text)) paint(text, colors[color]);
  };
  span.onmouseout = () => {
    if (!selected.has(text)) paint(text, "");
  };
  span.onmousedown = () => {
    if (selected.delete(text)) return;
    selected.add(text);
    color = (color + 1) % colors.length;
  };
  if (!spans.has(text)) spans.set(text, []);
  spans.get(text).push(span);
  return span;
}

window.onload = () => {
  const page = document.getElementById("hover_highlight");
  const text = page.textContent;
  const nodes = [];
  let end = 0;
  let number = 0;
  for (const match of text.matchAll(/-?[0-9]+|[a-zA-Z_][a-zA-Z0-9_.$]+/g)) {
    nodes.push(text.slice(end, match.index), addSpan(match[0], number++));
    end = match.index + match[0].length;
  }
  page.replaceChildren(...nodes, text.slice(end));
};
</script>
)";

}  // namespace

// The text stays as it is but for what a browser would take for a tag or, in
// pairs such as add&not, for a character.
std::string MakeHoverHighlightPage(const std::string& text) {
  // At each place the longest pattern wins, so an arrow is replaced by itself and stays readable,
  // while the "<" of "</pre>" is escaped.
  return kBeforeText +
         absl::StrReplaceAll(
             text, {{"&not", "&amp;not"}, {"<", "&lt;"}, {"<-", "<-"}}) +
         kBehindText;
}

}  // namespace korvane
