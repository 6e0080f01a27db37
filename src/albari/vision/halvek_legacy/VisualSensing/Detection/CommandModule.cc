#include "albari/vision/halvek_legacy/VisualSensing/Detection/CommandModule.h"
