// What is written in the language itself: headers that scripts include, and functions with several results.
#pragma once

#include <string_view>

namespace Lumora::Osl {

const char* headerText(std::string_view name);   // null: there is none of the name
const char* functionText(std::string_view name); // all forms of one function; null likewise

} // namespace Lumora::Osl
