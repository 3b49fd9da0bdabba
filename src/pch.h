// Precompiled for every source file: only what nearly all of them use. Loading a large precompiled
// header costs more than it saves, so measure before adding to it.
#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>
