// How the host looks: colours, and windows drawn into pictures.
#pragma once

#include <memory>
#include <string>

#include "platform/host/windows/gadget.h"
#include "platform/host/windows/menus.h"

class BaseBitmap;

// Scales the source part onto the target.
void paintBitmap(cairo_t* context, const BaseBitmap& bitmap, const Rect& target, const Rect& source, Bool withAlpha,
                 Float opacity = 1);

struct SurfaceDeleter {
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};
using Surface = std::unique_ptr<cairo_surface_t, SurfaceDeleter>;

// For a picture of that many points, with the pixels that the screen has for them.
Surface makeSurface(Int32 width, Int32 height);

struct MenuTitle {
    MenuEntry menu;
    Rect place; // in the window
};
std::vector<MenuTitle> menuTitles(const Window& window); // of its menu bar
Int32 menuBarHeight(const Window& window);
struct TabTitle {
    Int32 page;
    String name;
    Rect place; // in the tab group
};
constexpr Int32 kTabHeight = 23;
std::vector<TabTitle> tabTitles(const Gadget& tabs, Int32 width); // in as many lines as that takes

Int32 frameHeight(const Window& window); // title and menu bar, above the window's place

// The whole window with frame, menu bar and every gadget. Unfolded it is large enough to show what scrolling and a
// small window would hide.
Surface paintWindow(Window& window, Bool unfolded);
// All open windows as they lie over each other, with the menus that stand open, bubble help and pointer. `only` leaves
// out the others but for pop-up windows.
Surface paintScreen(const std::vector<OpenMenu>& menus, const GeDialog* only = nullptr);
Bool writePng(cairo_surface_t* surface, const std::string& path);
