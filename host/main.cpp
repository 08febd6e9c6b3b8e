/*
 * Hands over to RunHost, whose result becomes the exit code.
 */
#include "host/program.h"

int main(int argc, char **argv)
{
    return RunHost(argc, argv);
}
