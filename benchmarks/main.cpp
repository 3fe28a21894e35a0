// Measures what README.md claims.
#include "benchmarks/figures.h"
#include "benchmarks/sentScene.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <string_view>
#include <utility>

#include <malloc.h>

void print(const std::string& what, double figure, const char* unit) {
    std::printf("%-76s %8.3g %s\n", what.c_str(), figure, unit);
    std::fflush(stdout);
}

double timeOf(const std::function<void()>& run, int runs) {
    double best = INFINITY;
    for (int i = 0; i < runs; ++i) {
        const auto start = std::chrono::steady_clock::now();
        run();
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

double bytesAllocated() {
    const auto info = mallinfo2();
    return double(info.uordblks + info.hblkhd);
}

// All of them, or those whose names are given.
int main(int count, char** names) {
    constexpr std::pair<std::string_view, void (*)()> kSubjects[] = {
        {"rendering", measureRendering},   {"sending", measureSending}, {"following", measureFollowing},
        {"nodeEditor", measureNodeEditor}, {"frames", measureFrames},   {"scattering", measureScattering},
        {"volumes", measureVolumes}};
    for (const auto& [name, measure] : kSubjects)
        if (count < 2 || std::find(names + 1, names + count, name) != names + count) measure();
    closeHost();
}
