/*
 * Turns values from the API into stored attribute arrays and reads them back at a given time. Both
 * forms of toStored first flatten what they are given to plain numbers or texts, convert it to the
 * storage asked for and compare it with the present array. An unchanged value returns the present
 * reference itself, and one that doesn't fit the storage returns null. Animated arrays hold the
 * samples of an element side by side, element after element, and the float readers interpolate
 * between them. There is no locking here and no shared state.
 */
#include "store/values.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Lumora {
namespace {

using Ints = std::vector<std::int32_t>;
using Floats = std::vector<float>;
using Texts = std::vector<std::string>;
using Bytes = std::vector<std::uint8_t>;

// A value as plain numbers.
struct Scalar {
    // Numbers held, 0 for a text. The conversions below use that zero to tell texts from numbers.
    std::size_t count = 0;
    // Tells which of the two arrays below is filled; the accessors convert from that one.
    bool whole = false;
    std::int32_t ints[2] = {};
    float floats[12] = {};
    // Refers to the characters of the value passed in, so a Scalar must not outlive them.
    std::string_view text;

    std::int32_t intAt(std::size_t i) const { return whole ? ints[i] : toInt(floats[i]); }
    float floatAt(std::size_t i) const { return whole ? float(ints[i]) : floats[i]; }
};

Scalar scalar(const Value& value) {
    Scalar s;
    struct Visitor {
        Scalar& s;
        void ints(std::initializer_list<std::int32_t> v) {
            s.whole = true;
            s.count = v.size();
            std::copy(v.begin(), v.end(), s.ints);
        }
        void floats(std::initializer_list<float> v) {
            s.count = v.size();
            std::copy(v.begin(), v.end(), s.floats);
        }
        void operator()(std::int32_t v) { ints({v}); }
        void operator()(Int2 v) { ints({v.x, v.y}); }
        void operator()(float v) { floats({v}); }
        void operator()(Float2 v) { floats({v.x, v.y}); }
        void operator()(Float3 v) { floats({v.x, v.y, v.z}); }
        void operator()(const Matrix& v) {
            s.count = 12;
            std::copy_n(v.m, 12, s.floats);
        }
        void operator()(std::string_view v) { s.text = v; }
    };
    std::visit(Visitor{s}, value.data);
    return s;
}

// Compares bits, not numbers: 0 and -0 count as different, while a NaN equals the same NaN, so
// writing it again is no change. An empty run may come with a null pointer, which memcmp must not
// get.
template <class T>
bool sameBits(const std::vector<T>& a, const T* b, std::size_t count) {
    return a.size() == count && (count == 0 || std::memcmp(a.data(), b, count * sizeof(T)) == 0);
}

template <class T>
AttributeRef stored(std::vector<T> values, std::size_t width, std::vector<float> times = {}) {
    auto data = std::make_shared<AttributeData>();
    data->values = std::move(values);
    data->width = width;
    data->times = std::move(times);
    return data;
}

// The caller's elements as a run of numbers of one type.
template <class T>
struct Run {
    const T* data;
    // count is in numbers, not elements: five Float3 give a count of 15 and a width of 3.
    std::size_t count, width;
};

// Reads structs such as Float3 in place, which needs them to be nothing but floats beginning with
// x; the width follows from their size. An empty span may have no data, so its first element is
// not touched.
template <class T>
auto runOf(std::span<const T> s) {
    if constexpr (std::is_arithmetic_v<T>)
        return Run<T>{s.data(), s.size(), 1};
    else if constexpr (std::is_same_v<T, Matrix>)
        return Run<float>{s.empty() ? nullptr : s.data()->m, s.size() * 12, 12};
    else
        return Run<float>{s.empty() ? nullptr : &s.data()->x, s.size() * sizeof(T) / sizeof(float),
                          sizeof(T) / sizeof(float)};
}

// Copies numbers of the stored type as a whole, others one by one.
template <class To, class From>
AttributeRef storeRun(const Run<From>& run, std::vector<float> times, const AttributeRef& present) {
    const auto* old = present ? std::get_if<std::vector<To>>(&present->values) : nullptr;
    // The times belong to the value: the same numbers at other times are a change.
    const bool comparable = old && old->size() == run.count && present->width == run.width && present->times == times;
    std::vector<To> numbers;
    if constexpr (std::is_same_v<To, From>) {
        // With equal types the comparison comes before the copy, so writing a large unchanged
        // array allocates nothing.
        if (comparable && sameBits(*old, run.data, run.count)) return present;
        numbers.reserve(run.count + 1); // the renderer reads the last point with one number more
        numbers.assign(run.data, run.data + run.count);
    } else {
        numbers.reserve(run.count);
        for (std::size_t i = 0; i < run.count; i++) {
            if constexpr (std::is_same_v<To, std::int32_t> && std::is_same_v<From, float>)
                numbers.push_back(toInt(run.data[i]));
            else
                numbers.push_back(To(run.data[i]));
        }
        if (comparable && sameBits(*old, numbers.data(), run.count)) return present;
    }
    // Moving hands over the buffer with its spare capacity; a copy could lose the extra number
    // reserved above.
    return stored(std::move(numbers), run.width, std::move(times));
}

// Explicit times come first; the period fills in those that are missing. Without an end time they
// count up from 0, otherwise back from the end: 3 samples with period 0.5 and end time 2 lie at 1,
// 1.5 and 2.
std::vector<float> sampleTimes(const ApiTimeSampling& sampling) {
    std::vector<float> times(sampling.count);
    for (std::size_t i = 0; i < times.size(); i++) {
        if (i < sampling.times.size())
            times[i] = sampling.times[i];
        else if (sampling.endTime == ApiTimeSampling::endTimeAuto())
            times[i] = float(i) * sampling.period;
        else
            times[i] = sampling.endTime - float(times.size() - 1 - i) * sampling.period;
    }
    return times;
}

// Where a time lies between the samples: the lower one and the part of the next.
std::pair<std::size_t, float> locate(const std::vector<float>& times, float time) {
    // Needs ascending times. For 0, 1, 2 and time 1.5 this finds the 2, giving sample 1 and part
    // 0.5. The time found is strictly greater than the one before it, so the division below never
    // has a zero divisor, even with duplicate times. Outside the range the first or last sample
    // holds.
    const auto next = std::upper_bound(times.begin(), times.end(), time);
    if (next == times.begin()) return {0, 0.0F};
    const std::size_t i = std::size_t(next - times.begin()) - 1;
    if (next == times.end()) return {i, 0.0F};
    return {i, (time - times[i]) / (*next - times[i])};
}

// One number of an element, between the samples of an animated one.
float numberAt(const AttributeData& data, const Floats& values, std::size_t element, std::size_t component,
               float time) {
    if (data.times.empty()) return values[element * data.width + component];
    const auto [sample, part] = locate(data.times, time);
    // With width 3 and 2 samples, component 2 of element 1 in sample 0 is number (1 * 2 + 0) * 3 +
    // 2 = 8.
    const float* first = values.data() + (element * data.times.size() + sample) * data.width + component;
    // The same component of the next sample is one width further on. Part 0 must not look there,
    // since after the last sample of the last element the array ends.
    return part == 0 ? *first : *first + (first[data.width] - *first) * part;
}

std::size_t elementCount(const AttributeData& data, std::size_t numbers) {
    return numbers / (data.width * std::max<std::size_t>(1, data.times.size()));
}

} // namespace

