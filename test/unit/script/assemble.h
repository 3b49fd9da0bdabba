#pragma once

#include "primitives/script.h"

#include <string>

// Makes a script of text: opcodes without their "OP_", numbers as the script language pushes them,
// 0x... for raw bytes and 'text' for a push of it.
CScript Assemble(const std::string& text);
