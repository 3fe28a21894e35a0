#include "materials/osl/glsl.h"

#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/numberText.h"

#include <algorithm>

namespace {

// What the notation has and OSL lacks.
constexpr char kPrelude[] = R"(#include "lumora-oslintrin.h"
#define mat4 matrix
#define inout output
struct vec2{ float x, y; };
struct vec3{ float x, y, z; };
struct vec4{ float x, y, z, w; };
struct mat3{ float m00, m01, m02, m10, m11, m12, m20, m21, m22; };
vector xyz(vec4 v) { return vector(v.x, v.y, v.z); }
vector yzw(vec4 v) { return vector(v.y, v.z, v.w); }
vec2 xy(vec2 a) { return vec2(a.x, a.y); }
vec2 __operator__add__(vec2 a, vec2 b)  { return vec2(a.x+b.x, a.y+b.y); }
vec2 __operator__add__(vec2 a, float b)  { return vec2(a.x+b, a.y+b); }
vec2 __operator__mul__(vec2 a, float b)  { return vec2(a.x*b, a.y*b); }
vec2 __operator__mul__(float a, vec2 b)  { return vec2(a*b.x, a*b.y); }
vec2 __operator__div__(vec2 a, float b)  { return vec2(a.x/b, a.y/b); }
vec2 __operator__sub__(vec2 a, vec2 b)  { return vec2(a.x-b.x, a.y-b.y); }
vec3 __operator__mul__(float a, vec3 b)  { return vec3(a*b.x, a*b.y, a*b.z); }
vec3 __operator__mul__(vec3 a, float b)  { return vec3(a.x*b, a.y*b, a.z*b); }
vec3 __operator__mul__(vec3 a, vec3 b)  { return vec3(a.x*b.x, a.y*b.y, a.z*b.z); }
vec3 __operator__div__(vec3 a, float b)  { return vec3(a.x/b, a.y/b, a.z/b); }
vec3 __operator__add__(vec3 a, vec3 b)  { return vec3(a.x+b.x, a.y+b.y, a.z+b.z); }
vec3 __operator__sub__(vec3 a, vec3 b)  { return vec3(a.x-b.x, a.y-b.y, a.z-b.z); }
vec3 __operator__add__(vec3 a, vector b)  { return vec3(a.x+b[0], a.y+b[1], a.z+b[2]); }
vec3 __operator__add__(vector a, vec3 b)  { return vec3(a[0]+b.x, a[1]+b.y, a[2]+b.z); }
vec4 __operator__add__(vec4 v, float val)  { return vec4(val+v.x, val+v.y, val+v.z, val+v.w); }
vec4 __operator__add__(vec4 a, vec4 b)  { return vec4(a.x+b.x, a.y+b.y, a.z+b.z, a.w+b.w); }
vec4 __operator__sub__(vec4 a, vec4 b)  { return vec4(a.x-b.x, a.y-b.y, a.z-b.z, a.w-b.w); }
vec4 __operator__mul__(vec4 v, float val)  { return vec4(val*v.x, val*v.y, val*v.z, val*v.w); }
vec4 __operator__mul__(float val, vec4 v)  { return vec4(val*v.x, val*v.y, val*v.z, val*v.w); }
vector __operator__mul__(vector v, mat3 m)  { return vector(v[0]*m.m00+v[1]*m.m01+v[2]*m.m02, v[0]*m.m10+v[1]*m.m11+v[2]*m.m12, v[0]*m.m20+v[1]*m.m21+v[2]*m.m22); }
mat3 __operator__mul__(mat3 A, mat3 B)  { return mat3(A.m00*B.m00+A.m01*B.m10+A.m02*B.m20, A.m00*B.m01+A.m01*B.m11+A.m02*B.m21, A.m00*B.m02+A.m01*B.m12+A.m02*B.m22, A.m10*B.m00+A.m11*B.m10+A.m12*B.m20, A.m10*B.m01+A.m11*B.m11+A.m12*B.m21, A.m10*B.m02+A.m11*B.m12+A.m12*B.m22, A.m20*B.m00+A.m21*B.m10+A.m22*B.m20, A.m20*B.m01+A.m21*B.m11+A.m22*B.m21, A.m20*B.m02+A.m21*B.m12+A.m22*B.m22); }
vec3 __operator__mul__(vec3 v, mat3 m)  { return vec3(v.x*m.m00+v.y*m.m01+v.z*m.m02, v.x*m.m10+v.y*m.m11+v.z*m.m12, v.x*m.m20+v.y*m.m21+v.z*m.m22); }
mat3  rotationMatrix3(vec3 v, float angle) { float c = cos(radians(angle)); float s = sin(radians(angle)); return mat3(c+(1.0-c)*v.x*v.x, (1.0-c)*v.x*v.y-s*v.z, (1.0-c)*v.x*v.z+s*v.y, (1.0-c)*v.x*v.y+s*v.z, c+(1.0-c)*v.y*v.y, (1.0-c)*v.y*v.z-s*v.x, (1.0-c)*v.x*v.z-s*v.y, (1.0-c)*v.y*v.z+s*v.x, c+(1.0-c)*v.z*v.z); }
matrix toMatrix(mat3 m) { return matrix(m.m00, m.m01, m.m02, 0, m.m10, m.m11, m.m12, 0, m.m20, m.m21, m.m22, 0, 0, 0, 0, 1); }
vec3 toVec3(vector v) { return vec3(v[0], v[1], v[2]); }
vec2 toVec2(float v) { return vec2(v, v); }
vec3 toVec3(float v) { return vec3(v, v, v); }
vec4 toVec4(float v) { return vec4(v, v, v, v); }
vec2 toVec2(vec2 v) { return v; }
vec3 toVec3(vec3 v) { return v; }
vec4 toVec4(vec4 v) { return v; }
vec2 abs(vec2 v) { return vec2(abs(v.x), abs(v.y)); }
float length(vec2 v) { return length(vector(v.x,v.y,0)); }
vec2 ceil(vec2 v) { return vec2( ceil(v.x), ceil(v.y) ); }
float length(vec3 v) { return length(vector(v.x,v.y,v.z)); }
float length(vec4 a) { return sqrt(a.x*a.x + a.y*a.y + a.z*a.z + a.w*a.w); }
vec3 normalize(vec3 a) { return a/length(a); }
float dot(vec2 a, vec2 b) { return a.x*b.x + a.y*b.y; }
float dot(vec3 a, vec3 b) { return a.x*b.x + a.y*b.y + a.z*b.z; }
float dot(vec4 a, vec4 b) { return a.x*b.x + a.y*b.y + a.z*b.z + a.w*b.w; }
float fract(float v) {	return v-floor(v);	}
vec2 fract(vec2 v) {	return vec2(v.x-floor(v.x), v.y-floor(v.y));	}
float opS( float d1, float d2 ){ return max(-d2,d1); }
vector opU( vector d1, vector d2 ){ return (d1[0]<d2[0]) ? d1 : d2; }
vector opRep( vector p, vector c ){ return mod(p,c)-0.5*c; }
)";

