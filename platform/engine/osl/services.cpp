// Functions whose arguments follow rules of their own: noise, curves, images, texts with values in them, and what a
// shader asks of its surroundings.

#include "osl/generator.h"
#include "osl/regex.h"

#include <algorithm>

namespace Lumora::Osl {
namespace {

using Int = std::int32_t;
using Wrap = Surroundings::Wrap;

// ---- steps

const Code* noiseKindStep(Run& run, const Code* code) {
    // As a rule the steps here read their operands at the places in code->from, write a result at
    // code->to and return the step to go on with. An unknown name becomes Perlin noise without a
    // word here; Generator::noise warns of it when the name is known beforehand.
    run.put(code->to, noiseKind(run.text(run.get<Text>(code->from[0]))).value_or(NoiseKind::perlin));
    return code + 1;
}

const Code* wrapStep(Run& run, const Code* code) {
    static const std::map<std::string_view, Wrap> wraps{
        {"clamp", Wrap::clamp}, {"periodic", Wrap::periodic}, {"mirror", Wrap::mirror}};
    const auto found = wraps.find(run.text(run.get<Text>(code->from[0])));
    run.put(code->to, Int(found == wraps.end() ? Wrap::black : found->second));
    return code + 1;
}

// Where an image is read, and what a call may add by name.
struct TextureOptions {
    // Read as one block, so order and sizes have to be those of the list that Generator::texture
    // joins: u, v, wrap, first channel, missing color, missing alpha, and the flag last. A field
    // added here needs a value there at the same position.
    float u, v;
    Int wrap, firstChannel;
    Vec3 missing;
    float missingAlpha;
    Int hasMissing; // the two are for images that cannot be read
};
// from[0]: the file, from[1]: the options. To: color and alpha.
const Code* textureStep(Run& run, const Code* code) {
    Surroundings::Texel texel{{}, 0};
    const auto options = run.get<TextureOptions>(code->from[1]);
    const std::string& file = run.text(run.get<Text>(code->from[0]));
    int width = 0, height = 0;
    // textureSize serves only to test whether the image can be read; width and height are not
    // used. The test is made when the call names a missing color or alpha, otherwise the
    // surroundings decide what an unreadable image looks like.
    if (options.hasMissing && !(run.around && run.around->textureSize(file, width, height)))
        texel = {options.missing, options.missingAlpha};
    else if (run.around)
        texel = run.around->texture(file, options.u, options.v, Wrap(options.wrap));
    // The color is taken from channel firstChannel on, with zeros behind alpha: for 2 it becomes
    // blue, alpha, 0, and from 4 on it is all zeros. The alpha itself stays, and 0 or a negative
    // number leaves the color alone.
    if (options.firstChannel > 0) {
        const float channels[6] = {texel.color.x, texel.color.y, texel.color.z, texel.alpha};
        const float* from = channels + std::min(options.firstChannel, 4);
        texel.color = {from[0], options.firstChannel < 3 ? from[1] : 0, options.firstChannel < 2 ? from[2] : 0};
    }
    run.put(code->to, texel);
    return code + 1;
}

// from[0]: the file, from[1]: what is asked, from[2]: the place for `number` answers. To: whether there are some.
const Code* textureInfoStep(Run& run, const Code* code) {
    int size[2] = {};
    const bool exists = run.around && run.around->textureSize(run.text(run.get<Text>(code->from[0])), size[0], size[1]);
    const std::string& name = run.text(run.get<Text>(code->from[1]));
    int answers = 0;
    // This question has an answer even without an image: 0 is written and the call still counts as
    // answered. The other two need an image, and otherwise leave the place as it was.
    if (name == "exists") {
        run.put(code->from[2], Int(exists));
        answers = 1;
    } else if (exists && name == "channels") {
        run.put(code->from[2], Int(4));
        answers = 1;
    } else if (exists && name == "resolution") {
        for (int i = 0; i < std::min(2, code->number); i++) run.put(code->from[2] + i, Int(size[i]));
        answers = 2;
    }
    run.put(code->to, Int(answers > 0 && answers <= code->number));
    return code + 1;
}

// from[0]: the name, from[1]: the index of the first number, from[2]: the place for `number` of them.
template <class T>
const Code* attributeStep(Run& run, const Code* code) {
    // The surroundings are asked for numbers from the first on, at most 16, so an index is served
    // by asking for everything up to it: index 2 with a triple asks for 5 numbers and passes on
    // those at 2, 3 and 4.
    std::array<float, 16> numbers{};
    const int first = std::clamp(run.get<Int>(code->from[1]), 0, int(numbers.size()));
    const int count = std::min(code->number, int(numbers.size()) - first);
    const bool found = run.around && count > 0 &&
                       run.around->attribute(run.text(run.get<Text>(code->from[0])), numbers.data(), first + count);
    // Without the attribute nothing is written and the target keeps its value;
    // Generator::attribute relies on that.
    for (int i = 0; found && i < count; i++) run.put(code->from[2] + i, T(numbers[std::size_t(first + i)]));
    run.put(code->to, Int(found));
    return code + 1;
}

// From one named space to another.
const Code* spaceStep(Run& run, const Code* code) {
    // Gives the matrix that leads out of the named space into the common one. A name that the
    // surroundings do not know, or having no surroundings, gives one that changes nothing.
    const auto space = [&](int name) {
        return run.around ? run.around->space(run.text(run.get<Text>(name))).value_or(scaling(1)) : scaling(1);
    };
    // All points are taken for the one that is looked up.
    if (const auto seen = run.around ? run.around->onPicture(run.text(run.get<Text>(code->from[1]))) : std::nullopt) {
        run.put(code->to, Matrix{{{}, {}, {}, {seen->x, seen->y, seen->z, 1}}});
        return code + 1;
    }
    // from[0] names where a value comes from and from[1] where it goes, hence the inverse of the
    // second: out of the one space, then into the other.
    run.put(code->to, times(space(code->from[0]), inverse(space(code->from[1]))));
    return code + 1;
}
template <Vec3 (*F)(const Matrix&, Vec3)>
const Code* throughStep(Run& run, const Code* code) {
    run.put(code->to, F(run.get<Matrix>(code->from[0]), run.get<Vec3>(code->from[1])));
    return code + 1;
}

// from[0]: the text with its places, from[1]: the values, from[2]: a letter for the type of each.
const Code* formatStep(Run& run, const Code* code) {
    const std::string pattern = run.text(run.get<Text>(code->from[0])), types = run.text(run.get<Text>(code->from[2]));
    std::string result;
    std::size_t next = 0;
    // Counts words, not values: a triple moves it by 3 and a matrix by 16, in step with the row
    // that Generator::format joins. `next` counts the values themselves.
    int value = code->from[1];
    for (std::size_t i = 0; i < pattern.size() && result.size() < 100'000;) {
        // For "%%" the first sign is skipped and the second one copied. Looking one past the last
        // letter is allowed, as a std::string gives a zero character there.
        if (pattern[i] != '%' || pattern[i + 1] == '%') {
            i += pattern[i] == '%';
            result += pattern[i++];
            continue;
        }
        // "%-08.3f": flags, length, places; longer ones are somebody's mistake.
        std::size_t end = i + 1;
        const auto pass = [&](const char* these) {
            end = std::min(pattern.find_first_not_of(these, end), pattern.size());
        };
        pass("-+ #0");
        pass("0123456789");
        if (pattern[end] == '.') {
            end++;
            pass("0123456789");
        }
        if (end == pattern.size()) break;
        const std::string shape = pattern.substr(i, end - i);
        const char letter = pattern[end];
        i = end + 1;
        // A place with too long a shape prints nothing and takes no value, so the next one gets
        // the value that was meant for it. Places beyond the last value are passed over by the
        // same test.
        if (shape.size() > 7 || next >= types.size()) continue;
        char text[512] = {};
        const auto print = [&](float number) {
            // The letter of the pattern reaches snprintf only if its kind fits the argument: whole
            // numbers for d, x and the like, a double for the letters of reals, and 'g' in place
            // of anything else. So %d turns 2.7 into 2, and %s prints 0.5 as 0.5.
            const bool whole = letter == 'd' || letter == 'i' || letter == 'x' || letter == 'X' || letter == 'o';
            const std::string full =
                shape + (std::string_view("eEfFgG").find(letter) != std::string_view::npos ? letter : 'g');
            if (whole)
                std::snprintf(text, sizeof text, (shape + (letter == 'i' ? 'd' : letter)).c_str(), Int(number));
            else
                std::snprintf(text, sizeof text, full.c_str(), double(number));
            std::ranges::replace(text, ',', '.'); // of some languages
            result += text;
        };
        switch (types[next++]) {
        case 's':
            result += run.text(run.get<Text>(value++));
            break;
        case 'i':
            if (const Int number = run.get<Int>(value++);
                std::string_view("xXo").find(letter) != std::string_view::npos) {
                std::snprintf(text, sizeof text, (shape + letter).c_str(), number);
                result += text;
            } else {
                std::snprintf(text, sizeof text, (shape + 'd').c_str(), number);
                result += text;
            }
            break;
        case 'f':
            print(run.get<float>(value++));
            break;
        default:
            // 't' has 3 numbers and 'm' has 16, printed in the same shape with spaces between:
            // %.1f makes "1.0 2.0 3.0" of the triple 1, 2, 3. `next` has already moved on, hence
            // the - 1.
            for (int k = 0; k < (types[next - 1] == 'm' ? 16 : 3); k++) {
                if (k) result += ' ';
                print(run.get<float>(value++));
            }
        }
    }
    run.put(code->to, run.add(std::move(result)));
    return code + 1;
}

// from[0]: the text, from[1]: the array of `number` places, from[2]: what stands between, from[3]: how many at most.
const Code* splitStep(Run& run, const Code* code) {
    // Copies, so that the pieces added to the run further down cannot disturb what is being read.
    const std::string text = run.text(run.get<Text>(code->from[0])), mark = run.text(run.get<Text>(code->from[2]));
    const Int most = std::clamp(run.get<Int>(code->from[3]), 0, code->number);
    Int count = 0;
    for (std::size_t at = 0; count < most;) {
        // An empty mark means white space, where a run of it is one gap and the beginning of the
        // text gives no empty piece. With a real mark each gap counts: "a,b," gives a, b and an
        // empty text.
        if (mark.empty()) at = std::min(text.find_first_not_of(" \t\n\r", at), text.size());
        if (at > text.size() || (mark.empty() && at == text.size())) break;
        // The last piece allowed takes the rest, marks and all: "a,b,c" with at most 2 gives "a"
        // and "b,c".
        const bool last = count == most - 1;
        const std::size_t end =
            last ? text.size()
                 : std::min(mark.empty() ? text.find_first_of(" \t\n\r", at) : text.find(mark, at), text.size());
        run.put(code->from[1] + count++, run.add(text.substr(at, end - at)));
        // One past the end says that the text is used up; at the end itself there is still the
        // empty piece behind a closing mark to come.
        at = end == text.size() ? end + 1 : end + std::max<std::size_t>(1, mark.size());
    }
    run.put(code->to, count);
    return code + 1;
}

// A pattern is read once by each thread.
const Regex& regexOf(const std::string& pattern) {
    constexpr std::size_t kMost = 50;
    thread_local std::map<std::string, Regex> known;
    const auto found = known.find(pattern);
    if (found != known.end()) return found->second;
    // A full store is emptied as a whole. The reference handed out is therefore good only until
    // the next call on the same thread, and regexStep uses it up at once.
    if (known.size() == kMost) known.clear();
    return known.emplace(pattern, Regex(pattern)).first->second;
}

// from[0]: the text, from[1]: the pattern, from[2]: the place for `number` ends and beginnings.
template <bool Whole>
const Code* regexStep(Run& run, const Code* code) {
    // The steps of a search are charged to the turns that the run has left, 64 for one turn: 6400
    // steps cost 100 turns, and fewer than 64 cost nothing. With no turns left the search is not
    // made and the answer is 0.
    constexpr std::int64_t kWorkOfATurn = 64;
    std::int64_t work = 0;
    std::vector<Int> ends;
    if (run.turnsLeft > 0)
        ends =
            regexOf(run.text(run.get<Text>(code->from[1]))).search(run.text(run.get<Text>(code->from[0])), Whole, work);
    run.turnsLeft = int(std::max<std::int64_t>(0, run.turnsLeft - work / kWorkOfATurn)); // long texts take their time
    // Only a match writes to the places. With six places and a pattern of one group, the first
    // four get the two pairs and the last two get -1; an array that is too short gets the first
    // numbers.
    for (std::size_t i = 0; i < std::size_t(code->number) && !ends.empty(); i++)
        run.put(code->from[2] + int(i), i < ends.size() ? ends[i] : -1);
    run.put(code->to, Int(!ends.empty()));
    return code + 1;
}

const Code* factStep(Run& run, const Code* code) {
    run.put(code->to, Int(run.around && run.around->holds(run.text(run.get<Text>(code->from[0])))));
    return code + 1;
}
const Code* connectedStep(Run& run, const Code* code) {
    // `number` is no count here but the place of the parameter, put there by Generator::connected.
    run.put(code->to, Int(run.around && run.around->isConnected(code->number)));
    return code + 1;
}

// How a value changes towards the first or second neighbour, or, for 2, towards both.
template <int Way, int Numbers>
const Code* changeStep(Run& run, const Code* code) {
    Vec3 value, change[2];
    std::memcpy(static_cast<void*>(&value), run.at(code->from[0]), Numbers * sizeof(Word));
    // While notes are kept, the value is written down with its step, in the form in which the
    // neighbours' notes are read below.
    if (run.noted) {
        run.noted->push_back({code, value});
        change[0] = change[1] = Vec3{0.001F}; // any small one: shaders do other things where nothing changes
    }
    // Notes are in the order in which the steps ran, and a match cuts off everything up to it. A
    // step in a loop thus meets its first note in the first round and its second in the second.
    // Without a match the change stays as it was and the notes are left for later steps.
    for (int i = 0; i < 2; i++) {
        constexpr std::size_t kFew = 16; // the neighbour may have taken another way through the shader
        auto& others = run.neighbours[i];
        for (std::size_t k = 0; k < std::min(others.size(), kFew); k++)
            if (others[k].code == code) {
                change[i] = others[k].value - value;
                others = others.subspan(k + 1);
                break;
            }
    }
    // Both directions together, number by number: changes of 3 and 4 give 5.
    if (Way == 2)
        for (int i = 0; i < 3; i++) change[0][i] = std::hypot(change[0][i], change[1][i]);
    std::memcpy(run.at(code->to), &change[Way % 2], Numbers * sizeof(Word));
    return code + 1;
}

const Code* leaveStep(Run&, const Code*) {
    return nullptr;
}

// What has no meaning in a texture has nothing to tell.
struct Silent {
    std::string_view name;
    Type::Base answer;
};
constexpr Silent kSilent[] = {
    {"environment", Type::color},      {"texture3d", Type::color},          {"pointcloud_search", Type::integer},
    {"pointcloud_get", Type::integer}, {"pointcloud_write", Type::integer}, {"dict_find", Type::integer},
    {"dict_next", Type::integer},      {"dict_value", Type::integer},       {"trace", Type::integer},
    {"getmessage", Type::integer},     {"setmessage", Type::nothing},       {"surfacearea", Type::real},
    {"printf", Type::nothing},         {"fprintf", Type::nothing},          {"warning", Type::nothing},
    {"error", Type::nothing},
};

// What closures show of white light from everywhere: all, nothing, their first color, or the lower one of two.
enum class Shows { all, nothing, tint, lower };
struct Closures {
    Shows shows;
    std::string_view names; // a space on each side
};
// findClosure looks for a name with a space on either side, so each list needs one at both ends
// and where two literals meet. Without it the names at the gap are lost or melt into one.
constexpr Closures kClosures[] = {
    {Shows::all, " diffuse oren_nayar diffuse_ramp diffuse_toon phong phong_ramp ward ashikhmin_shirley "
                 "ashikhmin_velvet westin_backscatter westin_sheen cloth glossy_toon specular_toon translucent "
                 "transparent transparent_bsdf emission background ambient_occlusion specular cook_torrance "},
    {Shows::all, " microfacet microfacet_ggx microfacet_ggx_aniso microfacet_ggx_refraction microfacet_beckmann "
                 "microfacet_beckmann_aniso microfacet_beckmann_refraction microfacet_multi_ggx "
                 "microfacet_multi_ggx_aniso microfacet_multi_ggx_glass microfacet_blinn reflection refraction "},
    {Shows::all, " subsurface bssrdf bssrdf_cubic bssrdf_gaussian bssrdf_burley bssrdf_random_walk principled_diffuse "
                 "principled_sheen "
                 "hair_diffuse hair_reflection hair_transmission isotropic henyey_greenstein volume_isotropic "
                 "volume_henyey_greenstein "},
    {Shows::tint, " principled_hair oren_nayar_diffuse_bsdf burley_diffuse_bsdf conductor_bsdf translucent_bsdf "
                  "subsurface_bssrdf subsurface_bsdf uniform_edf anisotropic_vdf medium_vdf "},
    {Shows::nothing, " holdout debug absorption volume_absorption principled_clearcoat dielectric_bsdf "
                     "generalized_schlick_bsdf sheen_bsdf "},
    {Shows::lower, " layer "},
};
// The added spaces keep a short name from being found inside a longer one: "sheen" does not hit
// westin_sheen.
const Closures* findClosure(const std::string& name) {
    const auto found = std::ranges::find_if(kClosures, [&](const Closures& closures) {
        return closures.names.find(" " + name + " ") != std::string_view::npos;
    });
    return found == std::end(kClosures) ? nullptr : found;
}

} // namespace

// The table comes first, then the silent functions, then the closures; a null answer means that
// the name is none of them. Names that share a method are told apart there by e.word.
Generator::Special Generator::special(const std::string& name) {
    static const std::map<std::string_view, Special> table{
        {"noise", &Generator::noise},
        {"snoise", &Generator::noise},
        {"pnoise", &Generator::noise},
        {"psnoise", &Generator::noise},
        {"cellnoise", &Generator::noise},
        {"hashnoise", &Generator::noise},
        {"spline", &Generator::spline},
        {"splineinverse", &Generator::spline},
        {"texture", &Generator::texture},
        {"gettextureinfo", &Generator::textureInfo},
        {"getattribute", &Generator::attribute},
        {"transform", &Generator::transform},
        {"getmatrix", &Generator::transform},
        {"format", &Generator::format},
        {"concat", &Generator::concat},
        {"split", &Generator::split},
        {"regex_search", &Generator::regex},
        {"regex_match", &Generator::regex},
        {"arraylength", &Generator::arrayLength},
        {"raytype", &Generator::fact},
        {"backfacing", &Generator::fact},
        {"isconnected", &Generator::connected},
        {"isconstant", &Generator::constantOrNot},
        {"exit", &Generator::leave},
        {"Dx", &Generator::change},
        {"Dy", &Generator::change},
        {"Dz", &Generator::change},
        {"filterwidth", &Generator::change},
    };
    if (const auto found = table.find(name); found != table.end()) return found->second;
    if (std::ranges::find(kSilent, name, &Silent::name) != std::end(kSilent)) return &Generator::silent;
    return findClosure(name) ? &Generator::closure : nullptr;
}

// Gives three numbers where a triple is wanted and one otherwise. The arguments are taken apart in
// order: an optional name of the noise, the coordinates, as many periods for pnoise and psnoise,
// and options from the next text on.
Generator::Value Generator::noise(const Expression& e, Values arguments, const Type& wanted) {
    const Type type = wanted.isTriple() ? wanted : Type{Type::real};
    static const std::map<std::string_view, NoiseKind> plain{{"noise", NoiseKind::unsignedPerlin},
                                                             {"pnoise", NoiseKind::unsignedPerlin},
                                                             {"cellnoise", NoiseKind::cell},
                                                             {"hashnoise", NoiseKind::hash}};
    const auto named = plain.find(e.word);
    int kind = constant(named == plain.end() ? NoiseKind::perlin : named->second);
    Values given;
    for (const Value& argument : arguments) given.push_back(loaded(argument));
    if (!given.empty() && given[0].type == Type{Type::text}) {
        if (known(given[0]) && !noiseKind(textOf(given[0])))
            messages.warning(e.at, "there is no noise \"" + textOf(given[0]) + "\": it is Perlin's");
        // The name may be known only when the shader runs, so a step fills in the kind; where the
        // function's own word decides, it is a constant.
        kind = emit(noiseKindStep, 1, {given[0].at});
        given.erase(given.begin());
    }
    const auto firstOption = std::ranges::find(given, Type{Type::text}, &Value::type);
    const Values options(firstOption, given.end());
    given.erase(firstOption, given.end());
    const bool periodic = e.word == "pnoise" || e.word == "psnoise";
    // Half of the numbers are periods, one for each coordinate: pnoise(x, y, px, py) has 2
    // coordinates, and given[2] is the first period.
    const std::size_t count = periodic ? given.size() / 2 : given.size();
    bool fits = count >= 1 && count <= 2 && (!periodic || given.size() % 2 == 0);
    for (std::size_t i = 0; fits && i < given.size(); i++) {
        Value& value = given[i];
        if (value.type.base == Type::unknown) return {.type = type};
        // The remainder is 0 for the first coordinate and the first period, the two that may be
        // triples; the others have to be numbers, such as the time behind a point. An empty list
        // has made `fits` false before, so count is not 0 here.
        if (i % count == 0 && value.type.isTriple()) continue;
        fits = costOf(value.type, {Type::real}) >= 0;
        if (fits) value = converted(value, {Type::real}, e.at, "'" + e.word + "'");
    }
    if (!fits || (periodic && given[0].type.isTriple() != given[count].type.isTriple())) return refused(e, arguments);
    const bool solid = given[0].type.isTriple();
    const NoiseForm form = count == 1 ? (solid ? NoiseForm::p : NoiseForm::x) : solid ? NoiseForm::pt : NoiseForm::xy;
    const int extra =
        noiseOptions(e, periodic ? Values(given.begin() + std::ptrdiff_t(count), given.end()) : Values(), options);
    // A single coordinate is passed twice, so that from[1] is a valid place in either case.
    return {.type = type,
            .at = emit(noiseStep(form, type.isTriple()), type.words(),
                       {given[0].at, count > 1 ? given[1].at : given[0].at, extra, kind}),
            .passing = true};
}

// The place of NoiseOptions: periods first, the others by their names.
int Generator::noiseOptions(const Expression& e, Values periods, const Values& named) {
    if (periods.empty() && named.empty()) return constant(NoiseOptions());
    const auto real = [&](const Value& value) { return converted(value, {Type::real}, e.at, "the option"); };
    // The periods are filled up to four words, as many as a point and a time need: a single one
    // for x gets three zeros behind it. Without them the options that follow would sit at the
    // wrong place in NoiseOptions.
    int words = 0;
    for (const Value& period : periods) words += period.type.words();
    for (; words < 4; words++) periods.push_back({.type = {Type::real}, .at = constant(0.F)});
    const NoiseOptions plain;
    Value anisotropic{.type = {Type::real}, .at = constant(plain.anisotropic)},
        direction{.type = {Type::vector}, .at = constant(plain.direction)},
        bandwidth{.type = {Type::real}, .at = constant(plain.bandwidth)},
        impulses{.type = {Type::real}, .at = constant(plain.impulses)};
    // Names and values come in pairs; a name at the end without a value is ignored, and so are
    // names other than these four.
    for (std::size_t i = 0; i + 1 < named.size(); i += 2) {
        const std::string option = known(named[i]) ? textOf(named[i]) : "";
        const Value& value = named[i + 1];
        if (option == "anisotropic") anisotropic = real(value);
        if (option == "direction") direction = converted(value, {Type::vector}, e.at, "the option");
        if (option == "bandwidth") bandwidth = real(value);
        if (option == "impulses") impulses = real(value);
    }
    for (const Value& value : {anisotropic, direction, bandwidth, impulses}) periods.push_back(value);
    for (Value& value : periods) value.passing = false;
    return joined(std::move(periods), {Type::real, sizeof(NoiseOptions) / sizeof(Word)}).at;
}

// (basis, x, knots), (basis, x, count, knots), (basis, x, knot, knot …)
Generator::Value Generator::spline(const Expression& e, Values arguments, const Type&) {
    if (arguments.size() < 3 || arguments[0].type != Type{Type::text}) return refused(e, arguments);
    Value knots = loaded(arguments.back());
    int count = 0;
    if (knots.type.array > 0) {
        count = constant(Int(knots.type.array));
        if (arguments.size() > 4 || (arguments.size() == 4 && arguments[2].type != Type{Type::integer}))
            return refused(e, arguments);
        if (arguments.size() == 4) count = loaded(arguments[2]).at;
    } else {
        // One triple among loose knots makes colors of them all, numbers included; otherwise they
        // become reals. For spline("linear", x, 0, 1, 1, 0) that is a row of four reals.
        const bool triples =
            std::any_of(arguments.begin() + 2, arguments.end(), [](const Value& v) { return v.type.isTriple(); });
        const Type type{triples ? Type::color : Type::real};
        Values list;
        for (std::size_t i = 2; i < arguments.size(); i++)
            list.push_back(converted(arguments[i], type, e.at, "a knot"));
        count = constant(Int(list.size()));
        knots = joined(list, {type.base, int(list.size())});
    }
    const Type type = knots.type.element();
    const bool inverse = e.word == "splineinverse";
    // The inverse is there for reals only, the curve itself for reals and triples. Arrays are not
    // converted, so one of integers is refused.
    if (!(type.isTriple() && !inverse) && type != Type{Type::real}) return refused(e, arguments);
    const int x = converted(arguments[1], {Type::real}, e.at, "the place on the curve").at;
    // The length of the array goes along beside the count, since a count given by the shader does
    // not tell how many knots there are.
    return {.type = type,
            .at = emit(inverse ? splineInverseStep() : splineStep(type.isTriple()), type.words(),
                       {x, knots.at, loaded(arguments[0]).at, count}, knots.type.array),
            .passing = true};
}

// (file, u, v, "option", value …)
Generator::Value Generator::texture(const Expression& e, Values arguments, const Type& wanted) {
    if (arguments.size() < 3 || arguments[0].type != Type{Type::text}) return refused(e, arguments);
    const auto as = [&](Type::Base type, const Value& value) {
        Value made = converted(value, {type}, e.at, "'texture'");
        made.passing = false;
        return made;
    };
    const auto number = [&](auto value) { return Value{.type = {Type::integer}, .at = constant(value)}; };
    // These hold for what the call leaves out. If only one of the two missing values is named, the
    // other is taken from here: black, or an alpha of 1.
    Value u = as(Type::real, arguments[1]), v = as(Type::real, arguments[2]), wrap = number(Int(Wrap::black)),
          firstChannel = number(Int(0)), missing{.type = {Type::color}, .at = constant(Vec3{0})},
          missingAlpha{.type = {Type::real}, .at = constant(1.F)};
    bool hasMissing = false;
    const Value* alpha = nullptr;
    std::size_t i = 3;
    while (i < arguments.size() && arguments[i].type.isNumber()) i++; // how far the neighbouring points are
    // From here on names and values come in pairs. A name is looked at where it is known
    // beforehand, and one that is not handled here is skipped together with its value.
    for (; i + 1 < arguments.size(); i += 2) {
        if (arguments[i].type != Type{Type::text}) return refused(e, arguments);
        const std::string option = known(arguments[i]) ? textOf(arguments[i]) : "";
        const Value& value = arguments[i + 1];
        if (option == "wrap" || option == "swrap") wrap.at = emit(wrapStep, 1, {loaded(value).at});
        if (option == "alpha") alpha = &value;
        if (option == "firstchannel") firstChannel = as(Type::integer, value);
        if (option == "missingcolor") missing = as(Type::color, value);
        if (option == "missingalpha") missingAlpha = as(Type::real, value);
        hasMissing |= option.starts_with("missing");
    }
    // A name without a value leaves i one short of the end and is refused. What receives the alpha
    // has to be a real that can be written to.
    if (i != arguments.size() || (alpha && !(alpha->assignable && alpha->type == Type{Type::real})))
        return refused(e, arguments);
    const int options = joined({u, v, wrap, firstChannel, missing, missingAlpha, number(Int(hasMissing))},
                               {Type::real, sizeof(TextureOptions) / sizeof(Word)})
                            .at;
    const int texel = emit(textureStep, 4, {loaded(arguments[0]).at, options}, 0, false);
    // The texel is color and alpha in four words, so alpha is the fourth. Where a single number is
    // wanted, the same place gives the first channel.
    if (alpha) assign(*alpha, {.type = {Type::real}, .at = texel + 3});
    return {.type = wanted.isTriple() || wanted.base == Type::unknown ? Type{Type::color} : Type{Type::real},
            .at = texel};
}

// (file, name, to), (file, u, v, name, to)
Generator::Value Generator::textureInfo(const Expression& e, Values arguments, const Type&) {
    // The place in the image, u and v, makes no difference to the answers, so the long form is
    // turned into the short one.
    if (arguments.size() == 5) arguments.erase(arguments.begin() + 1, arguments.begin() + 3);
    const bool fits = arguments.size() == 3 && arguments[0].type == Type{Type::text} &&
                      arguments[1].type == Type{Type::text} && arguments[2].assignable;
    if (!fits) return refused(e, arguments);
    if (arguments[2].offset || arguments[2].type.base != Type::integer) // what is known of images are whole numbers
        return {.type = {Type::integer}, .at = constant(Int(0))};
    // The step writes into the target itself: its place goes in as the third operand and its size
    // as `number`.
    return {.type = {Type::integer},
            .at = emit(textureInfoStep, 1, {loaded(arguments[0]).at, loaded(arguments[1]).at, arguments[2].at},
                       arguments[2].type.words(), false)};
}

// (name, to), (object, name, to), (name, index, to), (object, name, index, to)
Generator::Value Generator::attribute(const Expression& e, Values arguments, const Type&) {
    // Arguments are taken off from the back, target, then index, then name, so one path serves the
    // four forms. An object in front has to be a text and is otherwise ignored.
    if (arguments.size() < 2 || arguments.size() > 4 || !arguments.back().assignable) return refused(e, arguments);
    const Value to = arguments.back();
    arguments.pop_back();
    const bool indexed = arguments.size() > 1 && arguments.back().type == Type{Type::integer};
    const int first = indexed ? loaded(arguments.back()).at : constant(Int(0));
    if (indexed) arguments.pop_back();
    if (!std::ranges::all_of(arguments, [](const Value& name) { return name.type == Type{Type::text}; }))
        return refused(e, arguments);
    const Value name = loaded(arguments.back());
    if (known(name) && costOf({Type::integer}, to.type) >= 0 && textOf(name) == "osl:version")
        return attributeIs(to, {.type = {Type::integer}, .at = constant(Int(11200))}, e.at);
    if (to.type == Type{Type::text}) { // the only one that there is
        if (!known(name) || textOf(name) != "shader:shadername") return attributeIs({}, {}, e.at);
        return attributeIs(to, {.type = to.type, .at = constantText(text.shader.name)}, e.at);
    }
    const bool whole = to.type.base == Type::integer;
    if (to.type.fields || to.type.base == Type::text) return attributeIs({}, {}, e.at);
    // The step writes straight to a place, so a target with an offset gets a reserved one in its
    // stead. That is filled with the present value first, because attributeStep writes nothing
    // when the attribute is missing, while the assignment afterwards is made in either case.
    const Value place = to.offset ? Value{.type = to.type, .at = reserve(to.type.words())} : to;
    if (to.offset) move(loaded(to), place.at);
    const int found =
        emit(whole ? attributeStep<Int> : attributeStep<float>, 1, {name.at, first, place.at}, to.type.words(), false);
    if (to.offset) assign(to, place);
    return {.type = {Type::integer}, .at = found};
}

// What is known of it beforehand; nothing without a value.
Generator::Value Generator::attributeIs(const Value& to, const Value& value, const Position& at) {
    const bool is = value.type.base != Type::unknown;
    if (is) assign(to, converted(value, to.type, at, "the attribute"));
    return {.type = {Type::integer}, .at = constant(Int(is))};
}

// ("to", p), ("from", "to", p), (matrix, p); getmatrix("from", "to", matrix)
Generator::Value Generator::transform(const Expression& e, Values arguments, const Type&) {
    Value p = arguments.empty() ? Value() : loaded(arguments.back());
    const auto isText = [&](std::size_t i) { return arguments[i].type == Type{Type::text}; };
    // 0 stands for no matrix: if none of the forms below fits, the call is refused before
    // arguments.back() is looked at, which an empty list does not have.
    int matrix = 0;
    if (arguments.size() == 3 && isText(0) && isText(1))
        matrix = emit(spaceStep, 16, {loaded(arguments[0]).at, loaded(arguments[1]).at}, 0, false);
    else if (arguments.size() == 2 && isText(0))
        matrix = emit(spaceStep, 16, {constantText("common"), loaded(arguments[0]).at}, 0, false);
    else if (arguments.size() == 2 && arguments[0].type == Type{Type::matrix})
        matrix = loaded(arguments[0]).at;
    // getmatrix shares the forms but wants the matrix itself: the last argument is then the
    // target, and the answer is 1 even for spaces that the surroundings do not know.
    const bool asks = e.word == "getmatrix";
    if (!matrix || (asks ? p.type != Type{Type::matrix} || !arguments.back().assignable : !p.type.isTriple()))
        return refused(e, arguments);
    if (asks) {
        assign(arguments.back(), {.type = p.type, .at = matrix});
        return {.type = {Type::integer}, .at = constant(Int(1))};
    }
    const Step step = p.type.base == Type::vector   ? throughStep<vectorThrough>
                      : p.type.base == Type::normal ? throughStep<normalThrough>
                                                    : throughStep<pointThrough>;
    return {.type = p.type, .at = emit(step, 3, {matrix, p.at}), .passing = true};
}

// point("object", x, y, z), color("hsv", h, s, v), matrix("object", "world")
Generator::Value Generator::fromSpace(const Value& value, const Values& names, std::size_t count, const Position& at) {
    const int first = names[0].at;
    // Colors do not go through a matrix but through the built-in transformc, with rgb as the
    // target. Its version for two texts and a color has to exist, as the entry is used directly.
    if (value.type.base == Type::color) {
        const Value rgb{.type = {Type::text}, .at = constantText("rgb")};
        Value made = value;
        made.passing = false;
        int cost = 0;
        const Values arguments{names[0], rgb, made};
        return callBuiltIn(*builtInFor("transformc", arguments, cost), "transformc", arguments, at, value.type);
    }
    // One name means from there to the common space, two mean from the first to the second.
    const int matrix = emit(spaceStep, 16, {first, count > 1 ? names[1].at : constantText("common")}, 0, false);
    if (value.type.base == Type::matrix) {
        const Value space{.type = value.type, .at = matrix};
        // With two names the matrix between the spaces is itself the result; with one, the given
        // matrix comes first and the way out of the space after it.
        return count > 1 ? space : operation("*", {value, space}, at, value.type);
    }
    const Step step = value.type.base == Type::vector   ? throughStep<vectorThrough>
                      : value.type.base == Type::normal ? throughStep<normalThrough>
                                                        : throughStep<pointThrough>;
    return {.type = value.type, .at = emit(step, 3, {matrix, value.at}), .passing = true};
}

Generator::Value Generator::format(const Expression& e, Values arguments, const Type&) {
    if (arguments.empty() || arguments[0].type != Type{Type::text}) return refused(e, arguments);
    Values values;
    std::string letters;
    int words = 0;
    for (std::size_t i = 1; i < arguments.size(); i++) {
        const Type& type = arguments[i].type;
        const bool isMatrix = type == Type{Type::matrix};
        if (!(type.isTriple() || type.isNumber() || isMatrix || type == Type{Type::text})) return refused(e, arguments);
        // These are the letters that formatStep switches on, and each has to take as many words
        // there as type.words() adds here.
        letters += type.isTriple()              ? 't'
                   : isMatrix                   ? 'm'
                   : type.base == Type::integer ? 'i'
                   : type.base == Type::real    ? 'f'
                                                : 's';
        values.push_back(loaded(arguments[i]));
        words += type.words();
    }
    const int types = constantText(letters);
    const int row = joined(values, {Type::real, std::max(1, words)}).at;
    return {.type = {Type::text}, .at = emit(formatStep, 1, {loaded(arguments[0]).at, row, types}), .passing = true};
}

Generator::Value Generator::concat(const Expression& e, Values arguments, const Type& wanted) {
    if (arguments.empty()) return refused(e, arguments);
    Value all = loaded(arguments[0]);
    // Joins from the left: concat(a, b, c) is concat(concat(a, b), c). The built-in is looked up
    // anew for each pair, and a pair without one refuses the whole call.
    for (std::size_t i = 1; i < arguments.size(); i++) {
        int cost = 0;
        const Values two{all, arguments[i]};
        const BuiltIn* join = builtInFor("concat", two, cost);
        if (!join) return refused(e, arguments);
        all = callBuiltIn(*join, e.word, two, e.at, wanted);
    }
    return all;
}

// (text, array, mark, most)
Generator::Value Generator::split(const Expression& e, Values arguments, const Type&) {
    const bool fits = arguments.size() >= 2 && arguments.size() <= 4 && arguments[0].type == Type{Type::text} &&
                      arguments[1].type.array > 0 && arguments[1].type.base == Type::text && arguments[1].assignable &&
                      !arguments[1].offset && (arguments.size() < 3 || arguments[2].type == Type{Type::text}) &&
                      (arguments.size() < 4 || arguments[3].type == Type{Type::integer});
    if (!fits) return refused(e, arguments);
    const int length = arguments[1].type.array;
    const int mark = arguments.size() > 2 ? loaded(arguments[2]).at : constantText("");
    const int most = arguments.size() > 3 ? loaded(arguments[3]).at : constant(Int(length));
    return {.type = {Type::integer},
            .at = emit(splitStep, 1, {loaded(arguments[0]).at, arguments[1].at, mark, most}, length, false)};
}

// (text, pattern), (text, places, pattern)
Generator::Value Generator::regex(const Expression& e, Values arguments, const Type&) {
    const bool asksPlaces = arguments.size() == 3;
    const bool fits = (asksPlaces || arguments.size() == 2) && arguments[0].type == Type{Type::text} &&
                      arguments.back().type == Type{Type::text} &&
                      (!asksPlaces || (arguments[1].type.array > 0 && arguments[1].type.base == Type::integer &&
                                       arguments[1].assignable && !arguments[1].offset));
    if (!fits) return refused(e, arguments);
    const Value pattern = loaded(arguments.back());
    // A pattern known beforehand is read here just for its message; the step reads it again
    // through regexOf. One that is made while running has no such check and, if broken, matches
    // nothing.
    if (known(pattern))
        if (const Regex read(textOf(pattern)); !read.error().empty())
            messages.error(e.at, "the pattern makes no sense: " + read.error());
    // Without places the third operand is 0 and so is the number, which keeps the step from
    // writing anything.
    return {.type = {Type::integer},
            .at = emit(e.word == "regex_match" ? regexStep<true> : regexStep<false>, 1,
                       {loaded(arguments[0]).at, pattern.at, asksPlaces ? arguments[1].at : 0},
                       asksPlaces ? arguments[1].type.array : 0, false)};
}

Generator::Value Generator::silent(const Expression& e, Values, const Type& wanted) {
    Type type{std::ranges::find(kSilent, e.word, &Silent::name)->answer};
    if (type.base == Type::color && wanted == Type{Type::real}) type = wanted;
    // Three zero words serve for each type: a color reads them all, an integer or a real the
    // first.
    return {.type = type, .at = constant(Vec3{0})};
}

// Nobody asks a texture for single rays: a closure is the color that it shows under white light from everywhere.
Generator::Value Generator::closure(const Expression& e, Values arguments, const Type&) {
    const Type color{Type::color};
    // special sends a name here only if findClosure knows it, so the pointer is not null. Where
    // the color for a tint or the lower layer is missing, the case breaks out to the white at the
    // end.
    switch (findClosure(e.word)->shows) {
    case Shows::tint:
        if (const auto tint = std::ranges::find(arguments, color, &Value::type); tint != arguments.end())
            return {.type = color, .at = loaded(*tint).at};
        break;
    case Shows::lower:
        if (arguments.size() == 2 && arguments[1].type == color) return {.type = color, .at = loaded(arguments[1]).at};
        break;
    case Shows::nothing:
        return {.type = color, .at = constant(Vec3{0})};
    default:
        break;
    }
    return {.type = color, .at = constant(Vec3{1})};
}

Generator::Value Generator::arrayLength(const Expression& e, Values arguments, const Type&) {
    if (arguments.size() != 1 || arguments[0].type.array < 0) return refused(e, arguments);
    // The length is part of the type, so the answer is a constant and no step is made.
    return {.type = {Type::integer}, .at = constant(Int(arguments[0].type.array))};
}

Generator::Value Generator::fact(const Expression& e, Values arguments, const Type&) {
    const bool named = e.word == "raytype";
    // raytype takes one text and backfacing nothing, so the flag doubles as the number of
    // arguments. backfacing passes its own word as the name, and both end in the same question to
    // the surroundings.
    if (arguments.size() != std::size_t(named) || (named && arguments[0].type != Type{Type::text}))
        return refused(e, arguments);
    const int name = named ? loaded(arguments[0]).at : constantText(e.word);
    return {.type = {Type::integer}, .at = emit(factStep, 1, {name}, 0, false)};
}

Generator::Value Generator::connected(const Expression& e, Values arguments, const Type&) {
    // The parameter itself is meant and not its value, so nothing is loaded and its place travels
    // in `number`.
    if (arguments.size() != 1 || !arguments[0].assignable) return refused(e, arguments);
    return {.type = {Type::integer}, .at = emit(connectedStep, 1, {}, arguments[0].at, false)};
}

Generator::Value Generator::change(const Expression& e, Values arguments, const Type&) {
    if (arguments.size() != 1) return refused(e, arguments);
    Value value = loaded(arguments[0]);
    const bool isTriple = value.type.isTriple();
    if (!isTriple) value = converted(value, {Type::real}, e.at, "'" + e.word + "'");
    if (e.word == "Dz") return {.type = value.type, .at = constant(Vec3{0})}; // there is no neighbour in depth
    // Set after Dz has returned, since that one needs no neighbour and makes no step.
    program->compares = true;
    const Step step = e.word == "Dx"   ? (isTriple ? changeStep<0, 3> : changeStep<0, 1>)
                      : e.word == "Dy" ? (isTriple ? changeStep<1, 3> : changeStep<1, 1>)
                                       : (isTriple ? changeStep<2, 3> : changeStep<2, 1>);
    // The difference of two points is a vector; other types stay what they are.
    const Type type{value.type.base == Type::point ? Type::vector : value.type.base};
    return {.type = type, .at = emit(step, type.words(), {value.at}), .passing = true};
}

// Whether all points have the same value, as far as it is known beforehand.
Generator::Value Generator::constantOrNot(const Expression& e, Values arguments, const Type&) {
    if (arguments.size() != 1) return refused(e, arguments);
    // Settled while the shader is translated: the argument is neither loaded nor compared between
    // points.
    return {.type = {Type::integer}, .at = constant(Int(known(arguments[0])))};
}

Generator::Value Generator::leave(const Expression& e, Values arguments, const Type&) {
    if (!arguments.empty()) return refused(e, arguments);
    run(leaveStep, 0, {});
    return {.type = {Type::nothing}};
}

} // namespace Lumora::Osl
