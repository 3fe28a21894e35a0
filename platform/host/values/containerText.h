// A container as text, in the form that scene files use, with or without links.
#pragma once

#include "c4d/container.h"

#include <string>
#include <string_view>

// Appends one entry a line. Links and raw pointers mean nothing outside their run and are written as empty ones.
void writeContainer(const BaseContainer& container, std::string& text);
// False for damaged text; the container then stays as it was.
Bool readContainer(std::string_view text, BaseContainer& container);
