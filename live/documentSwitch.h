// What follows when another document becomes the active one, and when the rendered one is closed.
#pragma once

void followActiveDocument();
