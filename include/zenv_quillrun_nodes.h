#ifndef ZENV_QUILLRUN_NODES_H_
#define ZENV_QUILLRUN_NODES_H_

// The numbers by which a camera host asks libzenv_quillrun.so for nodes. Hosts
// include zenv_quillrun.h.
enum QuillNodeType {
  QUILL_COPY_NODE = 1,        // Hands frames through: something to begin with.
  QUILL_LOW_LIGHT_NODE = 2,   // Takes the noise out of dark videos.
  QUILL_WARPING_NODE = 3,     // Steadies selfie videos, corrects wide angles.
  QUILL_STABILIZER_NODE = 4,  // Steadies videos of the camera on the back.
};

#endif  // ZENV_QUILLRUN_NODES_H_
