#include "wireless/android/camera/common/plane_buffer.h"
