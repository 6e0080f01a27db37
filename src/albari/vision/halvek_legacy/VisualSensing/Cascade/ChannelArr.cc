#include "albari/vision/halvek_legacy/VisualSensing/Cascade/ChannelArr.h"
