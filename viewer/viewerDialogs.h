// Two small questions of the viewer's menus. Both return when they are closed.
#pragma once

class RenderBuffer;

void renameStoredImage(RenderBuffer& image);
void showAgreement();
