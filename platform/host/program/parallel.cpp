/*
 * Splits an inclusive range of indices into one run for each job and calls the body once per
 * index. The calling thread takes the first run, and the jthreads join on return.
 */
#include "c4d/parallel.h"

#include "c4d/document.h"

#include <algorithm>
#include <thread>
#include <vector>

void ParallelFor(Int32 first, Int32 last, const std::function<void(Int32)>& body) {
    const Int64 count = Int64(last) - first + 1;
    if (count < 1) return;
    static const auto cores = Int32(std::max(1U, std::thread::hardware_concurrency())); // asking takes long
    const Int32 wanted = GetWorldPreferences()->GetInt32(worldPreference::threadCount);
    const Int64 workers = wanted > 0 ? wanted : cores;
    const Int64 jobs = std::min(count, workers), share = count / jobs;
    const auto job = [&](Int64 index) {
        // The last job also takes the remainder: 10 indices on 4 workers give runs of 2, 2, 2 and
        // 4.
        const Int64 from = first + index * share, end = index + 1 == jobs ? Int64(last) + 1 : from + share;
        for (Int64 i = from; i < end; ++i) body(Int32(i));
    };
    std::vector<std::jthread> others;
    for (Int64 i = 1; i < jobs; ++i) others.emplace_back(job, i);
    job(0);
}