Bool isLetterOrDigit(char32_t c) {
    return (c >= U'a' && c <= U'z') || (c >= U'A' && c <= U'Z') || (c >= U'0' && c <= U'9');
}
Bool isWordPart(char32_t c) {
    return isLetterOrDigit(c) || c == U'.' || c == U'_';
}
Bool isLineEnd(char32_t c) {
    return c == U'\n' || c == 0;
}

// ---- Inputs

Vector readNumbers(const String& text) {
    Vector numbers;
    Float* next[] = {&numbers.x, &numbers.y, &numbers.z};
    const std::vector<String> parts = splitString(text, ",");
    for (std::size_t i = 0; i < std::min(parts.size(), std::size(next)); ++i) *next[i] = parts[i].ToFloat();
    return numbers;
}

String declareNumber(const String& type, const String& name, const String& range) {
    const Vector numbers = readNumbers(range); // minimum, default, maximum
    return type + " " + name + " = " + String::FloatToString(numbers.y) + " [[" + type +
           " min=" + String::FloatToString(numbers.x) + ", " + type + " max=" + String::FloatToString(numbers.z) + "]]";
}

String declareVector(const String& name, const String& range) {
    Vector parts[3]; // minimum, default, maximum
    Int32 end = -1;
    for (Vector& part : parts) part = readNumbers(extractEnclosed(range, end + 1, U'(', U')', end));
    return "vector " + name + " = vector(" + vectorToString(parts[1]) + ") [[vector min=(" + vectorToString(parts[0]) +
           "), vector max=(" + vectorToString(parts[2]) + ")]]";
}

// An input; `value` is what the code takes for a vec3.
struct ScriptInput {
    String name, value;
};

// The host turns the third number of vectors, which are places to it; a colour has to get it back.
ScriptInput makeVectorInput(const String& name, Bool isColor) {
    return {name, isColor ? "vector(" + name + "[0], " + name + "[1], -" + name + "[2])" : name};
}

