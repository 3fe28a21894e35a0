// Two small questions of the viewer's menus. Both return when they are closed.
#pragma once

struct RenderBuffer;

void renameStoredImage(RenderBuffer& image);
void showAgreement();
