#pragma once

#include "primitives/script.h"

// A script that a block producer pays to. The wallet keeps a key behind it, which returns to its
// pool when the object goes unless KeepScript was called, which comes before anybody sees the
// block.
class CReserveScript
{
public:
    virtual ~CReserveScript() = default;
    virtual void KeepScript() {}

    CScript reserveScript;
};