// The inputs that a line declares; none: it is code, whatever its comment says. A type that OSL inputs cannot have
// gives an empty text.
std::vector<String> readInputs(const String& line, std::vector<ScriptInput>& known) {
    std::vector<String> inputs;
    Int32 place = 0;
    const Int32 comment = line.FindFirst("//");
    for (String token = nextToken(line, 0, place); !token.IsEmpty(); token = nextToken(line, place, place)) {
        if (comment >= 0 && place > comment) break;
        if (token != String("uniform")) continue;
        const String type = nextToken(line, place, place), name = nextToken(line, place, place);
        const String control = nextToken(line, place, place);
        Int32 end = place;
        const String range = extractEnclosed(line, place, U'[', U']', end);
        place = std::max(place, end);
        if (type == String("vec3")) {
            inputs.push_back(declareVector(name, range));
            known.push_back(makeVectorInput(name, control == String("color")));
        } else {
            inputs.push_back(type == String("int") || type == String("float") ? declareNumber(type, name, range)
                                                                              : String());
            known.push_back({name, {}});
        }
    }
    return inputs;
}

// ---- The function that becomes the shader

Int32 findEntry(const String& text, Bool geometry) {
    if (!geometry) return text.FindFirst("vec3 color(");
    const Int32 distance = text.FindFirst("float DE(");
    return distance >= 0 ? distance : text.FindFirst("shader OslGeometry(");
}

// A point among its arguments becomes the place that is shaded.
String declarePoint(const String& arguments, String body) {
    const Int32 brace = body.FindFirst("{");
    if (brace < 0) return body;
    Int32 place = 0;
    const String type = nextToken(arguments, 0, place), name = nextToken(arguments, place, place);
    logMsg(LOG_NODES, type + " " + name + "]");
    if (type == String("vec3")) body.Insert(brace + 1, "\n    " + type + " " + name + " = toVec3(P);\n");
    return body;
}

// The body, in which inputs are of the types that it knows, and the functions that read them.
String declareInside(const std::vector<ScriptInput>& inputs, const String& functions, String body) {
    Int32 end = -1;
    extractEnclosed(body, 0, U'{', U'}', end);
    String outside, inside = "\n    {";
    for (const auto& [name, value] : inputs) {
        if (value.IsEmpty()) continue;
        outside += "\n    vec3 " + name + "_vec3 = toVec3(" + value + ");";
        inside += "\n    vec3 " + name + " = " + name + "_vec3;";
    }
    if (end < 0 || (outside.IsEmpty() && functions.IsEmpty())) return body;
    if (!functions.IsEmpty()) inside += "\n" + functions;
    body.Insert(end, "}");
    body.Insert(body.FindFirst("{") + 1, outside + inside);
    return body;
}

Bool readsInputs(const String& code, const std::vector<ScriptInput>& inputs) {
    Int32 place = 0;
    for (String token = nextToken(code, 0, place); !token.IsEmpty(); token = nextToken(code, place, place))
        if (std::ranges::count(inputs, splitString(token, ".")[0], &ScriptInput::name)) return true;
    return false;
}

// Of one argument in brackets that begin there, and are closed.
Bool isSingleArgument(const String& text, Int32 open) {
    Int32 depth = 0;
    for (Int32 i = open; i < text.GetLength(); ++i) {
        if (text[i] == U',' && depth == 1) return false;
        depth += (text[i] == U'(') - (text[i] == U')');
        if (depth == 0) return i > open + 1;
    }
    return false;
}

// A vector of one number has it in all its parts, which the constructors of structures do not know.
String spreadSingleNumbers(const String& text) {
    constexpr Int32 kName = 4; // letters of "vec3"
    String result;
    Int32 place = 0;
    for (Int32 found = 0; (found = text.FindFirst("vec", found)) >= 0; found += kName) {
        const Int32 open = found + kName;
        const Bool isVector = open < text.GetLength() && text[open] == U'(' && text[open - 1] >= U'2' &&
                              text[open - 1] <= U'4' && (found == 0 || !isWordPart(text[found - 1]));
        if (!isVector || !isSingleArgument(text, open)) continue;
        result += text.SubStr(place, found - place) + "toVec";
        place = open - 1;
    }
    return result + text.SubStr(place);
}

