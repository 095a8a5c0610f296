// The workbench: the program's own code on the command line, for its developers.
#include <cstdio>

int main() { std::puts("workbench"); }
