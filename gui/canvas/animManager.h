// Moves values smoothly from one number to another.
#pragma once

class cAnimManager {};

extern cAnimManager* animManagerRef; // the controller's