// What the function returned is the shader's output.
String returnOutput(const String& body, Bool geometry) {
    Int32 end = 0;
    extractEnclosed(body, 0, U'{', U'}', end);
    String result;
    Int32 place = 0;
    for (Int32 found = 0; (found = body.FindFirst("return", found)) >= 0 && found < end;) {
        const Int32 start = found, close = body.FindFirst(";", found);
        found += 6;
        if (close < 0 || close > end) break;
        const String value = body.SubStr(found, close - found), before = body.Left(start);
        Int32 first = 0;
        const Bool isWord = !isWordPart(body[start - 1]) && !isWordPart(body[found]);
        const Bool isComment = before.FindLast("//") > before.FindLast("\n") || value.Contains("*/");
        if (!isWord || isComment || nextToken(value, 0, first).IsEmpty()) continue;
        result += body.SubStr(place, start - place) +
                  (geometry ? "{ out.dist =" + value + "; return; }"
                            : "{ vec3 result =" + value + "; out = color(result.x, result.y, result.z); return; }");
        place = found = close + 1;
    }
    return result + body.SubStr(place);
}

String makeShader(const String& text, Int32 entry, const String& inputs, const std::vector<ScriptInput>& known,
                  Bool geometry) {
    const String output = geometry ? "output _sdf out = _SDFDEF" : "output color out = 0";
    Int32 end = entry;
    const String arguments = extractEnclosed(text, entry, U'(', U')', end);
    const String body = text.SubStr(end + 1);
    const Int32 own = String(kPrelude).GetLength();
    String functions = text.SubStr(own, entry - own);
    Int32 close = -1;
    extractEnclosed(body, 0, U'{', U'}', close);
    if (close < 0 || !readsInputs(functions, known)) functions = {};
    return text.Left(functions.IsEmpty() ? entry : own) +
           (geometry ? "shader OslGeometry(\n" : "shader oslTexture(\n") + inputs +
           (body.Contains(output) ? String() : output + ")\n") +
           declarePoint(arguments, declareInside(known, functions, returnOutput(body, geometry)));
}

} // namespace

String extractEnclosed(const String& text, Int32 start, char32_t open, char32_t close, Int32& end) {
    Int32 first = -1, depth = 0;
    for (Int32 i = std::max(0, start); i < text.GetLength(); ++i) {
        if (text[i] == open) {
            if (first < 0) first = i;
            ++depth;
        } else if (text[i] == close && first >= 0 && --depth == 0) {
            end = i;
            return text.SubStr(first + 1, i - first - 1);
        }
    }
    return {};
}

String nextToken(const String& text, Int32 start, Int32& next) {
    const Int32 length = text.GetLength();
    Int32 place = start;
    if (place > 0 && isWordPart(text[place - 1]))
        while (place < length && isWordPart(text[place])) ++place;
    Int32 first = -1;
    for (; place < length; ++place) {
        const char32_t c = text[place];
        if (c == U'<' || c == U'=' || c == U'>') {
            next = place + 1;
            return text.SubStr(place, 1);
        }
        if (isWordPart(c)) {
            if (first < 0) first = place;
        } else if (first >= 0) {
            break;
        }
    }
    next = place;
    return first < 0 ? String() : text.SubStr(first, place - first);
}

String nextLine(const String& text, Int32 start, Int32& next) {
    const Int32 length = text.GetLength();
    Int32 place = start;
    while (place < length && !isLineEnd(text[place])) ++place;
    while (place < length && isLineEnd(text[place])) ++place;
    next = place;
    return text.SubStr(start, place - start);
}

Int32 findWholeWord(const String& text, const String& word, Int32 start) {
    const Int32 found = text.FindFirst(word, start);
    return found >= 0 && !isLetterOrDigit(text[found + word.GetLength()]) ? found : -1;
}

String replaceWholeWords(const String& text, const String& word, const String& replacement) {
    if (word.IsEmpty()) return text;
    String result;
    Int32 place = 0;
    for (Int32 found; (found = findWholeWord(text, word, place)) >= 0; place = found + word.GetLength())
        result += text.SubStr(place, found - place) + replacement;
    return result + text.SubStr(place);
}

String convertGlslToOsl(const String& source, Bool geometry) {
    const Int32 function = findEntry(source, geometry);
    const Bool hasEntry = function >= 0;
    if (Int32 end = 0; hasEntry)
        for (const String& argument : splitString(extractEnclosed(source, function, U'(', U')', end), ","))
            logMsg(LOG_NODES, argument);
    String inputs, code;
    std::vector<ScriptInput> known;
    for (Int32 place = 0; place < source.GetLength();) {
        const String line = nextLine(source, place, place);
        const std::vector<String> declared = hasEntry ? readInputs(line, known) : std::vector<String>();
        for (const String& input : declared)
            if (!input.IsEmpty()) inputs += input + ",\n";
        if (declared.empty()) code += line;
    }
    const String text = kPrelude + spreadSingleNumbers(code);
    const Int32 entry = findEntry(text, geometry);
    return entry < 0 ? text : makeShader(text, entry, inputs, known, geometry);
}
