#include "wireless/android/camera/eis/lib_eis/frame_records.h"
