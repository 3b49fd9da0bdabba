// The connection manager, for the commands that cannot do without it.
#pragma once

class CConnman;

// Fails the command while the node has no network.
CConnman& EnsureConnman();
