// A camera host in plain C, which also stands in for the phone's log.

#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "zenv_quillrun.h"

// Applies to builds with 4-byte pointers only. Elsewhere the first half is true and nothing is
// checked.
_Static_assert(sizeof(void*) != 4 || sizeof(QuillFrameDimension) == 16,
               "phones have this layout");
_Static_assert(sizeof(void*) != 4 || sizeof(QuillFrame) == 100,
               "phones have this layout");

// Rows are 2048 bytes apart but show 1920, which leaves 128 bytes of padding in each.
enum { kWidth = 1920, kHeight = 1080, kStride = 2048, kNumFrames = 10 };
// Brightness takes 2048 * 1080 = 2211840 bytes. The colours have half as many rows of the same
// length, which makes 3317760 in all.
enum { kLumaSize = kStride * kHeight, kFrameSize = kLumaSize * 3 / 2 };
// Differs from the zeros that the test puts into the input's padding, so copied padding can be
// told from untouched padding.
enum { kPadding = 0xA5 };

static int failures = 0;
// Holds the latest message only, cut to 1023 characters.
static char last_line[1024];

// Defined in the test program, so that the library's log calls land here. The text goes through
// "%s" because it may itself contain percent signs.
int __android_log_write(int priority, const char* tag, const char* text) {
  (void)priority;
  (void)tag;
  snprintf(last_line, sizeof(last_line), "%s", text);
  return 1;
}

// Counts a failure and goes on, so one run reports all of them.
static void Expect(int holds, const char* what) {
  if (holds) return;
  printf("FAILED: %s\n", what);
  ++failures;
}

// Checks two things: that the call was refused, and that the latest log line contains the message.
// The call is an argument, so it has run and logged before this body starts.
static void ExpectRefused(int refused, const char* message) {
  Expect(refused, message);
  if (strstr(last_line, message) == NULL) {
    printf("FAILED: expected \"%s\", logged \"%s\"\n", message, last_line);
    ++failures;
  }
  // Without this, a later refusal that logs nothing could pass on an old message.
  last_line[0] = '\0';
}

// Both planes share one allocation that starts at base_ptr[0]. The caller frees that pointer
// alone.
static QuillFrame MakeFrame(void) {
  QuillFrame frame = {0};
  uint8_t* const pixels = malloc(kFrameSize);
  if (pixels == NULL) exit(1);
  memset(pixels, kPadding, kFrameSize);
  frame.num_planes = 2;
  for (int i = 0; i < 2; ++i) {
    // The second plane is 960 x 540: its width counts UV pairs, which again fill 1920 bytes.
    frame.width[i] = kWidth >> i;
    frame.height[i] = frame.scanline[i] = kHeight >> i;
    frame.stride[i] = kStride;
    // The colours start right behind row 1079. Row() relies on this to count through both planes.
    frame.base_ptr[i] = pixels + i * kLumaSize;
  }
  return frame;
}

// The Y rows, then the UV rows: all have the same length.
static uint8_t* Row(const QuillFrame* frame, int row) {
  // Takes rows 0 to 1619. Row 1080 is the first with colours.
  return frame->base_ptr[0] + (size_t)row * kStride;
}

// Fills the visible bytes with a repeatable pseudo-random pattern and leaves the padding alone.
// The seed wraps at 32 bits. The top byte is used because the low bits of such a generator repeat
// after few steps: seed 0 gives 1013904223 >> 24 = 60 as the first byte.
static void Draw(QuillFrame* frame, uint32_t seed) {
  for (int row = 0; row < kHeight * 3 / 2; ++row) {
    for (int x = 0; x < kWidth; ++x) {
      seed = seed * 1664525 + 1013904223;
      Row(frame, row)[x] = seed >> 24;
    }
  }
}

// Compares the 1920 visible bytes of each row, then expects the 128 behind them to hold the value
// from MakeFrame. A copy of whole 2048-byte rows would fail at x = 1920.
static int IsCopyWithoutPadding(const QuillFrame* copy,
                                const QuillFrame* original) {
  for (int row = 0; row < kHeight * 3 / 2; ++row) {
    if (memcmp(Row(copy, row), Row(original, row), kWidth) != 0) return 0;
    for (int x = kWidth; x < kStride; ++x) {
      if (Row(copy, row)[x] != kPadding) return 0;
    }
  }
  return 1;
}

