// What options mean together. Called once, by the program's entry, when the options are read and
// the network is selected, and before the node starts.
#pragma once

// Sets up the log as the options want it and writes its banner.
void InitLogging();

// Gives options the values that follow from others. What the user gave stays, except where it
// cannot go together.
void InitParameterInteraction();
