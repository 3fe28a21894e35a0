// Pages that lead to a result in a few steps. The scenes of their pictures were made by these steps.
#include "manual/pages.h"

namespace manual {

// clang-format off

static const Page kTasks[] = {
    {.file = "task-grass.html", .title = "Grass on a hill", .text = "", .steps = {}, .scene = "grass"},
};

// clang-format on

std::span<const Page> tasks() {
    return kTasks;
}

} // namespace manual
