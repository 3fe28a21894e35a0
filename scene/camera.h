// The engine's camera follows the camera that the document renders through.
#pragma once

struct CameraState {};
