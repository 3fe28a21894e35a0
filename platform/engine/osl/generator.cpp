/*
 * Turns a parsed shader into a flat list of steps, each a function pointer with word addresses,
 * which a run follows by going to whatever step the last one returned. The constructor fills the
 * outermost scope, then make() takes structures, constants, functions, parameters and defaults
 * before the body, because each stage looks up names the earlier ones entered. Addresses from
 * reserve() count upwards for variables and those from reserveConstant() are negative, so the sign
 * alone tells whether a value is known while generating. Functions are generated at their first
 * use into code of their own, which make() joins behind the body. Errors go to the messages, and
 * Stop ends the whole job where going on makes no sense.
 */
#include "osl/generator.h"
#include "osl/library.h"

#include <algorithm>
#include <numbers>

namespace Lumora::Osl {
namespace {

// ---- steps

const Code* endStep(Run&, const Code*) {
    return nullptr;
}
// The number is a distance from this step, not an index, so a piece of code can be moved to
// another list as a whole and its jumps still fit.
const Code* jumpStep(Run&, const Code* code) {
    return code + code->number;
}
const Code* jumpIfStep(Run& run, const Code* code) {
    return run.get<std::int32_t>(code->from[0]) ? code + code->number : code + 1;
}
const Code* jumpUnlessStep(Run& run, const Code* code) {
    return run.get<std::int32_t>(code->from[0]) ? code + 1 : code + code->number;
}
// Goes back while the condition holds and turns are left. The count belongs to the run, so nested
// and successive loops draw on the same supply; when it falls below zero the run ends. from[1] is
// the source line itself, not an address.
const Code* loopStep(Run& run, const Code* code) {
    if (!run.get<std::int32_t>(code->from[0])) return code + 1;
    if (--run.turnsLeft >= 0) return code + code->number;
    run.stoppedAt = code->from[1];
    return nullptr;
}
const Code* clearStep(Run& run, const Code* code) {
    std::memset(run.at(code->to), 0, std::size_t(code->number) * sizeof(Word));
    return code + 1;
}
// The stored value is an index into the whole program, as callStep wrote it, unlike the distances
// that jumps use.
const Code* returnStep(Run& run, const Code* code) {
    return run.code + run.get<std::int32_t>(code->from[0]);
}

struct GlobalVariable {
    const char* name;
    Type::Base type;
    // Counted in bytes; the constructor divides it by the size of a Word to get an address.
    std::size_t place; // in Globals
};
constexpr GlobalVariable kGlobals[] = {
    {"P", Type::point, offsetof(Globals, P)},        {"I", Type::vector, offsetof(Globals, I)},
    {"N", Type::normal, offsetof(Globals, N)},       {"Ng", Type::normal, offsetof(Globals, Ng)},
    {"dPdu", Type::vector, offsetof(Globals, dPdu)}, {"dPdv", Type::vector, offsetof(Globals, dPdv)},
    {"Ps", Type::point, offsetof(Globals, Ps)},      {"dPdtime", Type::vector, offsetof(Globals, dPdtime)},
    {"Ci", Type::color, offsetof(Globals, Ci)},      {"u", Type::real, offsetof(Globals, u)},
    {"v", Type::real, offsetof(Globals, v)},         {"time", Type::real, offsetof(Globals, time)},
    {"dtime", Type::real, offsetof(Globals, dtime)},
};

using namespace std::numbers;
constexpr std::pair<const char*, double> kConstants[] = {
    {"M_PI", pi},         {"M_PI_2", pi / 2}, {"M_PI_4", pi / 4},       {"M_2_PI", 2 / pi},
    {"M_2PI", 2 * pi},    {"M_4PI", 4 * pi},  {"M_1_PI", 1 / pi},       {"M_2_SQRTPI", 2 * inv_sqrtpi},
    {"M_E", e},           {"M_LN2", ln2},     {"M_LN10", ln10},         {"M_LOG2E", log2e},
    {"M_LOG10E", log10e}, {"M_SQRT2", sqrt2}, {"M_SQRT1_2", 1 / sqrt2},
};

} // namespace

const Code* copyStep(Run& run, const Code* code) {
    // The source and the target may overlap, which memcpy does not permit.
    std::memmove(run.at(code->to), run.at(code->from[0]), std::size_t(code->number) * sizeof(Word));
    return code + 1;
}
// Leaves the index of the following step at `to`, the callee's returnTo, and goes to the callee.
// That word is one per function and not per call, so a function that calls itself needs its frame
// put aside first.
const Code* callStep(Run& run, const Code* code) {
    run.put(code->to, std::int32_t(code + 1 - run.code));
    return code + code->number;
}

// Saves a function's frame on a stack, so that a recursive call can use the same fixed addresses.
// takeBackStep must follow for each one, in reverse order.
const Code* putAsideStep(Run& run, const Code* code) {
    constexpr std::size_t kMost = 1 << 20;
    const auto [first, count] = run.get<std::array<std::int32_t, 2>>(code->from[0]);
    // Copying is paid for in loop turns: a frame of 5000 words costs 1 + 4 = 5. Even an empty
    // frame costs one, so endless recursion ends as an endless loop does.
    run.turnsLeft -= 1 + count / 1024;
    // The size is tested before the copy, so the stack may pass kMost by up to one frame.
    if (run.turnsLeft < 0 || run.aside.size() > kMost) {
        run.turnsLeft = -1;
        run.stoppedAt = code->from[1];
        return nullptr;
    }
    run.aside.insert(run.aside.end(), run.at(first), run.at(first + count));
    return code + 1;
}
// Restores the frame that putAsideStep saved last and hands over the results of the inner call,
// `number` words beginning at from[1].
const Code* takeBackStep(Run& run, const Code* code) {
    const auto [first, count] = run.get<std::array<std::int32_t, 2>>(code->from[0]);
    // The results can lie within the frame that is about to be overwritten, so they are copied out
    // first. They are written after the restoring, since their target can lie in that frame too.
    const std::vector<Word> results(run.at(code->from[1]), run.at(code->from[1] + code->number));
    std::copy(run.aside.end() - count, run.aside.end(), run.at(first));
    run.aside.resize(run.aside.size() - std::size_t(count));
    std::copy(results.begin(), results.end(), run.at(code->to));
    return code + 1;
}

// Tells which parameters the outside can set. parameter() and setDefaults() both rely on it and
// have to agree, because the inputs are matched by counting.
bool isInput(const Type& type) {
    if (type.array >= 0 || type.base == Type::matrix) return false;
    return type.base != Type::structure || type.fields->name == "_sdf";
}

Generator::Generator(const ShaderText& text, Messages& messages) : text(text), messages(messages) {
    scopes.emplace_back();
    for (const GlobalVariable& global : kGlobals) {
        // Globals lie in the run's memory from word kSurroundings on, so a byte offset of 12 with
        // words of four bytes becomes kSurroundings + 3.
        const int at = kSurroundings + int(global.place / sizeof(Word));
        scopes.back()[global.name] = {.type = {global.type}, .at = at, .assignable = true};
    }
    for (const auto& [name, value] : kConstants)
        scopes.back()[name] = {.type = {Type::real}, .at = constant(float(value))};
    // Keeps the words of the globals from being handed out by reserve().
    usedWords += int(sizeof(Globals) / sizeof(Word));
}

std::shared_ptr<Program> Generator::make() {
    static std::atomic<std::uint64_t> programs = 0;
    try {
        // From here on run() appends to the main code; setDefaults() and compiled() redirect this
        // pointer for a while and put it back.
        code = &program->code;
        collectStructures();
        for (const Declaration& declaration : text.constants) globalConstant(declaration);
        for (const FunctionText& f : text.functions) addFunction(f, false);
        // Parameters get a scope above the globals. Functions start from scopes.front(), so they
        // do not see the shader's parameters.
        scopes.emplace_back();
        for (const Declaration& declaration : text.shader.parameters) parameter(declaration);
        addOutputParts();
        // Has to be asked before the next lines add "Ci" as the output of a shader that names
        // none.
        program->displaces = text.kind == "displacement" && program->outputs.empty();
        if (program->outputs.empty())
            program->outputs.push_back(
                {"Ci", {Type::color}, kSurroundings + int(offsetof(Globals, Ci) / sizeof(Word))});
        setDefaults();
        for (const Statement& s : text.shader.body) statement(s);
        // Separates the body from the functions appended behind it; without it a run would go on
        // into the first function.
        run(endStep, 0, {});
        checkUnused();
    } catch (const Stop&) {
        // After a Stop the program is returned without the joined functions, constants, id and
        // name that are set below.
        return program;
    }

    std::map<int, int> starts; // by the place in `order`
    for (std::size_t i = 0; i < order.size(); i++) {
        starts[int(i)] = int(program->code.size());
        program->code.insert(program->code.end(), order[i]->code.begin(), order[i]->code.end());
    }
    for (std::size_t i = 0; i < program->code.size(); i++)
        if (Code& step = program->code[i]; step.step == callStep) step.number = starts[step.number] - int(i);
    // Constants were filled from the back, so the used ones are the last usedConstants words, and
    // their negative addresses still count from the end.
    program->constants.assign(constants.end() - usedConstants, constants.end());
    program->words = std::size_t(usedWords);
    program->id = ++programs;
    program->name = text.shader.name;
    return program;
}

// ---- memory and steps

int Generator::reserve(int words) {
    const int at = usedWords;
    // Written as a subtraction so that a huge `words` cannot overflow the sum.
    if (words > kMostWords - usedWords) {
        messages.error(text.shader.at, "the variables take too much memory");
        throw Stop();
    }
    usedWords += words;
    return at;
}

// Hands out constants downwards from the end: the first three words get address -3 and cover -3 to
// -1, and a single word after them gets -4. Addresses given earlier stay valid as more are added.
int Generator::reserveConstant(int words) {
    if (words > kMostConstants - usedConstants) {
        messages.error(text.shader.at, "the constants take too much memory");
        throw Stop();
    }
    usedConstants += words;
    return -usedConstants;
}

int Generator::constantText(std::string text) {
    // A string is represented by its index in the program's texts, so it takes one integer word
    // like any other constant.
    program->texts.push_back(std::move(text));
    return constant(std::int32_t(program->texts.size() - 1));
}

// Either appends a step or, if it is pure and all its operands are constants, carries it out at
// once and returns the address of a new constant. Callers need not care which happened. With no
// operands the test holds as well, so `pure` must be false for a step that depends on the run.
int Generator::emit(Step step, int words, std::initializer_list<int> from, int number, bool pure) {
    // After an error nothing is folded, since the constants may then hold no sensible values.
    const bool now = pure && !messages.failed() && std::all_of(from.begin(), from.end(), [](int a) { return a < 0; });
    if (!now) {
        const int at = reserve(words);
        run(step, at, from, number);
        return at;
    }
    Code known{step, reserveConstant(words), {}, number};
    std::copy(from.begin(), from.end(), known.from);
    // The base is the end of the constants, so negative addresses reach them just as in a real
    // run. There are no variables behind it, which is why every operand has to be negative.
    Run once(constants.data() + constants.size(), program->texts);
    step(once, &known);
    return known.to;
}

void Generator::run(Step step, int to, std::initializer_list<int> from, int number) {
    // Counts the steps of all functions together, not those of the current list.
    if (++made > kMostCode) {
        messages.error(text.shader.at, "the shader is too long");
        throw Stop();
    }
    Code next{step, to, {}, number};
    std::copy(from.begin(), from.end(), next.from);
    code->push_back(next);
}

// Appends a jump whose distance is still open and returns its index for land(). The index belongs
// to the current code list, so both calls must be made while `code` points to the same one.
std::size_t Generator::jump(Step step, int condition) {
    run(step, 0, {condition});
    return code->size() - 1;
}

// Makes the jump lead to the next step to be appended: a jump at 5 landing when the list has 9
// steps gets 4.
void Generator::land(std::size_t jump) {
    (*code)[jump].number = int(label() - jump);
}

std::size_t Generator::label() {
    return lastLabel = code->size();
}

// ---- types and names

Type Generator::typeOf(const std::string& name) const {
    static const std::map<std::string_view, Type::Base> bases = {
        {"int", Type::integer},   {"float", Type::real},    {"string", Type::text},
        {"color", Type::color},   {"point", Type::point},   {"vector", Type::vector},
        {"normal", Type::normal}, {"matrix", Type::matrix}, {"void", Type::nothing}};
    // Structures are looked up first, so one named like a built-in type takes its place.
    if (const auto found = structuresByName.find(name); found != structuresByName.end())
        return {Type::structure, -1, found->second};
    const auto found = bases.find(name);
    return {found == bases.end() ? Type::unknown : found->second};
}

// Gives `array` one of three meanings: negative for no array, 0 for an array whose length is still
// open, otherwise the length. Callers settle the 0 from the initial elements or from the argument
// of a call.
Type Generator::typeOf(const Declaration& declaration) {
    Type type = typeOf(declaration.type);
    if (declaration.array == Declaration::none) return type;
    type.array = 0;
    if (declaration.length.empty()) return type;
    const Value length = value(declaration.length[0]);
    // Stays 1 if the length turns out wrong, so that generating goes on with a usable type and
    // further errors are found.
    type.array = 1;
    if (length.type != Type{Type::integer} || !known(length)) {
        messages.error(declaration.at, "the length of an array is a constant int");
    } else if (const int number = read<int>(length); number < 1 || number > kMostWords) {
        messages.error(declaration.at, "an array has at least one element, and not millions");
    } else {
        type.array = number;
    }
    return type;
}

void Generator::declare(const std::string& name, const Value& value, const Position& at) {
    // Only the innermost scope counts, so an inner name may hide an outer one. On a clash the
    // first value stays.
    if (!scopes.back().emplace(name, value).second) messages.error(at, "'" + name + "' is declared twice");
}

const Generator::Value* Generator::find(const std::string& name) const {
    for (auto scope = scopes.rbegin(); scope != scopes.rend(); ++scope)
        if (const auto found = scope->find(name); found != scope->end()) return &found->second;
    return nullptr;
}

void Generator::collectStructures() {
    for (const Structured& structured : text.structures) {
        auto structure = std::make_shared<Structure>();
        structure->name = structured.name;
        std::int64_t words = 0;
        for (const Declaration& field : structured.fields) {
            structure->fields.emplace_back(field.name, typeOf(field));
            const Type& type = structure->fields.back().second;
            // Calculated in 64 bits, as elements times length may exceed an int before the limit
            // is tested. An open array counts as one element.
            words += std::int64_t(type.element().words()) * std::max(type.array, 1);
            if (words > kMostWords) {
                messages.error(field.at, "the structure takes too much memory");
                throw Stop();
            }
        }
        // Entered after its fields were read, so a field cannot have the type of the structure it
        // stands in. The map holds a plain pointer; program->structures owns the object.
        structuresByName[structured.name] = structure.get();
        program->structures.push_back(std::move(structure));
    }
}

void Generator::addFunction(const FunctionText& function, bool isInner) {
    Function made{&function, typeOf(function.result), {}, {}};
    for (const Declaration& parameter : function.parameters) made.parameters.push_back(typeOf(parameter));
    // An inner function keeps a copy of the scopes as they are here, so it sees the variables
    // declared before it, at their same addresses, but not later ones.
    if (isInner) made.around = scopes;
    // One that was announced gets its body.
    const auto [first, last] = functions.equal_range(function.name);
    const auto announced = std::find_if(first, last, [&](const auto& f) {
        return f.second->parameters == made.parameters && f.second->text->body.empty();
    });
    if (announced != last) {
        *announced->second = std::move(made);
        return;
    }
    everyFunction.push_back(std::move(made));
    // Among functions of one name the order matters: an inner one goes in front and is met first
    // by a search, others go to the end. block() uses the kept position to remove the inner one
    // again.
    const auto added = functions.emplace_hint(isInner ? first : last, function.name, &everyFunction.back());
    if (isInner) innerFunctions.push_back(added);
}

// Adds the functions of a library text once. False means that nothing new came in, either because
// the name is unknown or because it was added before, so a repeated search would find no more.
bool Generator::addFromLibrary(const std::string& name) {
    const char* known = functionText(name);
    const auto isName = [&](const ShaderText& text) { return text.shader.name == name; };
    if (!known || std::any_of(library.begin(), library.end(), isName)) return false;
    OslSource source;
    // The parser expects a shader, so an empty one is appended. Its name is what isName recognizes
    // the text by next time.
    source.text = std::string(known) + "\nshader " + name + "() {}";
    library.push_back(parse(preprocess(source, messages), messages));
    // Each function keeps a pointer to its text, so the parsed text must stay in `library` as long
    // as the generator works.
    for (const FunctionText& function : library.back().functions) addFunction(function, false);
    return true;
}

// Functions of the shader's own file that nobody calls may still be wrong.
void Generator::checkUnused() {
    for (const FunctionText& text : text.functions) {
        if (text.body.empty() || *text.at.file != *this->text.shader.at.file) continue;
        for (auto [it, end] = functions.equal_range(text.name); it != end; ++it) {
            const Function& function = *it->second;
            // The length of an open array comes from a call, and here there is none to take it
            // from.
            const auto isOpen = [](const Type& type) { return type.array == 0; };
            // Overloads share the name; comparing the text picks the one at hand.
            if (function.text != &text || std::ranges::any_of(function.parameters, isOpen)) continue;
            Values nothing;
            for (const Type& type : function.parameters) nothing.push_back({.type = type});
            // Functions already in use come straight from compiledFunctions, so only uncalled ones
            // are generated here.
            compiled(function, nothing, text.at);
        }
    }
}

void Generator::globalConstant(const Declaration& declaration) {
    Type type = typeOf(declaration);
    const bool has = !declaration.initial.empty();
    // `float a[] = {1, 2, 3}` gets length 3; an initial value without parts gives 1.
    if (type.array == 0 && has) type.array = std::max(1, int(declaration.initial[0].parts.size()));
    const Value value =
        has ? converted(expression(declaration.initial[0], type), type, declaration.at, "'" + declaration.name + "'")
            : Value();
    if (!known(value)) messages.error(declaration.at, "'" + declaration.name + "' outside the shader is no constant");
    // Put in the outermost scope, from which functions start too. No memory is reserved: the name
    // stands for the constant itself.
    scopes.front()[declaration.name] = {.type = type, .at = value.at};
}

std::map<std::string, Constant> Generator::metadataOf(const Declaration& declaration) {
    std::map<std::string, Constant> data;
    for (const Declaration& entry : declaration.metadata) {
        if (entry.initial.empty()) continue;
        const Value value = expression(entry.initial[0], typeOf(entry.type));
        if (!known(value)) continue;
        std::string name = entry.name;
        // Keys are in lower case, so "UIMin" and "uimin" are one entry and the later one
        // overwrites it.
        for (char& c : name) c = char(std::tolower(static_cast<unsigned char>(c)));
        Constant& constant = data[name];
        if (value.type.base == Type::text) constant.text = textOf(value);
        // A single number fills all components, so a reader that wants a color or a vector gets
        // three equal ones.
        if (value.type.base == Type::integer) constant.numbers.fill(read<int>(value));
        if (value.type.base == Type::real) constant.numbers.fill(double(read<float>(value)));
        if (value.type.isTriple())
            for (int i = 0; i < 3; i++) constant.numbers[std::size_t(i)] = double(read<Vec3>(value)[i]);
    }
    return data;
}

// Reserves memory for a parameter and lists it as an output, an input or, for instance for a plain
// matrix, neither. The default is not looked at before setDefaults(), when all parameters have
// their places.
void Generator::parameter(const Declaration& declaration) {
    ParameterText made;
    made.parameter.name = declaration.name;
    made.parameter.type = typeOf(declaration);
    made.at = declaration.at;
    made.output = declaration.output;
    if (declaration.initial.empty()) messages.error(declaration.at, "'" + declaration.name + "' needs a default");
    if (made.parameter.type.array == 0 && !declaration.initial.empty())
        made.parameter.type.array = std::max(1, int(declaration.initial[0].parts.size()));
    made.metadata = metadataOf(declaration);
    made.parameter.at = reserve(made.parameter.type.words());
    declare(declaration.name, {.type = made.parameter.type, .at = made.parameter.at, .assignable = true},
            declaration.at);
    if (made.output)
        program->outputs.push_back(made.parameter);
    else if (isInput(made.parameter.type))
        program->inputs.push_back(made.parameter);
    parameters.push_back(std::move(made));
}

// Whoever asks for a color finds that of a "color4", or the first one of several.
void Generator::addOutputParts() {
    // The list grows during the loop, so added parts are divided in turn: an array "layers" of
    // structures yields "layers[0]" and then "layers[0].rgb". Outputs the shader named keep their
    // places in front.
    for (std::size_t i = 0; i < program->outputs.size(); i++) {
        // A copy, because push_back may move the elements.
        const Parameter output = program->outputs[i];
        if (output.type.array > 0) {
            program->outputs.push_back({output.name + "[0]", output.type.element(), output.at});
        } else if (output.type.base == Type::structure) {
            int at = output.at;
            for (const auto& [name, type] : output.type.fields->fields) {
                program->outputs.push_back({output.name + "." + name, type, at});
                at += type.words();
            }
        }
    }
}

// Known defaults come first: a run whose inputs have values begins behind them. What follows from the place or from
// other inputs is calculated each time, unless the outside gives a value.
void Generator::setDefaults() {
    // Generates the default of one parameter into the current code and returns its value without
    // storing it.
    const auto put = [&](std::size_t i) {
        const Declaration& d = text.shader.parameters[i];
        const Parameter& p = parameters[i].parameter;
        auto own = scopes.back().extract(d.name); // "normal N = N" asks the surface
        const Value value =
            converted(expression(d.initial[0], p.type), p.type, d.at, "the default of '" + d.name + "'");
        scopes.back().insert(std::move(own));
        return value;
    };
    std::vector<Code> calculated;
    std::size_t input = 0;
    for (std::size_t i = 0; i < parameters.size(); i++) {
        Parameter& parameter = parameters[i].parameter;
        if (parameters[i].output || !isInput(parameter.type)) continue;
        // parameter() added inputs in this same order and by the same condition, so counting finds
        // the matching entry.
        Parameter& known = program->inputs[input++];
        if (text.shader.parameters[i].initial.empty()) continue;
        code = &calculated;
        const std::size_t before = label();
        // One word says whether the outside gave a value. If it is not 0, the jump skips the
        // calculation.
        const int given = reserve(1);
        const std::size_t end = jump(jumpIfStep, given);
        const Value value = put(i);
        if (this->known(value)) {
            // A known default needs no test, so the jump and whatever was emitted after it are
            // dropped, and the constant is moved in the first part instead.
            calculated.resize(before);
            code = &program->code;
            move(value, parameter.at);
        } else {
            move(value, parameter.at);
            land(end);
            code = &program->code;
            // This lands in the first part, before program->body: a run from the start finds 0
            // here and calculates the default, while one that begins at the body keeps the flag
            // set from outside.
            run(clearStep, given, {}, 1);
            parameter.given = known.given = given;
        }
    }
    code = &program->code;
    program->body = code->size();
    // Inserting keeps the jumps right, since they hold distances.
    code->insert(code->end(), calculated.begin(), calculated.end());
    program->ready = label();
    // Outputs and parameters that are no inputs come after program->ready, where the inputs have
    // their values, and get their defaults in every run that passes here.
    for (std::size_t i = 0; i < parameters.size(); i++)
        if ((parameters[i].output || !isInput(parameters[i].parameter.type)) &&
            !text.shader.parameters[i].initial.empty())
            move(put(i), parameters[i].parameter.at);
}

// ---- statements

void Generator::statement(const Statement& s) {
    switch (s.kind) {
    case Statement::block:
        block(s);
        break;
    case Statement::innerFunction:
        addFunction(*s.function, true);
        break;
    case Statement::expression:
        expression(s.value[0]);
        break;
    case Statement::declaration:
        for (const Declaration& declaration : s.declarations) variable(declaration);
        break;
    case Statement::condition: {
        const std::size_t otherwise = jump(jumpUnlessStep, truth(value(s.test[0]), s.at).at);
        inner(s.inner[0]);
        if (s.inner.size() > 1) {
            // Emitted before `otherwise` lands, so that the false case arrives behind this jump
            // and not on it.
            const std::size_t end = jump(jumpStep);
            land(otherwise);
            inner(s.inner[1]);
            land(end);
        } else {
            land(otherwise);
        }
        break;
    }
    case Statement::loop:
        loop(s);
        break;
    case Statement::leave:
    case Statement::repeat:
        if (loops.empty()) {
            messages.error(s.at, s.kind == Statement::leave ? "'break' stands outside a loop"
                                                            : "'continue' stands outside a loop");
            break;
        }
        (s.kind == Statement::leave ? loops.back().leave : loops.back().repeat).push_back(jump(jumpStep));
        break;
    case Statement::result:
        result(s);
    }
}

void Generator::block(const Statement& s) {
    const std::size_t outer = innerFunctions.size();
    scopes.emplace_back();
    for (const Statement& next : s.inner) statement(next);
    scopes.pop_back();
    // Only inner functions added since the block began are removed, newest first.
    for (; innerFunctions.size() > outer; innerFunctions.pop_back()) functions.erase(innerFunctions.back());
}

void Generator::inner(const Statement& s) {
    scopes.emplace_back();
    statement(s);
    scopes.pop_back();
}

void Generator::variable(const Declaration& declaration) {
    Type type = typeOf(declaration);
    if (type.base == Type::nothing) messages.error(declaration.at, "a variable has a type other than void");
    if (type.array == 0) {
        if (declaration.initial.empty()) messages.error(declaration.at, "an array without a length needs elements");
        type.array = declaration.initial.empty() ? 1 : std::max(1, int(declaration.initial[0].parts.size()));
    }
    const std::int64_t words = std::int64_t(type.element().words()) * std::max(1, type.array);
    // Cut to one above the limit, so the 64-bit size fits an int and reserve() still refuses it.
    const int at = reserve(int(std::min<std::int64_t>(words, kMostWords + 1)));
    if (declaration.initial.empty())
        run(clearStep, at, {}, int(words)); // every run begins alike
    else
        move(converted(expression(declaration.initial[0], type), type, declaration.at, "'" + declaration.name + "'"),
             at);
    // Declared after the initial value was generated, so in `float x = x` the right side means an
    // outer x.
    declare(declaration.name, {.type = type, .at = at, .assignable = true}, declaration.at);
}

// The test stands behind the body: each turn takes one jump.
void Generator::loop(const Statement& s) {
    scopes.emplace_back();
    for (const Statement& first : s.first) statement(first);
    const bool testFirst = !s.testLast && !s.test.empty();
    // Without a test in front, a run falls straight into the body.
    const std::size_t toTest = testFirst ? jump(jumpStep) : 0;
    const std::size_t start = label();
    loops.emplace_back();
    inner(s.inner[0]);
    const Loop ended = std::move(loops.back());
    loops.pop_back();
    // 'continue' arrives before the step expressions, so in a `for` loop the counter still moves
    // on.
    for (const std::size_t repeat : ended.repeat) land(repeat);
    for (const Expression& step : s.value) expression(step);
    if (testFirst) land(toTest);
    // An absent test counts as true, so the loop runs until 'break', a return or the end of the
    // turns.
    const int goesOn = s.test.empty() ? constant(std::int32_t(1)) : truth(value(s.test[0]), s.at).at;
    // The distance is negative: with the body at 10 and this step at 15 it is -5. The test must be
    // generated beforehand, as its steps count in code->size().
    run(loopStep, 0, {goesOn, s.at.line}, int(start) - int(code->size()));
    label();
    for (const std::size_t leave : ended.leave) land(leave);
    scopes.pop_back();
}

void Generator::result(const Statement& s) {
    const Type type = function ? function->result.type : Type{Type::nothing};
    if (s.value.empty()) {
        if (type.base != Type::nothing) messages.error(s.at, "the function returns " + type.name());
    } else if (type.base == Type::nothing) {
        messages.error(s.at, "there is nothing to return a value to");
    } else {
        // The value goes to the function's fixed result place, where the caller reads it after the
        // return.
        move(converted(expression(s.value[0], type), type, s.at, "the result"), function->result.at);
    }
    if (function)
        run(returnStep, 0, {function->returnTo});
    else
        run(endStep, 0, {});
}

// ---- functions

Generator::Compiled& Generator::compiled(const Function& of, const Values& arguments, const Position& at) {
    Key key{&of, {}};
    // Each set of lengths for open arrays has its own code: f(float a[]) called with 3 and with 5
    // elements is generated twice, a second call with 3 reuses the first.
    for (std::size_t i = 0; i < arguments.size(); i++)
        if (of.parameters[i].array == 0) key.second.push_back(arguments[i].type.array);
    std::unique_ptr<Compiled>& known = compiledFunctions[key];
    if (known) return *known;
    if (of.text->body.empty()) {
        messages.error(at, "'" + of.text->name + "' is announced, but nowhere written");
        throw Stop();
    }
    // Limits how deeply generating nests, not how deeply a run may recurse.
    if (depth > 100) {
        messages.error(at, "too many functions call each other");
        throw Stop();
    }
    known = std::make_unique<Compiled>();
    Compiled& made = *known;
    made.place = int(order.size());
    // Known and listed before its body is generated, so a call to itself finds this entry instead
    // of starting over.
    order.push_back(&made);
    // Only a placeholder: the size is known after the body, but recursive calls inside already
    // need the address.
    made.frame = constant(std::array<std::int32_t, 2>{});
    const int first = usedWords;
    made.returnTo = reserve(1);
    made.result = {.type = of.result, .at = reserve(of.result.words())};
    made.forgets = of.result.base == Type::nothing &&
                   std::ranges::none_of(of.text->parameters, [](const Declaration& p) { return p.output; });

    const auto outerCode = std::exchange(code, &made.code);
    const auto outerLabel = std::exchange(lastLabel, 0);
    const auto outerFunction = std::exchange(function, &made);
    // An ordinary function sees the outermost scope alone and an inner one the scopes it was
    // written in, not those of the caller. The loops are emptied likewise, so 'break' cannot leave
    // a loop of the caller.
    auto outerScopes = std::exchange(scopes, of.around.empty() ? std::vector{scopes.front()} : of.around);
    scopes.emplace_back();
    auto outerLoops = std::exchange(loops, {});
    depth++;
    std::size_t open = 0;
    for (std::size_t i = 0; i < of.parameters.size(); i++) {
        Type type = of.parameters[i];
        if (type.array == 0) type.array = key.second[open++];
        made.parameters.push_back({.type = type, .at = reserve(type.words()), .assignable = true});
        declare(of.text->parameters[i].name, made.parameters.back(), of.text->parameters[i].at);
    }
    for (const Statement& s : of.text->body) statement(s);
    // Reached when the body ends without a return; the old result of an earlier call would
    // otherwise remain.
    if (of.result.words()) run(clearStep, made.result.at, {}, of.result.words()); // no result was given
    run(returnStep, 0, {made.returnTo});
    depth--;
    loops = std::move(outerLoops);
    scopes = std::move(outerScopes);
    function = outerFunction;
    lastLabel = outerLabel;
    code = outerCode;
    // Covers everything reserved since `first`: return index, result, parameters and variables,
    // and also the frames of functions first generated in this body. With `first` 200 and
    // usedWords 260 it is {200, 60}.
    const std::array<std::int32_t, 2> frame{first, usedWords - first};
    std::memcpy(constants.data() + constants.size() + made.frame, frame.data(), sizeof frame);
    made.open = false;
    return made;
}

} // namespace Lumora::Osl
