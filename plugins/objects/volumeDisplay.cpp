/*
 * Draws a voxel grid as one sign for each filled cell. collectCells thins the grid and yields
 * middles, densities and sizes; draw turns them into lines or circles each time it is called.
 * Squares go through makeSquares into one mesh, which is kept until another grid comes.
 */
#include "plugins/objects/volumeDisplay.h"

#include <cmath>

namespace {

struct Cell {
    Vector middle;
    Float density, size;
};

// Those that are not empty. Of many only every n-th along each axis, which is then as large as those that it stands
// for.
std::vector<Cell> collectCells(const VoxelGrid& grid) {
    constexpr Float kMost = 1 << 18;
    const auto [cx, cy, cz] = grid.counts;
    // The cube root spreads the thinning over three axes: 100 cells along each make 1,000,000, 3.8
    // times the limit, so the step is 1.56 rounded up, 2.
    const Int32 step = std::max(1, Int32(std::ceil(std::cbrt(Float(grid.densities.size()) / kMost))));
    std::vector<Cell> cells;
    for (Int32 z = 0; z < cz; z += step)
        for (Int32 y = 0; y < cy; y += step)
            for (Int32 x = 0; x < cx; x += step) {
                // Densities lie with x running fastest, then y, then z; whoever fills a grid has
                // to keep that order.
                const std::size_t row = std::size_t(y) + std::size_t(cy) * std::size_t(z);
                const Float density = grid.densities[std::size_t(x) + std::size_t(cx) * row];
                if (density > 0)
                    cells.push_back({grid.place * Vector(x + 0.5, y + 0.5, z + 0.5), density, grid.size * step});
            }
    return cells;
}

AutoFree<PolygonObject> makeSquares(const std::vector<Cell>& cells) {
    AutoFree<PolygonObject> mesh(PolygonObject::Alloc(Int32(cells.size()) * 4, Int32(cells.size())));
    if (!mesh) return mesh;
    Vector* point = mesh->GetPointsW();
    Polygon* polygon = mesh->GetPolygonsW();
    for (Int32 i = 0; i < Int32(cells.size()); ++i) {
        const Cell& cell = cells[std::size_t(i)];
        // The density sets the edge: at 1 the square is as wide as its cell, at 0.5 half as wide.
        const Float half = cell.size * cell.density / 2;
        for (const Vector& corner : {Vector(-1, -1, 0), Vector(-1, 1, 0), Vector(1, 1, 0), Vector(1, -1, 0)})
            *point++ = cell.middle + corner * half;
        *polygon++ = {4 * i, 4 * i + 1, 4 * i + 2, 4 * i + 3};
    }
    mesh->Message(nodeMessage::MSG_UPDATE);
    return mesh;
}

} // namespace

void VolumeDisplay::drawSquares(const std::shared_ptr<const VoxelGrid>& grid, BaseDraw& view, BaseDrawHelp& help) {
    // Comparing pointers is enough, because meshed keeps its grid alive and no new one can get the
    // same address. A grid changed in place would not be noticed.
    if (grid != meshed) mesh = makeSquares(collectCells(*grid));
    meshed = grid;
    if (mesh)
        view.DrawPolygonObject(&help, mesh.get(), meshFlag::meshFlags, objectPass::objectPass, nullptr, Vector(0.5));
}

void VolumeDisplay::draw(const std::shared_ptr<const VoxelGrid>& grid, Int32 style, BaseDraw& view,
                         BaseDrawHelp& help) {
    if (!grid || style == none) return;
    if (style == squares) return drawSquares(grid, view, help);
    for (const Cell& cell : collectCells(*grid)) {
        // Thin cells are nearly grey, dense ones blue: density 0.5 gives 0.15, 0.5, 0.65.
        const Float empty = 0.3 * (1 - cell.density);
        if (style == ticks) {
            constexpr Float kLength = 0.1;
            view.SetPen({empty, empty + 0.7 * cell.density, empty + cell.density});
            view.DrawLine(cell.middle, cell.middle + Vector(0, kLength, 0));
        } else {
            view.SetPen({0, cell.density, cell.density});
            view.DrawCircle(MatrixMove(cell.middle) * MatrixScale(Vector(cell.size / 2)));
        }
    }
}
