// From a shader's tree to steps of the machine; what makes no sense is told on the way.
//
// Steps whose arguments are all known run at once, and their results are constants. A function is compiled when it is
// first called, and its variables have places of their own; one that calls itself puts them aside meanwhile.
#pragma once

#include "osl/builtIns.h"
#include "osl/tree.h"

#include <deque>
#include <initializer_list>
#include <memory>
#include <set>

namespace Lumora::Osl {

// What is known of an expression before the shader runs.
struct Constant {
    std::array<double, 3> numbers{};
    std::string text;
};

struct ParameterText {
    Parameter parameter;
    Position at;
    bool output = false;
    std::map<std::string, Constant> metadata; // names in lower case
};

// Whether the outside can give a parameter of the type a value.
bool isInput(const Type& type);

class Generator {
public:
    Generator(const ShaderText& text, Messages& messages);
    // The shader, as far as it could be made.
    std::shared_ptr<Program> make();
    std::vector<ParameterText> parameters;

private:
    struct Value {
        Type type;
        int at = 0;
        int offset = 0; // address of the number of words that it lies further on; 0: none
        bool assignable = false;
        bool passing = false;               // made by the last step, for whoever takes it
        const Expression* braces = nullptr; // its type follows from where it goes
    };
    using Values = std::vector<Value>;
    using Scope = std::map<std::string, Value>;
    struct Function {
        const FunctionText* text;
        Type result;
        std::vector<Type> parameters;
        std::vector<Scope> around; // of one within another: what it sees there
    };
    struct Compiled { // a function for arrays of certain lengths
        bool open = true;
        int frame = 0; // a constant: where its own words begin, and how many there are
        std::vector<Code> code;
        int place = 0; // in `order`
        int returnTo = 0;
        Value result;
        Values parameters;
        bool forgets = false; // gives nothing back, by no way
    };
    using Key = std::pair<const Function*, std::vector<int>>;
    struct Stop {}; // nothing more can be made

    // ---- memory and steps (generator.cpp)
    int reserve(int words);
    int reserveConstant(int words);
    template <class T>
    int constant(const T& value);
    int constantText(std::string text);
    int emit(Step step, int words, std::initializer_list<int> from, int number = 0, bool pure = true);
    void run(Step step, int to, std::initializer_list<int> from, int number = 0); // without a result of its own
    std::size_t jump(Step step, int condition = 0);                               // to be ended by `land`
    void land(std::size_t jump);
    std::size_t label();
    bool known(const Value& value) const { return value.at < 0 && !value.offset && !value.braces; }
    template <class T>
    T read(const Value& value) const;
    const std::string& textOf(const Value& known) const { return program->texts[std::size_t(read<Text>(known).id)]; }

    // ---- types and names (generator.cpp)
    Type typeOf(const std::string& name) const;
    Type typeOf(const Declaration& declaration);
    void declare(const std::string& name, const Value& value, const Position& at);
    const Value* find(const std::string& name) const;
    void collectStructures();
    void addFunction(const FunctionText& function, bool isInner);
    void globalConstant(const Declaration& declaration);
    bool addFromLibrary(const std::string& name);
    void checkUnused();
    std::map<std::string, Constant> metadataOf(const Declaration& declaration);
    void parameter(const Declaration& declaration);
    void addOutputParts();
    void setDefaults();

    // ---- statements (generator.cpp)
    void statement(const Statement& statement);
    void block(const Statement& statement);
    void inner(const Statement& statement);
    void variable(const Declaration& declaration);
    void loop(const Statement& statement);
    void result(const Statement& statement);

    // ---- expressions (expressions.cpp)
    Value expression(const Expression& e, const Type& wanted = {});
    Value value(const Expression& e, const Type& wanted = {}); // at a fixed place
    Value sequence(const Expression& e, const Type& wanted);
    Value unary(const Expression& e, const Type& wanted);
    Value binary(const Expression& e, const Type& wanted);
    Value logical(const Expression& e);
    Value assignment(const Expression& e);
    Value choice(const Expression& e, const Type& wanted);
    Value construct(const Expression& e);
    Value element(const Expression& e);
    Value field(const Expression& e);
    Value step(const Expression& e);
    Value truth(const Value& value, const Position& at);

    Value loaded(const Value& value);
    Value converted(const Value& value, const Type& to, const Position& at, const std::string& what);
    Value ofBraces(const Expression& braces, const Type& to, const std::string& what);
    Value joined(Values parts, const Type& type); // one behind the other
    static Code conversion(const Value& from, const Type& to, int at);
    void move(const Value& from, int to); // of one type
    void assign(const Value& to, const Value& from);

