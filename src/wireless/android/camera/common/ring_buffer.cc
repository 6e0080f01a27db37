#include "wireless/android/camera/common/ring_buffer.h"
