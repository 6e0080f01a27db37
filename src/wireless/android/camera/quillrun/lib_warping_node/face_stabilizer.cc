#include "wireless/android/camera/quillrun/lib_warping_node/face_stabilizer.h"
