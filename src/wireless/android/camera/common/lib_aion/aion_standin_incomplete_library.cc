// An ION library that lacks all entry points but one, see aion_standin.h.

extern "C" void AIonInit(void*, void*, void*) {}
