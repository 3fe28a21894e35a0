// The way of the settings into the engine. A pin is read before it is written: what has not changed starts no new
// image.
#pragma once

#include "settings/tables/tables.h"

#include <functional>

// Each answers whether the pin had another value.
Bool setPin(Lumora::ApiNode& node, Lumora::Pin pin, Bool value);
Bool setPin(Lumora::ApiNode& node, Lumora::Pin pin, Int32 value);
Bool setPin(Lumora::ApiNode& node, Lumora::Pin pin, Float32 value);
Bool setPin(Lumora::ApiNode& node, Lumora::Pin pin, const Vector& value);
Bool setAttribute(Lumora::ApiItem& item, Lumora::Attribute attribute, Int32 value);

// Writes all rows that have a pin, in their order. `before` hears the key of each row, so that what no row can say is
// done in its place.
using BeforeRow = std::function<void(setting::Text key)>;
Bool pushRows(setting::Rows<Settings> rows, Settings& settings, Lumora::ApiNode& node, const BeforeRow& before = {});
