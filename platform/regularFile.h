// Files as strangers name them. Pipes and devices would hold whoever reads them, and files of a senseless size too.
#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>

constexpr std::uintmax_t kLargestText = std::uintmax_t(64) << 20; // scripts, lamps, tables of colours

// The file, if it is one, and no larger; else a stream that has failed.
inline std::ifstream openRegular(const std::filesystem::path& path, std::uintmax_t largest = UINTMAX_MAX) {
    std::ifstream file;
    std::error_code error;
    if (std::filesystem::is_regular_file(path, error) && std::filesystem::file_size(path, error) <= largest)
        file.open(path, std::ios::binary);
    else
        file.setstate(std::ios::failbit);
    return file;
}
