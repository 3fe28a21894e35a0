/*
 * Turns calls and operators of a shader into steps of the machine. Each argument is evaluated
 * first, then functionFor and builtInFor look for the overload whose conversions cost least, a
 * negative cost meaning that it does not fit. callBuiltIn emits a single step, while callFunction
 * moves the arguments into the fixed places of the compiled body, jumps there and copies results
 * and outputs back. Because those places are shared by all calls of a body, a recursive call goes
 * through callWithin, which puts them aside first. Operators take the same way through operation,
 * with eachField as the fallback for structures.
 */
#include "osl/generator.h"

#include <algorithm>

namespace Lumora::Osl {
namespace {

std::string listOf(const std::vector<Type>& types) {
    std::string list;
    for (const Type& type : types) list += (list.empty() ? "" : ", ") + type.name();
    return list;
}

} // namespace

Generator::Value Generator::call(const Expression& e, const Type& wanted) {
    Values arguments;
    for (const Expression& part : e.parts) arguments.push_back(expression(part));

    // A shader's own function may cost up to one more per argument than the built-in: with two
    // arguments, 2 still wins against 0, but 3 does not.
    int own = 0, builtIn = 0;
    const Function* function = functionFor(e.word, arguments, wanted, own);
    const BuiltIn* known = builtInFor(e.word, arguments, builtIn);
    // The library is asked only when nothing else fits, so it cannot displace a function of the
    // shader or a built-in. If it adds something, the search runs again.
    if (!function && !known && addFromLibrary(e.word)) function = functionFor(e.word, arguments, wanted, own);
    // What the shader defines wins, unless it fits worse.
    if (function && (!known || own <= builtIn + int(arguments.size()))) return callFunction(*function, arguments, e.at);
    // From here on no parameter of a shader function can give a list in braces its type, so it is
    // converted without a wanted one.
    for (std::size_t i = 0; i < arguments.size(); i++)
        if (arguments[i].braces) arguments[i] = converted(arguments[i], {}, e.at, "the value");
    if (known) return callBuiltIn(*known, e.word, arguments, e.at, wanted);
    if (const Special special = Generator::special(e.word)) return (this->*special)(e, std::move(arguments), wanted);
    if (const std::optional<Value> fields = eachField(e.word, arguments, e.at)) return *fields;
    // The name exists but nothing took these arguments, which deserves another message than an
    // unknown name.
    if (functions.contains(e.word) || builtIns().contains(e.word)) return refused(e, arguments);
    messages.error(e.at, "there is no function '" + e.word + "'");
    return {};
}

Generator::Value Generator::refused(const Expression& e, const Values& arguments) {
    std::vector<Type> types;
    for (const Value& argument : arguments) types.push_back(argument.type);
    messages.error(e.at, "'" + e.word + "' does not take (" + listOf(types) + ")");
    return {};
}

// `cost` is set only when something fits, and covers the arguments alone; the result affects the
// choice but not the comparison with built-ins.
const Generator::Function* Generator::functionFor(const std::string& name, const Values& arguments, const Type& wanted,
                                                  int& cost) const {
    const Function* best = nullptr;
    int bestRank = 0;
    const auto [first, last] = functions.equal_range(name);
    for (auto f = first; f != last; ++f) {
        const std::vector<Type>& parameters = f->second->parameters;
        if (parameters.size() != arguments.size()) continue;
        int sum = 0;
        for (std::size_t i = 0; i < arguments.size() && sum >= 0; i++) {
            // A list in braces has no type yet, so it goes with any parameter at a cost of 1.
            const int one = arguments[i].braces ? 1 : costOf(arguments[i].type, parameters[i]);
            sum = one < 0 ? -1 : sum + one;
        }
        if (sum < 0) continue;
        // Arguments weigh more than the result: a sum of 1 with a result that does not convert
        // ranks 48, ahead of a sum of 2 with a perfect result at 64. A result that does not
        // convert still leaves the function eligible.
        const int result = costOf(f->second->result, wanted), rank = 32 * sum + (result < 0 ? 16 : result);
        // On a tie the earlier function stays.
        if (best && rank >= bestRank) continue;
        best = f->second;
        bestRank = rank;
        cost = sum;
    }
    return best;
}

const BuiltIn* Generator::builtInFor(const std::string& name, const Values& arguments, int& cost) const {
    const BuiltIn* best = nullptr;
    const auto [first, last] = builtIns().equal_range(name);
    for (auto f = first; f != last; ++f) {
        const auto& wanted = f->second.arguments;
        if (wanted.size() != arguments.size()) continue;
        int sum = 0;
        for (std::size_t i = 0; i < arguments.size() && sum >= 0; i++) {
            const Type& type = arguments[i].type;
            // `color` in the table means any triple, so a point or normal costs as little as a
            // color.
            int one = wanted[i].base == Type::color && type.isTriple() ? 0 : costOf(type, {wanted[i].base});
            // A number is not turned into a matrix here: the operators have entries for a number
            // beside a matrix, and other functions refuse it.
            if (arguments[i].braces || (wanted[i].base == Type::matrix && type.isNumber())) one = -1;
            // An output needs something to write to, so an overload with outputs drops out when
            // given a mere value.
            if (wanted[i].written && !arguments[i].assignable) one = -1;
            sum = one < 0 ? -1 : sum + one;
        }
        // `cost` belongs to the caller and says nothing until a first match exists, hence the test
        // of `best`.
        if (sum < 0 || (best && sum >= cost)) continue;
        best = &f->second;
        cost = sum;
    }
    return best;
}

// Operators of structures are functions with names of their own.
Generator::Value Generator::operation(const std::string& sign, const Values& arguments, const Position& at,
                                      const Type& wanted) {
    // The endings of names such as __operator__add__. A sign used on structures must be listed,
    // since names.at throws for others.
    static const std::map<std::string_view, const char*> names = {
        {"+", "add"},   {"-", "sub"}, {"*", "mul"},  {"/", "div"},  {"%", "mod"},  {"==", "eq"},
        {"!=", "ne"},   {"<", "lt"},  {">", "gt"},   {"<=", "le"},  {">=", "ge"},  {"&", "bitand"},
        {"|", "bitor"}, {"^", "xor"}, {"<<", "shl"}, {">>", "shr"}, {"~", "compl"}};
    std::vector<Type> types;
    bool structure = false;
    for (const Value& argument : arguments) {
        // An argument of unknown type ends the matter without a message here.
        if (argument.type.base == Type::unknown && !argument.braces) return {};
        structure |= argument.type.base == Type::structure;
        types.push_back(argument.type);
    }
    int cost = 0;
    if (structure) {
        // "-" with one argument is a different function from subtraction and so has its own name.
        const std::string name = arguments.size() == 1 && sign == "-" ? "neg" : names.at(sign);
        if (const Function* function = functionFor("__operator__" + name + "__", arguments, wanted, cost))
            return callFunction(*function, arguments, at);
        // Comes second, so that an operator the shader defines for its structure is preferred to
        // the one made from the fields.
        if (const std::optional<Value> fields = eachField(sign, arguments, at)) return *fields;
    } else if (const BuiltIn* known = builtInFor(sign, arguments, cost)) {
        return callBuiltIn(*known, sign, arguments, at, wanted);
    }
    messages.error(at, "'" + sign + "' does not go with " +
                           (types.size() == 2 ? types[0].name() + " and " + types[1].name() : types[0].name()));
    return {};
}

// Structures without functions of their own: what works for a number goes through their fields.
std::optional<Generator::Value> Generator::eachField(const std::string& name, const Values& arguments,
                                                     const Position& at) {
    Type type;
    for (const Value& argument : arguments) {
        if (argument.type.base != Type::structure) continue;
        // All structures among the arguments must be of one type. Numbers and the like may stand
        // beside them and then serve every field, as in structure * 2.
        if (type.base == Type::structure && type != argument.type) return {};
        type = argument.type;
    }
    if (type.base != Type::structure || type.array >= 0 || type.fields->fields.empty()) return {};
    const bool compares = name == "==" || name == "!=";
    Values given, results;
    for (const Value& argument : arguments) {
        // Loaded once, ahead of the loop, and marked as not passing because each field reads from
        // the same values again.
        given.push_back(loaded(argument));
        given.back().passing = false;
    }
    int offset = 0;
    for (const auto& [field, fieldType] : type.fields->fields) {
        Values part = given;
        for (Value& value : part)
            if (value.type == type) value = {.type = fieldType, .at = value.at + offset};
        // Fields lie one behind the other, so the next begins where the words of this one end.
        offset += fieldType.words();
        int cost = 0;
        const BuiltIn* known = builtInFor(name, part, cost);
        const Type::Base base = fieldType.isTriple() ? Type::color : fieldType.base;
        // The result must fit back into the field, or be an integer for a comparison. A function
        // such as length, which makes a number of a triple, is therefore refused for a structure
        // with a triple field.
        if (!known || fieldType.array >= 0 || known->result != (compares ? Type::integer : base)) return {};
        // The field must match without conversion: a function for real numbers does not reach an
        // integer field this way.
        for (std::size_t i = 0; i < part.size(); i++)
            if (given[i].type == type && known->arguments[i].base != base) return {};
        results.push_back(callBuiltIn(*known, name, part, at, fieldType));
        results.back().passing = false;
    }
    if (!compares) return joined(std::move(results), type);
    // Equal means that all fields are equal, unequal that at least one differs. The comparisons
    // give 0 or 1, so the bitwise operators suffice.
    Value all = results[0];
    for (std::size_t i = 1; i < results.size(); i++)
        all = operation(name == "==" ? "&" : "|", {all, results[i]}, at, {});
    return all;
}

Generator::Value Generator::callBuiltIn(const BuiltIn& builtIn, const std::string& name, const Values& arguments,
                                        const Position& at, const Type& wanted) {
    Type type{builtIn.result};
    // The first triple among the arguments names the type, so a point plus a vector is a point.
    // Without one, the wanted type decides, and failing that it stays `color`.
    if (type.isTriple() && !builtIn.ofItsOwn) {
        const auto triple = std::find_if(arguments.begin(), arguments.end(),
                                         [](const Value& argument) { return argument.type.isTriple(); });
        if (triple != arguments.end())
            type = triple->type;
        else if (wanted.isTriple())
            type = wanted;
    }
    // After an error no more steps are made, but the type is still returned so that the rest can
    // be checked.
    if (messages.failed()) return {.type = type};
    int from[4] = {};
    std::vector<std::pair<Value, Value>> written; // an element of an array gets its result afterwards
    bool writes = false;
    for (std::size_t i = 0; i < arguments.size(); i++) {
        Value value = arguments[i];
        if (builtIn.arguments[i].written) {
            writes = true;
            // The step can write only to a fixed place, so the result goes to reserved words and
            // is assigned to the element once the step has run.
            if (value.offset) {
                const Value result{.type = value.type, .at = reserve(value.type.words())};
                written.emplace_back(value, result);
                value = result;
            }
        } else {
            const Type::Base base = builtIn.arguments[i].base;
            // A triple goes in as it is where any triple is taken, since a conversion would only
            // change its name.
            value = base == Type::color && value.type.isTriple() ? loaded(value)
                                                                 : converted(value, {base}, at, "'" + name + "'");
        }
        from[i] = value.at;
    }
    Value result{.type = type, .passing = !writes};
    const int words = type.words();
    // `from` has four places, so a built-in can take at most four arguments.
    switch (arguments.size()) {
    case 1:
        result.at = emit(builtIn.step, words, {from[0]}, 0, !writes);
        break;
    case 2:
        result.at = emit(builtIn.step, words, {from[0], from[1]}, 0, !writes);
        break;
    case 3:
        result.at = emit(builtIn.step, words, {from[0], from[1], from[2]}, 0, !writes);
        break;
    default:
        result.at = emit(builtIn.step, words, {from[0], from[1], from[2], from[3]}, 0, !writes);
    }
    // Must follow the step, which fills the reserved words.
    for (const auto& [place, value] : written) assign(place, value);
    return result;
}

Generator::Value Generator::callFunction(const Function& function, const Values& arguments, const Position& at) {
    Values given;
    for (std::size_t i = 0; i < arguments.size(); i++) {
        const std::string what = "'" + function.text->parameters[i].name + "'";
        const Type& type = function.parameters[i];
        const Type& from = arguments[i].type;
        // An output is copied back without conversion, so the variable must hold the same kind of
        // value: an integer variable cannot receive a real output, but a point can receive a
        // color.
        const bool alike =
            from.element() == type.element() || (from.isTriple() && type.isTriple()) || from.base == Type::unknown;
        if (function.text->parameters[i].output && !(arguments[i].assignable && alike))
            messages.error(at, "'" + function.text->name + "' writes to " + what);
        // A parameter whose array is 0 takes the argument as it comes, unless that is a list in
        // braces, which still has to be converted.
        given.push_back(type.array == 0 && !arguments[i].braces ? loaded(arguments[i])
                                                                : converted(arguments[i], type, at, what));
    }
    // Needed before the arguments are moved, because the body says where its parameters lie.
    const Compiled& body = compiled(function, given, at);
    if (messages.failed()) return {.type = function.result};
    // The body is still being compiled, so this call comes from inside it and must not overwrite
    // the words in use.
    if (body.open) return callWithin(function, body, std::move(given), arguments, at);
    for (std::size_t i = given.size(); i-- > 0;) {
        given[i].type = body.parameters[i].type;
        move(given[i], body.parameters[i].at);
    }
    run(callStep, body.returnTo, {}, body.place);
    label();
    // Taken right after the return, while the parameters still hold what the body left in them.
    takeOutputs(function, body, arguments, body.result.at);
    if (!function.result.words()) return {.type = function.result};
    // The next call puts its result in the same place.
    const Code copy = conversion(body.result, function.result, 0);
    // Without the copy, f(1) + f(2) would add the second result to itself.
    return {.type = function.result,
            .at = emit(copy.step, copy.number, {body.result.at}, copy.number, false),
            .passing = true};
}

// A call from within the function itself, or from one that it calls: its words are put aside.
Generator::Value Generator::callWithin(const Function& function, const Compiled& body, Values given,
                                       const Values& arguments, const Position& at) {
    // Counts the result and then each parameter, which is the layout the results are taken back
    // in.
    int words = function.result.words();
    for (std::size_t i = 0; i < given.size(); i++) {
        given[i] = {.type = body.parameters[i].type, .at = given[i].at};
        words += given[i].type.words();
        const int copy = reserve(given[i].type.words()); // it may be a parameter of this very call
        // In a function of a and b that calls itself with b and a, moving b straight into the
        // place of a would destroy a before it was read.
        move(given[i], copy);
        given[i].at = copy;
    }
    // Has to come before the parameters are filled, as they share their places with the outer
    // call.
    run(putAsideStep, 0, {body.frame, at.line});
    for (std::size_t i = 0; i < given.size(); i++) move(given[i], body.parameters[i].at);
    run(callStep, body.returnTo, {}, body.place);
    label();
    const int results = reserve(words); // the function's result with its parameters behind it
    // The results move to words of their own as the frame is restored, since they lie in places
    // that the outer call gets back.
    run(takeBackStep, results, {body.frame, body.result.at}, words);
    label();
    takeOutputs(function, body, arguments, results);
    return {.type = function.result, .at = results};
}

// `from`: where the result lies, with the parameters behind it.
void Generator::takeOutputs(const Function& function, const Compiled& body, const Values& arguments, int from) {
    for (std::size_t i = 0; i < arguments.size(); i++) {
        if (!function.text->parameters[i].output) continue;
        // Takes the parameter's type, so that assign sees the same type on both sides.
        Value place = arguments[i];
        place.type = body.parameters[i].type;
        // Only the distance from the result counts: with the result at 40 and a parameter at 43,
        // results taken back to 100 have that parameter at 103. After a plain call `from` is the
        // result's own place, and the sum is the parameter itself.
        assign(place, {.type = place.type, .at = from + body.parameters[i].at - body.result.at});
    }
}

} // namespace Lumora::Osl
