// What the commands on mining share. The caller holds cs_main.
#pragma once

// Fails the command once masternodes produce the blocks: after their first one, or already when the
// next one will be theirs.
void RequireMining();
void RequireNextMined();