std::int32_t toInt(float value) {
    // The negated test also catches NaN, which fails every comparison. Casting a float outside the
    // range of the integer is undefined, so such values are clamped first; the rest lose their
    // fraction towards zero, -2.9 becoming -2.
    if (!(std::fabs(value) < 2147483648.0F)) return std::isnan(value) ? 0 : value < 0 ? INT32_MIN : INT32_MAX;
    return std::int32_t(value);
}

std::size_t widthOf(const Value& value) {
    return scalar(value).count;
}

// 0 leaves the width open: toStored then takes as many components as the value brings.
std::size_t valueWidth(NodeType type) {
    switch (type) {
    case NodeType::rgbSpectrum:
        return 3;
    case NodeType::floatValue:
    case NodeType::intValue:
        return 0;
    default:
        return 1;
    }
}

AttributeRef toStored(const Value& value, Storage storage, std::size_t width, const AttributeRef& present) {
    const Scalar s = scalar(value);
    if (storage == Storage::none) return nullptr;
    if (storage == Storage::texts) {
        if (s.count) return nullptr; // numbers are no texts
        const auto* old = present ? std::get_if<Texts>(&present->values) : nullptr;
        return old && old->size() == 1 && old->front() == s.text ? present : stored(Texts{std::string(s.text)}, 1);
    }
    if (!s.count) { // "none" empties an array, a text is no number
        if (!present || !s.text.empty()) return nullptr;
        const bool empty = std::visit(
            [](const auto& v) {
                // An alternative without empty() holds no array, so it counts as empty.
                if constexpr (requires { v.empty(); }) return v.empty();
                return true;
            },
            present->values);
        return empty ? present : stored(Floats(), 1);
    }
    if (width == 0) width = s.count;
    const auto from = [&](std::size_t i) { return s.count == 1 ? 0 : i; }; // one number counts for all components
    // An animated array never matches, so a single value replaces it even when the numbers agree.
    const auto comparable = [&] { return present && present->width == width && present->times.empty(); };
    if (storage == Storage::integers) {
        std::int32_t numbers[12] = {};
        for (std::size_t i = 0; i < width; i++)
            if (from(i) < s.count) numbers[i] = s.intAt(from(i));
        const auto* old = comparable() ? std::get_if<Ints>(&present->values) : nullptr;
        return old && sameBits(*old, numbers, width) ? present : stored(Ints(numbers, numbers + width), width);
    }
    float numbers[12] = {};
    for (std::size_t i = 0; i < width; i++)
        if (from(i) < s.count) numbers[i] = s.floatAt(from(i));
    const auto* old = comparable() ? std::get_if<Floats>(&present->values) : nullptr;
    return old && sameBits(*old, numbers, width) ? present : stored(Floats(numbers, numbers + width), width);
}

