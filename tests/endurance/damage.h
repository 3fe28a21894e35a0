// How often, and how files are damaged. ENDURANCE=100 runs these tests a hundred times as long.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>

inline int enduranceFactor() {
    const char* const text = std::getenv("ENDURANCE");
    return std::max(1, text ? std::atoi(text) : 1);
}

// What a full disk, a broken download or a curious editor leaves of a file.
inline std::string damage(std::string bytes, std::mt19937& random) {
    const auto place = [&] { return bytes.empty() ? 0 : random() % bytes.size(); };
    for (int hits = 1 + int(random() % 3); hits > 0; --hits) {
        const std::size_t at = place(), length = std::min(bytes.size() - at, std::size_t(random() % 64));
        switch (random() % 6) {
        case 0:
            bytes.resize(at);
            break;
        case 1:
            if (!bytes.empty()) bytes[at] = char(random());
            break;
        case 2:
            bytes.erase(at, length);
            break;
        case 3:
            bytes.insert(place(), bytes.substr(at, length));
            break;
        case 4: // a number that nobody expects
            if (const std::size_t digit = bytes.find_first_of("0123456789", at); digit != std::string::npos) {
                constexpr const char* kNumbers[] = {"-1", "0", "nan", "99999999999999999999", "2147483647", "1e39"};
                const std::size_t end = bytes.find_first_not_of("0123456789.", digit);
                bytes.replace(digit, end == std::string::npos ? 1 : end - digit, kNumbers[random() % 6]);
            }
            break;
        default: // a wrong count or size in a binary head
            for (std::size_t i = at; i < std::min(bytes.size(), at + 4); ++i) bytes[i] = char(0xff);
        }
    }
    return bytes;
}
