// What the start does for the masternode services, beside its steps in steps.h.
#pragma once

// Makes the peers' messages reach every service. Called once, before the network starts.
void RegisterServiceHandlers();
