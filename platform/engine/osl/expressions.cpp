/*
 * Turns parsed expressions into steps, and holds the functions that many of these steps call while
 * a shader runs. Such a function reads and writes the memory of the run at the places in its Code
 * and returns the step to go on with. On the compiling side, expression() chooses by kind and
 * returns a Value: a type with a place, perhaps with an offset known only at run time, or braces
 * that wait for a type. value() goes further and leaves a plain place that can be read. After an
 * error a Value of the likely or unknown type goes on, so that one mistake does not bring up
 * others.
 */
#include "osl/generator.h"

#include <algorithm>

namespace Lumora::Osl {
namespace {

using Int = std::int32_t;

// ---- steps

template <int N>
const Code* copyWords(Run& run, const Code* code) {
    run.put(code->to, run.get<std::array<Word, N>>(code->from[0]));
    return code + 1;
}
// F is part of the type, so each conversion is a step of its own without a pointer to look up.
template <class T, T (*F)(float)>
const Code* fromReal(Run& run, const Code* code) {
    run.put(code->to, F(run.get<float>(code->from[0])));
    return code + 1;
}
// The int becomes a float first, so the same F serves both kinds of number.
template <class T, T (*F)(float)>
const Code* fromInt(Run& run, const Code* code) {
    run.put(code->to, F(float(run.get<Int>(code->from[0]))));
    return code + 1;
}
float same(float v) {
    return v;
}
Vec3 splat(float v) {
    return Vec3{v};
}
Int toInt(float v) {
    // Casting a float that does not fit is undefined in C++, so the ends are caught first: 3e9
    // gives INT32_MAX. The limits are powers of two, which a float holds exactly.
    return std::isnan(v) ? 0 : v >= 2147483648.F ? INT32_MAX : v <= -2147483648.F ? INT32_MIN : Int(v);
}

// to = words further on: from[0] is the index, from[1] what was there before, from[2] the words of an element.
const Code* indexStep(Run& run, const Code* code) {
    // An index outside stays in the array: 7 of 3 elements gives the last. Reads and writes that
    // use this offset rely on it, for they check nothing themselves.
    const Int index = std::clamp(run.get<Int>(code->from[0]), 0, code->number - 1);
    run.put(code->to, index * code->from[2] + run.get<Int>(code->from[1]));
    return code + 1;
}
const Code* loadStep(Run& run, const Code* code) {
    // from[0] is the place of the whole, and the word at from[1] says how far into it to go.
    std::memcpy(run.at(code->to), run.at(code->from[0] + run.get<Int>(code->from[1])),
                std::size_t(code->number) * sizeof(Word));
    return code + 1;
}
const Code* storeStep(Run& run, const Code* code) {
    // The mirror of loadStep: here the offset belongs to the target.
    std::memcpy(run.at(code->to + run.get<Int>(code->from[1])), run.at(code->from[0]),
                std::size_t(code->number) * sizeof(Word));
    return code + 1;
}

template <class T>
const Code* isTrue(Run& run, const Code* code) {
    // NaN is not equal to 0 and so counts as true. A triple is false only when it equals Vec3{}.
    run.put(code->to, Int(!(run.get<T>(code->from[0]) == T{})));
    return code + 1;
}
const Code* textIsTrue(Run& run, const Code* code) {
    run.put(code->to, Int(!run.text(run.get<Text>(code->from[0])).empty()));
    return code + 1;
}
const Code* notStep(Run& run, const Code* code) {
    run.put(code->to, Int(!run.get<Int>(code->from[0])));
    return code + 1;
}
const Code* skipIf(Run& run, const Code* code) {
    // Jumps are relative to the step itself, so a number of 1 would simply go on.
    return run.get<Int>(code->from[0]) ? code + code->number : code + 1;
}
const Code* skipUnless(Run& run, const Code* code) {
    return run.get<Int>(code->from[0]) ? code + 1 : code + code->number;
}
const Code* skip(Run&, const Code* code) {
    return code + code->number;
}

const Code* joinStep(Run& run, const Code* code) {
    run.put(code->to,
            Vec3{run.get<float>(code->from[0]), run.get<float>(code->from[1]), run.get<float>(code->from[2])});
    return code + 1;
}

} // namespace

// ---- values from place to place

Generator::Value Generator::loaded(const Value& value) {
    // An offset of 0 means that the place is already fixed, and no step is needed.
    if (!value.offset) return value;
    const int words = value.type.words();
    return {.type = value.type, .at = emit(loadStep, words, {value.at, value.offset}, words, false), .passing = true};
}

// One step makes one type of another.
Code Generator::conversion(const Value& from, const Type& to, int at) {
    // Only builds the step and does not add it: choice() writes it over one it kept free, while
    // others take its function and number for a step of their own.
    Code code{nullptr, at, {from.at}, to.words()};
    const bool whole = from.type.base == Type::integer;
    // A number is widened to a float, a triple or a matrix. What none of the cases takes is copied
    // word for word, which needs the same layout on both sides.
    if (from.type.isNumber() && to == Type{Type::real} && whole)
        code.step = fromInt<float, same>;
    else if (from.type.isNumber() && to.isTriple())
        code.step = whole ? fromInt<Vec3, splat> : fromReal<Vec3, splat>;
    else if (from.type.isNumber() && to == Type{Type::matrix})
        code.step = whole ? fromInt<Matrix, scaling> : fromReal<Matrix, scaling>;
    else
        code.step = code.number == 1 ? copyWords<1> : code.number == 3 ? copyWords<3> : copyStep;
    return code;
}

Generator::Value Generator::converted(const Value& from, const Type& to, const Position& at, const std::string& what) {
    // Braces have no type of their own, so the target decides what their parts are.
    if (from.braces) return ofBraces(*from.braces, to, what);
    const int cost = costOf(from.type, to);
    if (cost < 0) messages.error(at, what + " is " + to.name() + ", not " + from.type.name());
    // An unknown type comes from something that was reported before; it passes in silence with the
    // type that was asked for.
    if (cost < 0 || from.type.base == Type::unknown || to.base == Type::unknown) return {.type = to};
    Value value = loaded(from);
    if (from.type.isNumber() && from.type != to) {
        // The place 0 is only filler: emit finds one for the result.
        const Code code = conversion(value, to, 0);
        return {.type = to, .at = emit(code.step, code.number, {value.at}, code.number), .passing = true};
    }
    // The words stay as they are and only the type changes, so this costs no step.
    value.type = to;
    return value;
}

// Elements of an array, fields of a structure, or the numbers of a triple.
Generator::Value Generator::ofBraces(const Expression& braces, const Type& to, const std::string& what) {
    if (to.base == Type::unknown) {
        // The target is unknown, but the parts are still gone through to report their own errors.
        for (const Expression& part : braces.parts) expression(part);
        return {};
    }
    // A single part stands for the whole triple: {0.5} gives 0.5 three times, not 0.5, 0, 0.
    if (to.isTriple() && braces.parts.size() == 1)
        return converted(expression(braces.parts[0], to), to, braces.at, what);
    std::size_t most = std::size_t(std::max(0, to.array));
    const bool isMatrix = to == Type{Type::matrix} && braces.parts.size() > 1;
    // A negative `array` means no array. A matrix takes 16 numbers, but a single part is converted
    // as a whole, as with triples.
    if (to.array < 0) most = to.fields ? to.fields->fields.size() : to.isTriple() ? 3 : isMatrix ? 16 : 1;
    if (braces.parts.size() > most) {
        messages.error(braces.at, what + " has too many elements");
        return {.type = to};
    }
    Values parts;
    for (std::size_t i = 0; i < braces.parts.size(); i++) {
        const Type type = to.array >= 0               ? to.element()
                          : to.fields                 ? to.fields->fields[i].second
                          : to.isTriple() || isMatrix ? Type{Type::real}
                                                      : to;
        const Value part = expression(braces.parts[i], type);
        // Checked here so that the message has the position of the part. Braces inside braces are
        // left to converted, which comes back here with the type of the element.
        if (!part.braces && costOf(part.type, type) < 0) {
            messages.error(braces.parts[i].at, what + " cannot hold " + part.type.name());
            return {.type = to};
        }
        parts.push_back(converted(part, type, braces.parts[i].at, what));
    }
    return joined(std::move(parts), to);
}

Generator::Value Generator::joined(Values parts, const Type& type) {
    const int words = type.words();
    // After an error the places of the parts may mean nothing, so they are not read.
    if (messages.failed()) return {.type = type};
    // Parts that are all known become one constant, without a step at run time.
    const bool all = std::all_of(parts.begin(), parts.end(), [&](const Value& v) { return known(v); });
    const int at = all ? reserveConstant(words) : reserve(words);
    int next = at;
    // Constants have negative places, counted back from the end of the table.
    const Word* row = constants.data() + constants.size();
    if (all) {
        for (const Value& part : parts) {
            std::copy_n(row + part.at, part.type.words(), constants.end() + next);
            next += part.type.words();
        }
        return {.type = type, .at = at}; // the rest is 0
    }
    for (const Value& part : parts) {
        // Leaves `passing` out on purpose: of several parts only the last can have been made by
        // the last step, so each one is copied.
        move({.type = part.type, .at = part.at}, next);
        next += part.type.words();
    }
    if (next < at + words) {
        // Elements that were not given are set to 0 word by word, since the place may hold
        // something from an earlier pass of a loop. The bits of an int 0 are those of 0.0 too.
        const Value none{.type = {Type::integer}, .at = constant(Int(0))};
        for (; next < at + words; next++) move(none, next);
    }
    return {.type = type, .at = at};
}

// What the last step made may as well go straight to its place.
void Generator::move(const Value& from, int to) {
    if (messages.failed()) return;
    // For "a = b + c" the addition then writes to a itself and no copy is made. This holds only if
    // that step is the last one and no jump lands behind it: another way through the code would
    // come past without filling the new place.
    if (from.passing && code->size() > lastLabel && code->back().to == from.at) {
        code->back().to = to;
        return;
    }
    const Code step = conversion(from, from.type, to);
    run(step.step, to, {from.at}, step.number);
}

void Generator::assign(const Value& to, const Value& from) {
    // With an offset the target is known only at run time, so the last step cannot be sent there
    // and a store is needed.
    if (to.offset)
        run(storeStep, to.at, {from.at, to.offset}, to.type.words());
    else
        move(from, to.at);
}

Generator::Value Generator::truth(const Value& value, const Position& at) {
    const Type& type = value.type;
    Step step = nullptr;
    // An int is a condition as it is, and an unknown type has been reported already.
    if (type == Type{Type::integer} || type.base == Type::unknown) return value;
    if (type == Type{Type::real}) step = isTrue<float>;
    if (type == Type{Type::text}) step = textIsTrue;
    if (type.isTriple()) step = isTrue<Vec3>;
    // Arrays, structures and matrices end up here.
    if (!step) {
        messages.error(at, type.name() + " is no condition");
        return {};
    }
    return {.type = {Type::integer}, .at = emit(step, 1, {value.at}), .passing = true};
}

// ---- expressions

Generator::Value Generator::value(const Expression& e, const Type& wanted) {
    const Value value = expression(e, wanted);
    if (value.braces) return converted(value, wanted, e.at, "the value");
    return loaded(value);
}

Generator::Value Generator::expression(const Expression& e, const Type& wanted) {
    switch (e.kind) {
    case Expression::number:
        // Whole numbers up to 4294967295 keep their 32 bits, so that one becomes -1; larger ones
        // are cut to it first.
        if (e.whole)
            return {.type = {Type::integer},
                    .at = constant(Int(std::uint32_t(std::int64_t(std::min(e.value, 4294967295.0)))))};
        return {.type = {Type::real}, .at = constant(float(e.value))};
    case Expression::text:
        return {.type = {Type::text}, .at = constantText(e.word)};
    case Expression::name:
        if (const Value* found = find(e.word)) {
            // Any mention of the time marks the program for good, even if the value is not used
            // afterwards.
            program->followsTime |= found->at == kSurroundings + int(offsetof(Globals, time) / sizeof(Word));
            return *found;
        }
        messages.error(e.at, "'" + e.word + "' is not declared");
        // The entry has an unknown type, which later checks let through.
        scopes.back()[e.word] = {.assignable = true}; // told once
        return {.assignable = true};
    case Expression::braces:
        // Keeps a pointer to the expression, which has to outlive the Value.
        return {.braces = &e};
    case Expression::sequence:
        return sequence(e, wanted);
    case Expression::unary:
        return unary(e, wanted);
    case Expression::binary:
        return e.word == "&&" || e.word == "||" ? logical(e) : binary(e, wanted);
    case Expression::assignment:
        return assignment(e);
    case Expression::choice:
        return choice(e, wanted);
    case Expression::call:
        return call(e, wanted);
    case Expression::construct:
        return construct(e);
    case Expression::element:
        return element(e);
    case Expression::field:
        return field(e);
    case Expression::step:
        return step(e);
    }
    return {};
}

// The last one counts. Three known numbers in brackets are a vector, as metadata and converted notations have them.
Generator::Value Generator::sequence(const Expression& e, const Type& wanted) {
    Values parts;
    // All parts are worked out for their effects, but only the last is told the wanted type. (1,
    // 2, 3) becomes a vector, while (a, 2, 3) with a variable a is just 3.
    for (const Expression& part : e.parts) parts.push_back(value(part, &part == &e.parts.back() ? wanted : Type()));
    if (parts.size() != 3 ||
        !std::all_of(parts.begin(), parts.end(), [&](const Value& v) { return known(v) && v.type.isNumber(); }))
        return parts.back();
    for (Value& part : parts) part = converted(part, {Type::real}, e.at, "the number");
    return joined(std::move(parts), {Type::vector});
}

Generator::Value Generator::unary(const Expression& e, const Type& wanted) {
    const Value inner = value(e.parts[0], wanted);
    // Made anew without `assignable`, so "+a" cannot be written to.
    if (e.word == "+") return {.type = inner.type, .at = inner.at, .passing = inner.passing};
    if (e.word != "!") return operation(e.word, {inner}, e.at, wanted);
    const Value is = truth(inner, e.at);
    return {.type = {Type::integer}, .at = emit(notStep, 1, {is.at}), .passing = true};
}

Generator::Value Generator::binary(const Expression& e, const Type& wanted) {
    static constexpr std::string_view comparisons[] = {"==", "!=", "<", ">", "<=", ">="};
    const bool compares = std::find(std::begin(comparisons), std::end(comparisons), e.word) != std::end(comparisons);
    // What is wanted of a comparison is its int, which says nothing about the two sides.
    const Type inner = compares ? Type() : wanted;
    Value a = value(e.parts[0], inner);
    a.passing = false; // its step is no longer the last one
    return operation(e.word, {a, value(e.parts[1], inner)}, e.at, wanted);
}

// The right side counts only when the left one does not decide.
Generator::Value Generator::logical(const Expression& e) {
    // Both sides write to this one word, so the result is there whichever way the code takes.
    const int at = reserve(1);
    const Value left = truth(value(e.parts[0]), e.at);
    move(left, at);
    // Tests the word itself: for "||" a true left side jumps over the right one and stays as the
    // result, for "&&" a false one does.
    const std::size_t decided = jump(e.word == "||" ? skipIf : skipUnless, at);
    const Value right = truth(value(e.parts[1]), e.at);
    move(right, at);
    land(decided);
    // Both sides as numbers other than 0 are true; as an int it is 1.
    return {.type = {Type::integer}, .at = emit(isTrue<Int>, 1, {at}), .passing = true};
}

Generator::Value Generator::choice(const Expression& e, const Type& wanted) {
    // The steps lie in this order: test, jump to the other side, first value, its move, jump to
    // the end, second value, its move. Only one of the two values is worked out in a run.
    const Value test = truth(value(e.parts[0]), e.at);
    const std::size_t otherwise = jump(skipUnless, test.at);
    const Value yes = value(e.parts[1], wanted);
    const std::size_t moved = jump(skip); // becomes the step that moves the value, once its type is known
    const std::size_t end = jump(skip);
    land(otherwise);
    const Value no = value(e.parts[2], wanted);
    // The result takes the type that both can become: "c ? 1 : 0.5" is a float, as the int widens.
    const bool widens = costOf(yes.type, no.type) >= 0;
    if (!widens && costOf(no.type, yes.type) < 0)
        messages.error(e.at, "'?' chooses between " + yes.type.name() + " and " + no.type.name());
    // Nothing below may patch or move steps once there was an error.
    if (messages.failed()) return {.type = yes.type};
    const Type type = widens ? no.type : yes.type;
    const int at = reserve(type.words());
    (*code)[moved] = conversion(yes, type, at);
    // The first value is converted by the step kept free for it, the second one here; both end in
    // the same place.
    move({.type = type, .at = converted(no, type, e.at, "the value").at}, at);
    land(end);
    return {.type = type, .at = at};
}

Generator::Value Generator::assignment(const Expression& e) {
    // The left side is gone through once, so "a[i++] += 1" counts i once and uses the same offset
    // for reading and writing.
    const Value to = expression(e.parts[0]);
    if (!to.assignable) messages.error(e.at, "this cannot be written to");
    Value from = expression(e.parts[1], to.type);
    // The word is the operator of a compound assignment and is empty for a plain "=".
    if (!e.word.empty())
        from = operation(e.word, {loaded(to), from.braces ? converted(from, to.type, e.at, "the value") : loaded(from)},
                         e.at, to.type);
    from = converted(from, to.type, e.at, "the variable");
    if (!messages.failed()) assign(to, from);
    // Compares places rather than names, so writing to a field or a fixed element of a parameter
    // counts as well.
    const auto holds = [&](const Value& parameter) {
        return to.at >= parameter.at && to.at < parameter.at + parameter.type.words();
    };
    if (function && function->forgets && std::ranges::any_of(function->parameters, holds)) {
        messages.warning(e.at, "the caller does not get this value: declare the parameter as 'output'");
        function->forgets = false; // told once
    }
    // Gives the place back, so that "a = b = c" goes on with what b now holds.
    return to;
}

Generator::Value Generator::step(const Expression& e) {
    const Value place = expression(e.parts[0]);
    if (!place.assignable || !(place.type.isNumber() || place.type.base == Type::unknown)) {
        messages.error(e.at, "only variables with a number can be counted up or down");
        return {.type = place.type};
    }
    if (messages.failed()) return {.type = place.type};
    Value old = loaded(place);
    // The old value is the result here. Without an offset, `old` is the variable's own place,
    // which is about to be overwritten, so it is copied first.
    if (e.whole) old = {.type = old.type, .at = emit(copyWords<1>, 1, {old.at}, 1, false)};
    // The amount comes with its sign, so counting down adds a negative number.
    const Value one{.type = {Type::integer}, .at = constant(Int(e.value))};
    const Value next = operation("+", {old, one}, e.at, place.type);
    assign(place, next);
    return e.whole ? old : Value{.type = place.type, .at = place.at, .offset = place.offset};
}

Generator::Value Generator::element(const Expression& e) {
    const Value all = expression(e.parts[0], {Type::color}); // "noise(P)[0]"
    const Value index = value(e.parts[1]);
    if (index.type.base != Type::integer && index.type.base != Type::unknown)
        messages.error(e.at, "an index is an int, not " + index.type.name());
    Type type;
    int count = 3;
    if (all.type.array >= 0) {
        type = all.type.element();
        count = all.type.array;
    } else if (all.type.isTriple()) {
        type = {Type::real};
    } else if (all.type.base == Type::matrix) {
        // Four words a row, so m[1][2] is word 1 * 4 + 2 = 6 of the matrix.
        type = {Type::real, 4}; // a row
        count = 4;
    } else if (all.type.base != Type::unknown) {
        messages.error(e.at, all.type.name() + " has no elements");
    }
    if (messages.failed() || all.braces) return {.type = type, .assignable = all.assignable};
    Value found{.type = type, .at = all.at, .offset = all.offset, .assignable = all.assignable};
    const int words = type.words();
    if (!known(index)) {
        // Offsets add up over nested elements. If there is none yet, its place is given as 0 and
        // the step reads word 0 of the run, which therefore must hold 0.
        found.offset = emit(indexStep, 1, {index.at, all.offset, words}, count, false);
        return found;
    }
    const int i = read<Int>(index);
    if (i < 0 || i >= count) messages.warning(e.at, "there is no element " + std::to_string(i));
    // A known index moves the place itself and needs no step: element 2 of a color at 10 is at 12.
    // One outside is held at the nearest end, as indexStep does at run time.
    found.at += std::clamp(i, 0, count - 1) * words;
    return found;
}

Generator::Value Generator::field(const Expression& e) {
    const Value all = expression(e.parts[0]);
    if (all.type.base == Type::unknown) return {.assignable = all.assignable};
    Value found{.at = all.at, .offset = all.offset, .assignable = all.assignable};
    if (all.type.isTriple() && e.word.size() == 1) {
        // Letters three apart mean the same number: 'b' is at 5, and 5 % 3 = 2, like 'z'.
        const std::size_t place = std::string_view("xyzrgb").find(e.word);
        if (place != std::string_view::npos) {
            found.type = {Type::real};
            found.at += int(place % 3);
            return found;
        }
    }
    if (all.type.base == Type::structure && all.type.array < 0)
        for (const auto& [name, type] : all.type.fields->fields) {
            // Fields lie one behind the other in the order of their declaration, so the place
            // moves on by the words of each one passed.
            found.type = type;
            if (name == e.word) return found;
            found.at += type.words();
        }
    messages.error(e.at, all.type.name() + " has no field '" + e.word + "'");
    return {.assignable = all.assignable};
}

// color(1, 0, 0), point("object", x, y, z), vec3(a, b, c), (float)a
Generator::Value Generator::construct(const Expression& e) {
    const Type type = typeOf(e.word);
    const std::string name = type.name();
    if (type.base == Type::structure) {
        // Fewer values than fields are allowed, and joined sets the rest to 0.
        if (e.parts.size() > type.fields->fields.size()) {
            messages.error(e.at, name + " has fewer fields");
            return {.type = type};
        }
        Values fields;
        for (std::size_t i = 0; i < e.parts.size(); i++) {
            const auto& [field, fieldType] = type.fields->fields[i];
            fields.push_back(converted(expression(e.parts[i], fieldType), fieldType, e.at, "'" + field + "'"));
            fields.back().passing = false;
        }
        return joined(std::move(fields), type);
    }
    Values values;
    for (const Expression& part : e.parts) {
        // A single value is told the type, which helps to choose what it returns; among several,
        // each one stands for itself.
        values.push_back(value(part, e.parts.size() == 1 ? type : Type()));
        if (values.back().type.base == Type::unknown) return {.type = type};
    }
    // Texts in front are names of spaces: color("hsv", 0.5, 1, 1) has one space and three numbers.
    // A text on its own is not taken for a space.
    std::size_t spaces = 0;
    while (values.size() > 1 && spaces < values.size() && values[spaces].type == Type{Type::text}) spaces++;
    const std::size_t numbers = values.size() - spaces;
    // A triple takes 1 or 3 numbers and at most one space. A matrix takes 1 or 16 with at most one
    // space, or two spaces and no number. Everything else takes one value.
    const bool count = type.isTriple()             ? (numbers == 1 || numbers == 3) && spaces < 2
                       : type.base == Type::matrix ? (numbers == 1 && spaces < 2) || (numbers == 16 && spaces < 2) ||
                                                         (numbers == 0 && spaces == 2)
                                                   : numbers == 1 && spaces == 0;
    if (!count || type.base == Type::nothing) {
        messages.error(e.at, name + " is not made of " + std::to_string(values.size()) + " values");
        return {.type = type};
    }
    // conversion() has no step from float to int, so it is done here, where the shader asks for it
    // in writing.
    if (numbers == 1 && spaces == 0 && type.base == Type::integer && values[0].type == Type{Type::real})
        return {.type = type, .at = emit(fromReal<Int, toInt>, 1, {values[0].at}), .passing = true};
    for (std::size_t i = spaces; i < values.size(); i++) {
        // A number on its own is converted to the whole type, so color(0.5) is grey; several are
        // made floats and put together below.
        const Type wanted = numbers == 1 ? type : Type{Type::real};
        if (costOf(values[i].type, wanted) < 0) {
            messages.error(e.at, name + " is not made of " + values[i].type.name());
            return {.type = type};
        }
        values[i] = converted(values[i], wanted, e.at, name);
    }
    // With two spaces and no number this has no place yet, and fromSpace gets it like that.
    Value made{.type = type};
    if (numbers == 1)
        made = values[spaces];
    else if (numbers == 3)
        made = {.type = type,
                .at = emit(joinStep, 3, {values[spaces].at, values[spaces + 1].at, values[spaces + 2].at}),
                .passing = true};
    else if (numbers == 16)
        made = joined(Values(values.begin() + std::ptrdiff_t(spaces), values.end()), type);
    // For a value that already has the type, `made` is the variable itself; this keeps "color(c)"
    // from being written to.
    made.assignable = false;
    return spaces && !messages.failed() ? fromSpace(made, values, spaces, e.at) : made;
}

} // namespace Lumora::Osl
