// What the commands on mining share.
#pragma once

// Fails the command once masternodes produce the blocks. The caller holds cs_main.
void RequireMining();
