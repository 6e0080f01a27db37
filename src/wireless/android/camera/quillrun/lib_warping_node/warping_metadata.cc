#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"
