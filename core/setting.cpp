/*
 * Moves option values between typed fields, gadgets and the host's containers. A field is a
 * variant of pointers, and each visitor picks its branch at compile time from the type pointed to.
 * Loading numbers ends in the Float version of assign, so limits are applied in one place. The id
 * layout used by store must match the one load expects.
 */
#include "core/setting.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

namespace setting {

// The value type behind a field, without the atomic around it.
template <class T>
struct Plain {
    using Type = T;
};
// Unwraps atomics, so that the type tests below treat an atomic Int32 like a plain one.
template <class T>
struct Plain<std::atomic<T>> {
    using Type = T;
};
template <class Pointer>
using PlainType = typename Plain<std::remove_pointer_t<Pointer>>::Type;

// With choices of ids 5, 7 and 9, value 7 gives place 1 if byPlace is set, otherwise 7. An
// unlisted value gives -1.
Int32 toGadget(const Look& look, Int32 value) {
    const auto found = std::ranges::find(look.choices, value, &table::Choice::id);
    if (found == look.choices.end()) return -1;
    return look.byPlace ? Int32(found - look.choices.begin()) : value;
}

// Tries the value itself, then the usual one, then the first choice. The list must not be empty,
// because front() is taken without a test.
Int32 findShownChoice(const Look& look, Int32 value, const Val& usual) {
    if (std::ranges::count(look.choices, value, &table::Choice::id)) return value;
    const Bool hasUsual = usual && std::ranges::count(look.choices, usual.toInt(), &table::Choice::id);
    return hasUsual ? usual.toInt() : look.choices.front().id;
}

// Reverses toGadget: place 1 of ids 5, 7 and 9 gives 7. An entry outside the list is returned
// unchanged.
Int32 fromGadget(const Look& look, Int32 entry) {
    const Bool listed = look.byPlace && entry >= 0 && entry < std::ssize(look.choices);
    return listed ? look.choices[std::size_t(entry)].id : entry;
}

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

void assign(const Field& field, Float value) {
    std::visit(
        [&](auto* target) {
            using T = PlainType<decltype(target)>;
            if constexpr (std::is_same_v<T, Bool>) {
                *target = value != 0;
            } else if constexpr (std::is_arithmetic_v<T>) {
                using Limits = std::numeric_limits<T>;
                // Clamped before the cast, since converting a float beyond the target's range is
                // undefined: 1e12 becomes 2147483647 in an Int32. NaN leaves the field as it was.
                if (!std::isnan(value)) *target = T(std::clamp(value, Float(Limits::lowest()), Float(Limits::max())));
            }
        },
        field);
}

// A UInt32 takes ten Bool entries, id to id + 9, so those ids must stay free of other options. The
// value 5 sets id and id + 2; bits above the tenth aren't stored. The stored argument matters only
// for the types left after that branch.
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

void storeValue(BaseContainer& container, Int32 id, const Val& value) {
    // A value of type none writes nothing, so an entry already there survives.
    switch (value.type) {
    case Val::Type::none:
        break;
    case Val::Type::boolean:
        container.SetBool(id, value.toBool());
        break;
    case Val::Type::integer:
        container.SetInt32(id, value.toInt());
        break;
    case Val::Type::real:
        container.SetFloat(id, value.toFloat());
        break;
    case Val::Type::vector:
        container.SetVector(id, value.number);
        break;
    case Val::Type::text:
        container.SetString(id, String(value.text));
        break;
    case Val::Type::file:
        container.SetFilename(id, Filename());
        break;
    }
}

Bool load(const BaseContainer& container, Int32 id, const Field& field) {
    // NaN is the default handed to the container, which makes a missing entry distinguishable from
    // a stored 0.
    constexpr Float kNothing = std::numeric_limits<Float>::quiet_NaN();
    return std::visit(
        [&](auto* target) -> Bool {
            using T = PlainType<decltype(target)>;
            if constexpr (std::is_same_v<T, Vector>) {
                const Vector value = container.GetVector(id, Vector(kNothing));
                const Bool fits = std::isfinite(value.x) && std::isfinite(value.y) && std::isfinite(value.z);
                if (fits) *target = value;
                return fits;
            } else if constexpr (std::is_same_v<T, String> || std::is_same_v<T, Filename>) {
                // Texts have no such marker, so the entry's type decides; on a mismatch the field
                // keeps its value.
                if (container.GetType(id) !=
                    (std::is_same_v<T, String> ? dataType::typeString : dataType::typeFilename))
                    return false;
                if constexpr (std::is_same_v<T, String>)
                    *target = container.GetString(id);
                else
                    *target = container.GetFilename(id);
                return true;
            } else if constexpr (std::is_same_v<T, UInt32>) {
                *target = 0;
                // Rebuilds the number from the ten entries of store; a missing one counts as a
                // clear bit, hence the result is true in any case.
                for (Int32 bit = 0; bit < 10; ++bit) *target |= UInt32(container.GetBool(id + bit)) << bit;
                return true;
            } else {
                const Float value = container.GetFloat(id, kNothing);
                if (!std::isfinite(value)) return false;
                // Goes through assign for its clamping and its conversion to Bool.
                assign(field, value);
                return true;
            }
        },
        field);
}

} // namespace setting
