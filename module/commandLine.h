// The module's switches on the host's command line.
#pragma once

struct CommandLineArguments;

// Sets every argument that it takes to null. True: an export or a choice of devices was taken.
bool readCommandLine(CommandLineArguments& commandLine);
