#include "forms/form_commands.h"

#include "host/program.h"

// The program with one more command for scripts, which opens its common forms with sample data.
int main(int argc, char **argv)
{
    return RunHost(argc, argv, FormCommands);
}
