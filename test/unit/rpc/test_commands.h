#pragma once

// Commands of the tests: "testecho" gives its first parameter back, "testerror" fails and is not
// allowed in safe mode, "testhidden" is hidden, "testmute" has no help.

// Lets calls through. May be called by every test.
void FinishWarmup();