static void TestCopiesFrames(void) {
  // The lengths count the letters of the names without the closing zero.
  const QuillFrameDimension dims[] = {{{"frame_in", 8}, kWidth, kHeight},
                                      {{"frame_out", 9}, kWidth, kHeight}};
  QuillFrame inputs[kNumFrames], outputs[kNumFrames];
  QuillNode* const node = QuillNodeCreate(QUILL_COPY_NODE);
  Expect(node != NULL, "node type 1 exists");
  QuillNodeHALSetupFrameDimension(node, dims, 2);
  for (int id = 0; id < kNumFrames; ++id) {
    inputs[id] = MakeFrame();
    outputs[id] = MakeFrame();
    Draw(&inputs[id], id);
    // The copy must not depend on the input's padding.
    for (int row = 0; row < kHeight * 3 / 2; ++row) {
      memset(Row(&inputs[id], row) + kWidth, 0, kStride - kWidth);
    }
    Expect(QuillNodeBindFrame(node, "frame_in", id, &inputs[id]),
           "input is bound");
    Expect(QuillNodeBindFrame(node, "frame_out", id, &outputs[id]),
           "output is bound");
  }
  for (int id = 0; id < kNumFrames; ++id) {
    QuillFrame result = {0};
    QuillNodeHALCallProcessFrame(node, id);
    Expect(IsCopyWithoutPadding(&outputs[id], &inputs[id]),
           "the output shows the input, and its padding is untouched");
    // Looks at the pointer only if the call succeeded. Equal pointers show that no other buffer
    // was put in the output's place.
    Expect(QuillNodeGetFrame(node, "frame_out", id, &result) &&
               result.base_ptr[0] == outputs[id].base_ptr[0],
           "the host gets its own output back");
  }
  // Destroyed before the pixels are freed, as the node was given pointers to them.
  QuillNodeDestroy(node);
  for (int id = 0; id < kNumFrames; ++id) {
    free(inputs[id].base_ptr[0]);
    free(outputs[id].base_ptr[0]);
  }
}

static void TestRefusesNonsense(void) {
  QuillFrame frame = {0};
  float data = 0;
  QuillNode* const node = QuillNodeCreate(QUILL_COPY_NODE);

  ExpectRefused(QuillNodeCreate(0) == NULL,
                "Unrecognized node_type in QuillNodeCreate!");
  Expect(QuillNodeInitStatic(1) == 0, "type 1 has nothing to prepare");
  // Returns nothing, so the next line passes 1 as refused and checks only the message.
  QuillNodeDestroy(NULL);
  ExpectRefused(1, "QuillNodeDestroy called with a null node ptr!");
  ExpectRefused(!QuillNodeBindFrame(NULL, "frame_in", 0, &frame),
                "QuillNodeBindFrame called with a null node ptr!");

  ExpectRefused(!SendDataToQuillNode(node, 18, 2, 1, 0, 0, NULL),
                "SendDataToQuillNode called with a null data ptr!");
  // This tag is known by name but not expected from the host. The next call uses a tag that is not
  // known at all.
  ExpectRefused(!SendDataToQuillNode(node, 5, 4, 1, 0, 0, &data),
                "HALSendDataToQuillNode received unexpected metadata: "
                "noise_profile");
  // The tag lies above 2147483647, so the message shows it correctly only if it is printed as
  // unsigned.
  ExpectRefused(
      !ReceiveDataFromQuillNode(node, 4000000000, 2, 1, 0, 0, &data),
      "HALReceiveDataFromQuillNode received unknown tag_id 4000000000!");

  ExpectRefused(!QuillNodeSetProperty(node, NULL, 2, 1, 0, &data),
                "HALSetProperty has received nullptr property_name!");
  ExpectRefused(!QuillNodeGetProperty(node, "gain", 2, 1, 0, &data),
                "HALGetProperty received unknown property_name = gain!");
  // The name is accepted here, so it is the type code that causes the refusal. The expected text
  // must follow the library's to the letter.
  ExpectRefused(!QuillNodeSetProperty(node, "frame_in", 77, 1, 0, &data),
                "Call ArrayStaticCastCopy with imcompatible types: 77 vs. 9");

  ExpectRefused(!QuillNodeBindFrame(node, NULL, 0, &frame),
                "HALBindFrame has received nullptr port_name!");
  ExpectRefused(!QuillNodeBindFrame(node, "frame_in", 0, NULL),
                "HALBindFrame has received nullptr frame!");
  ExpectRefused(!QuillNodeGetFrame(node, "frame", 0, &frame),
                "HALGetFrame received unknown port_name = frame!");
  QuillNodeDestroy(node);
}

int main(void) {
  TestCopiesFrames();
  TestRefusesNonsense();
  printf("%d failures\n", failures);
  // Not the count itself: an exit status keeps only 8 bits, so 256 failures would look like
  // success.
  return failures != 0;
}
