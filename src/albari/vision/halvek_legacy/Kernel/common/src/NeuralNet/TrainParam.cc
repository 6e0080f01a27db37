#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/TrainParam.h"
