// Buffers that the ray library owns.
#pragma once

#include <embree3/rtcore.h>

#include <new>

namespace Lumora::Render {

// Throws when there is no memory for it.
template <class... Form>
void* makeBuffer(RTCGeometry geometry, RTCBufferType type, Form... form) {
    void* buffer = rtcSetNewGeometryBuffer(geometry, type, form...);
    return buffer ? buffer : throw std::bad_alloc();
}

} // namespace Lumora::Render
