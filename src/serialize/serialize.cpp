/*
 * Throws stream failures from one place, outside the serialization templates.
 */
#include "serialize/serialize.h"

#include <ios>

void ThrowStreamFailure(const char* text)
{
    throw std::ios_base::failure(text);
}
