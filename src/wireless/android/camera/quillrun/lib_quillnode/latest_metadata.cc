#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"