AttributeRef toStored(const Elements& elements, Storage storage, const ApiTimeSampling* sampling,
                      const AttributeRef& present) {
    return std::visit(
        [&]<class T>(std::span<const T> s) -> AttributeRef {
            if constexpr (std::is_same_v<T, std::string>) {
                if (storage != Storage::texts) return nullptr;
                const auto* old = present ? std::get_if<Texts>(&present->values) : nullptr;
                return old && std::equal(old->begin(), old->end(), s.begin(), s.end())
                           ? present
                           : stored(Texts(s.begin(), s.end()), 1);
            } else {
                auto run = runOf(s);
                std::vector<float> times;
                // Too few numbers for one element with all its samples are stored as not animated.
                if (sampling && sampling->count > 0 && run.count >= run.width * sampling->count) {
                    times = sampleTimes(*sampling);
                    // Drops an incomplete last element: 21 numbers of width 3 with 2 samples
                    // become 18, three whole elements.
                    run.count -= run.count % (run.width * times.size());
                }
                switch (storage) {
                case Storage::integers:
                    return storeRun<std::int32_t>(run, std::move(times), present);
                case Storage::reals:
                    return storeRun<float>(run, std::move(times), present);
                case Storage::bytes: {
                    // Takes the memory of the elements as it is, without converting: each float
                    // gives four bytes. Sample times are not kept.
                    const auto* bytes = reinterpret_cast<const std::uint8_t*>(run.data);
                    return storeRun<std::uint8_t>(Run<std::uint8_t>{bytes, run.count * sizeof(*run.data), 1}, {},
                                                  present);
                }
                default:
                    return nullptr;
                }
            }
        },
        elements.data);
}

float readFloat(const AttributeData* data, std::size_t component, float time) {
    if (!data) return 0;
    // Integers are not interpolated, and the component counts through the whole array rather than
    // within the width.
    if (const auto* v = std::get_if<Ints>(&data->values)) return component < v->size() ? float((*v)[component]) : 0;
    const auto* v = std::get_if<Floats>(&data->values);
    // One whole element must be there before numberAt may index it.
    if (!v || component >= data->width || elementCount(*data, v->size()) == 0) return 0;
    return numberAt(*data, *v, 0, component, time);
}

std::int32_t readInt(const AttributeData* data, std::size_t component, float time) {
    // Integers don't go through float, which would round large ones: 16777217 would come back as
    // 16777216.
    if (data)
        if (const auto* v = std::get_if<Ints>(&data->values)) return component < v->size() ? (*v)[component] : 0;
    return toInt(readFloat(data, component, time));
}

std::string readText(const AttributeData* data) {
    const auto* v = data ? std::get_if<Texts>(&data->values) : nullptr;
    return v && !v->empty() ? v->front() : std::string();
}

Float2 readFloat2(const AttributeData* data, float time) {
    // A value of width 1 counts for both components.
    return {readFloat(data, 0, time), readFloat(data, data && data->width > 1 ? 1 : 0, time)};
}

Float3 readFloat3(const AttributeData* data, float time) {
    // Width 1 makes all three reads use component 0. Floats of width 2 give 0 for the third.
    const std::size_t one = data && data->width > 1 ? 1 : 0;
    return {readFloat(data, 0, time), readFloat(data, one, time), readFloat(data, 2 * one, time)};
}

// Gives an empty result unless the array holds floats of exactly this width. An animated array
// shrinks to one sample for each element: 12 numbers of width 3 with 2 samples give 6.
std::vector<float> readFloats(const AttributeData* data, std::size_t width, float time) {
    const auto* v = data && data->width == width ? std::get_if<Floats>(&data->values) : nullptr;
    if (!v) return {};
    if (data->times.empty()) return *v;
    std::vector<float> result(elementCount(*data, v->size()) * width);
    for (std::size_t i = 0; i < result.size(); i++) result[i] = numberAt(*data, *v, i / width, i % width, time);
    return result;
}

// Takes no time: the array comes back whole, with all samples it may hold.
std::vector<std::int32_t> readInts(const AttributeData* data) {
    const auto* v = data ? std::get_if<Ints>(&data->values) : nullptr;
    return v ? *v : std::vector<std::int32_t>();
}

} // namespace Lumora
