#include "albari/vision/halvek_legacy/VisualSensing/Detection/WorkerModule.h"
