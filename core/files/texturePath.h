// From file names, as users type them and host libraries hand them over, to files on the disk. A missing document is
// the active one where nothing else is said.
#pragma once

#include "c4d.h"

#include <span>

// Names with a folder come back untested. A bare name is searched when asked or when a folder is suggested; empty: not
// found. What lies only in a library of the host is copied into the "tex" folder beside the scene.
String resolveTexturePath(const BaseDocument* document, const Filename& name, const Filename& suggestedFolder,
                          Bool search);
// As a node remembers a file that the user chose: the name alone when it is found by that, so that the scene can move.
String getNameToStore(const BaseDocument* document, const Filename& file);
// Of an image texture, which keeps the result until its name changes or the file goes.
String getImageTexturePath(const BaseDocument* document, BaseList2D* imageTexture);
// The user's texture folders, at the start: names are searched there last, and in all folders below them.
void setTextureFolders(std::span<const String> chosen);

Filename makeAbsolutePath(const BaseDocument* document, const Filename& name); // only "./" and "../"
// Of a file that is to be written; what has no root lies beside the scene.
String resolvePathTokens(BaseDocument* document, const String& path, Int32 frame = 1);

// Without the suffix of a format that is written. "shot.v2" is a whole name: its files are not those of "shot.v1".
Filename withoutFormat(const Filename& name);
// The file of one frame, in a folder that exists: the number follows the name, unless "$frame" stands in it. Empty
// without a name.
String getFrameFile(BaseDocument* document, const Filename& name, Int32 frame, const String& suffix,
                    const String& separator = {});

std::vector<String> splitString(const String& text, const String& separator);
std::vector<String> splitPathFolders(const Filename& name);

// Bare names of the folders or of the files in a folder.
std::vector<Filename> listFolder(const String& folder, Bool folders);
// Every file in and below it, as a path relative to it.
std::vector<String> listFilesBelow(const String& folder);
Filename getResourceFolder();            // of the module
void showFolder(const Filename& folder); // for the user; what is a file or a program in its place stays closed
std::vector<Filename> listFolderMatching(const String& folder, const String& part, Bool folders);

// Gives all image textures of the document that show this file the same type of image data.
void syncSameFileTextures(const BaseList2D* imageTexture, const String& file, Int32 imageType);

// The engine's cache of textures; a folder that may be something else stays. False: it is still there.
Bool deleteTextureCache();
void askToDeleteTextureCache(); // a user who says no sees the folder