    // ---- calls (calls.cpp)
    Value call(const Expression& e, const Type& wanted);
    Value operation(const std::string& name, const Values& arguments, const Position& at, const Type& wanted);
    const Function* functionFor(const std::string& name, const Values& arguments, const Type& wanted, int& cost) const;
    const BuiltIn* builtInFor(const std::string& name, const Values& arguments, int& cost) const;
    Value callFunction(const Function& function, const Values& arguments, const Position& at);
    Value callWithin(const Function& function, const Compiled& body, Values given, const Values& arguments,
                     const Position& at);
    void takeOutputs(const Function& function, const Compiled& body, const Values& arguments, int from);
    std::optional<Value> eachField(const std::string& name, const Values& arguments, const Position& at);
    Value callBuiltIn(const BuiltIn& builtIn, const std::string& name, const Values& arguments, const Position& at,
                      const Type& wanted);
    Compiled& compiled(const Function& function, const Values& arguments, const Position& at);

    // ---- functions whose arguments follow rules of their own (services.cpp)
    using Special = Value (Generator::*)(const Expression& e, Values arguments, const Type& wanted);
    static Special special(const std::string& name);
    Value refused(const Expression& e, const Values& arguments);
    Value noise(const Expression& e, Values arguments, const Type& wanted);
    int noiseOptions(const Expression& e, Values periods, const Values& named);
    Value spline(const Expression& e, Values arguments, const Type& wanted);
    Value texture(const Expression& e, Values arguments, const Type& wanted);
    Value textureInfo(const Expression& e, Values arguments, const Type& wanted);
    Value attribute(const Expression& e, Values arguments, const Type& wanted);
    Value attributeIs(const Value& to, const Value& value, const Position& at);
    Value transform(const Expression& e, Values arguments, const Type& wanted);
    Value fromSpace(const Value& value, const Values& names, std::size_t count, const Position& at);
    Value format(const Expression& e, Values arguments, const Type& wanted);
    Value concat(const Expression& e, Values arguments, const Type& wanted);
    Value split(const Expression& e, Values arguments, const Type& wanted);
    Value regex(const Expression& e, Values arguments, const Type& wanted);
    Value closure(const Expression& e, Values arguments, const Type& wanted);
    Value arrayLength(const Expression& e, Values arguments, const Type& wanted);
    Value fact(const Expression& e, Values arguments, const Type& wanted);
    Value connected(const Expression& e, Values arguments, const Type& wanted);
    Value change(const Expression& e, Values arguments, const Type& wanted);
    Value constantOrNot(const Expression& e, Values arguments, const Type& wanted);
    Value silent(const Expression& e, Values arguments, const Type& wanted);
    Value leave(const Expression& e, Values arguments, const Type& wanted);

    static constexpr int kMostConstants = 1 << 16, kMostWords = 1 << 20, kMostCode = 1 << 20;

    const ShaderText& text;
    Messages& messages;
    std::shared_ptr<Program> program = std::make_shared<Program>();

    std::vector<Word> constants = std::vector<Word>(kMostConstants); // filled from its end
    int usedConstants = 0, usedWords = kSurroundings;
    std::size_t made = 0;              // steps
    std::vector<Code>* code = nullptr; // of the function that is being made
    std::size_t lastLabel = 0;         // steps in front of it cannot be changed any more

    std::vector<Scope> scopes;
    std::map<std::string, const Structure*> structuresByName;
    std::deque<Function> everyFunction;
    std::multimap<std::string, Function*> functions; // in sight; inner ones come first
    std::vector<decltype(functions)::iterator> innerFunctions;
    std::deque<ShaderText> library; // functions of the language that the shader calls
    std::map<Key, std::unique_ptr<Compiled>> compiledFunctions;
    std::vector<Compiled*> order; // of the code behind the shader's own
    Compiled* function = nullptr; // null in the shader itself
    struct Loop {
        std::vector<std::size_t> leave, repeat; // jumps
    };
    std::vector<Loop> loops;
    int depth = 0; // of functions that call each other
};

// ---- steps that the parts of the generator share

const Code* copyStep(Run& run, const Code* code); // `number` words
const Code* callStep(Run& run, const Code* code);
const Code* putAsideStep(Run& run, const Code* code); // from[0]: the words of a function, from[1]: the line
const Code* takeBackStep(Run& run, const Code* code); // but `number` words from from[1] on, which go to `to`

template <class T>
int Generator::constant(const T& value) {
    const int at = reserveConstant(sizeof(T) / sizeof(Word));
    std::memcpy(constants.data() + constants.size() + at, &value, sizeof value);
    return at;
}

template <class T>
T Generator::read(const Value& value) const {
    T result{};
    std::memcpy(static_cast<void*>(&result), constants.data() + std::ptrdiff_t(constants.size()) + value.at,
                sizeof result);
    return result;
}

} // namespace Lumora::Osl
