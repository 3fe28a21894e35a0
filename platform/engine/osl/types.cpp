#include "osl/types.h"

namespace Lumora::Osl {

std::string Type::name() const {
    static constexpr const char* names[] = {"unknown", "void",  "int",    "float",  "string",
                                            "color",   "point", "vector", "normal", "matrix"};
    std::string text = base == structure ? "struct " + fields->name : names[base];
    if (array >= 0) text += "[" + (array > 0 ? std::to_string(array) : "") + "]";
    return text;
}

int Type::words() const {
    int one = 1;
    if (base == nothing) one = 0;
    if (base >= color && base <= normal) one = 3;
    if (base == matrix) one = 16;
    if (base == structure) {
        one = 0;
        for (const auto& [name, type] : fields->fields) one += type.words();
    }
    return array >= 0 ? one * array : one;
}

int costOf(const Type& from, const Type& to) {
    if (from.base == Type::unknown || to.base == Type::unknown || from == to) return 0;
    if (from.array >= 0 || to.array >= 0) {
        const bool fits = from.array >= 0 && to.array >= 0 && (to.array == 0 || from.array >= to.array);
        return fits && from.element() == to.element() ? 1 : -1;
    }
    if (from.isTriple() && to.isTriple()) return 1;
    if (from.base == Type::integer && to.base == Type::real) return 2;
    if (from.isNumber() && to.isTriple()) return 4;
    if (from.isNumber() && to.base == Type::matrix) return 8;
    return -1;
}

} // namespace Lumora::Osl
