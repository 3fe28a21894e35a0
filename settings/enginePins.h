// The way of the settings into the engine.
#pragma once

#include "core/engine/enginePin.h"
#include "settings/tables/tables.h"

#include <functional>

// Writes all rows that have a pin, in their order. `before` hears the key of each row, so that what no row can say is
// done in its place.
using BeforeRow = std::function<void(setting::Text key)>;
Bool pushRows(setting::Rows<Settings> rows, Settings& settings, Lumora::ApiNode& node, const BeforeRow& before = {});
