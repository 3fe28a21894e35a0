// Follows edits that are made in the host's views, and shows the engine's image there.
#pragma once

void forgetHookView(); // which view the user worked in last
