// How mixing takes part in the running node.
#pragma once

class CConnman;

// Hands the mixing messages and their inventory type to client, server and store. Called before the
// network starts.
void RegisterMixingHandlers();

// The bodies of the thread of a masternode, and of that of any other node. They run until they are
// interrupted; in lite mode, and when they have run before, they return at once.
void ThreadCheckMixwellServer(CConnman& connman);
void ThreadCheckMixwellClient(CConnman& connman);
