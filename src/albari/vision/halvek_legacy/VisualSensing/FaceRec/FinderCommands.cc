#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FinderCommands.h"
