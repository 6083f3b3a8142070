/*
 * Reads a number from an environment variable, or keeps the given value if it is unset.
 */
#pragma once
#include <cstdlib>
inline float Tune(const char* name, float value)
{
    const char* text = std::getenv(name);
    return text ? std::atof(text) : value;
}
