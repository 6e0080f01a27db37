#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ChannelArr.h"
