// The 2D drawing interface.
#pragma once
