// The pages of the manual: what each one is about, in words. Parameters, ranges and defaults are added from the tables.
#pragma once

#include "c4d.h"

#include <filesystem>
#include <span>
#include <string>
#include <string_view>

namespace manual {

// What the user does, and what follows.
struct Note {
    std::string_view what, does;
};
struct Notes {
    std::string_view title;
    std::initializer_list<Note> list;
};

struct Page {
    std::string_view file, title, text;
    Int32 type = 0;                             // the class that it describes
    Int32 parameter = 0, value = 0;             // set before: the page is about one kind of the class
    Int32 lamp = -1;                            // the type of the host's light that bears the tag
    Int32 topic = 0;                            // by which a help button asks for it, unless by its class
    std::initializer_list<Int32> settings = {}; // pages of the settings window
    Bool options = false;                       // of the whole module
    Bool toolbar = false;                       // lists the buttons of the viewer
    Bool kindsFirst = false;                    // what its kinds have of their own is used the most
    Bool gallery = false;                       // shows the pages about its kinds, with their pictures
    Bool twin = false;                          // says what another page says, under a name that the module asks for
    std::initializer_list<std::string_view> steps = {};
    std::string_view scene = {};  // what the steps lead to, in scenes/: it is rendered for the page
    std::string_view window = {}; // its picture in examples/pictures
    std::string_view lists = {};  // the section whose pages it names
    std::initializer_list<Notes> notes = {};
};
struct Section {
    std::string_view id, title; // the id is that of its heading in the contents
    std::span<const Page> pages;
};

std::span<const Section> sections();
std::span<const Page> tasks(); // how to get what people come for

// What a task leads to, below the folder of the manual's sources.
std::filesystem::path sceneOf(const Page& task, const std::filesystem::path& sources);

// The picture of a type, below the folder of the manual and that of its sources, whether there is one or not.
std::string pictureOf(Int32 type, Int32 kind);
std::string pictureOf(std::string_view scene);

} // namespace manual
