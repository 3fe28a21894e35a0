// What the benchmarks share. Figures are ratios where they can be: such a figure says the same on every machine.
#pragma once

#include <functional>
#include <string>

void print(const std::string& what, double figure, const char* unit = "");
double timeOf(const std::function<void()>& run, int runs = 5); // the best run, in seconds
double bytesAllocated();                                       // on the heap

void measureRendering();
void measureSending();
void measureFollowing();
void measureNodeEditor();
void measureFrames();
void measureScattering();
void measureVolumes();
