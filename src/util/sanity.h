// Self tests of the runtime libraries, run before anything else at start-up. They never throw;
// false means that the platform cannot be trusted with the program.
#pragma once

bool glibc_sanity_test();
bool glibcxx_sanity_test();
