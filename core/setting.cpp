#include "core/setting.h"

#include <type_traits>

namespace setting {

// The value type behind a field, without the atomic around it.
template <class T>
struct Plain {
    using Type = T;
};
template <class T>
struct Plain<std::atomic<T>> {
    using Type = T;
};
template <class Pointer>
using PlainType = typename Plain<std::remove_pointer_t<Pointer>>::Type;

void assign(const Field& field, const Val& value) {
    std::visit(
        [&](auto* target) {
            using T = PlainType<decltype(target)>;
            if constexpr (std::is_same_v<T, Vector>)
                *target = value.number;
            else if constexpr (std::is_same_v<T, String> || std::is_same_v<T, Filename>)
                *target = String(value.text);
            else
                *target = T(value.number.x);
        },
        field);
}

void store(BaseContainer& container, Int32 id, const Field& field, Stored stored) {
    std::visit(
        [&](auto* source) {
            using T = PlainType<decltype(source)>;
            if constexpr (std::is_same_v<T, Vector>)
                container.SetVector(id, *source);
            else if constexpr (std::is_same_v<T, String>)
                container.SetString(id, *source);
            else if constexpr (std::is_same_v<T, Filename>)
                container.SetFilename(id, *source);
            else if constexpr (std::is_same_v<T, UInt32>)
                for (Int32 bit = 0; bit < 10; ++bit) container.SetBool(id + bit, *source >> bit & 1);
            else if (const T value = *source; stored == Stored::boolean || std::is_same_v<T, Bool>)
                container.SetBool(id, value != 0);
            else if (stored == Stored::real || std::is_floating_point_v<T>)
                container.SetFloat(id, Float(value));
            else
                container.SetInt32(id, Int32(value));
        },
        field);
}

void load(const BaseContainer& container, Int32 id, const Field& field) {
    std::visit(
        [&](auto* target) {
            using T = PlainType<decltype(target)>;
            if constexpr (std::is_same_v<T, Vector>)
                *target = container.GetVector(id);
            else if constexpr (std::is_same_v<T, String>)
                *target = container.GetString(id);
            else if constexpr (std::is_same_v<T, Filename>)
                *target = container.GetFilename(id);
            else if constexpr (std::is_same_v<T, UInt32>) {
                *target = 0;
                for (Int32 bit = 0; bit < 10; ++bit) *target |= UInt32(container.GetBool(id + bit)) << bit;
            } else if constexpr (std::is_same_v<T, Bool>)
                *target = container.GetBool(id);
            else if constexpr (std::is_floating_point_v<T>)
                *target = T(container.GetFloat(id));
            else
                *target = container.GetInt32(id);
        },
        field);
}

} // namespace setting
