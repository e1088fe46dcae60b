// The land of a map: its shape, and the pictures that lie on it.
//
// A map says how high its ground is and what covers it. From that come the cells of its mesh and its
// landscape collection, with the sun's light and the shadows of the hills baked in.
#pragma once

#include "images/collection_format.h"
#include "simulation/world/mesh_file.h"
#include "starter_game/art/palettes.h"
#include "starter_game/art/solids.h"

#include <vector>

namespace starter_game {

struct ground_cover { // how much of each there is, 0 to 1; the rest is meadow
    double road = 0, forest = 0, field = 0, stones = 0, rock = 0;
    double shade = 0; // cast by what stands there
    double ruts = 0;  // worn into a road
};

struct land_plan {
    int16_t submesh_width, submesh_height;
    double water_level;                       // in world units, as all heights
    double (*get_height)(double x, double y); // at a point, in cells
    ground_cover (*get_cover)(double x, double y);
};

struct lit_paint {
    paint color;
    double light;
};

class land {
public:
    explicit land(const land_plan &land_plan);

    int32_t columns() const { return plan.submesh_width * vask::submesh_cells; }
    int32_t rows() const { return plan.submesh_height * vask::submesh_cells; }
    double get_height(double x, double y) const; // as the mesh has it
    double get_slope(double x, double y) const;  // 1 is 45 degrees
    ground_cover get_cover(double x, double y) const { return plan.get_cover(x, y); }
    double get_water_level() const { return plan.water_level; }

    void shape_mesh(vask::mesh_file &mesh) const; // cells and water of a new mesh
    lit_paint look_at(double x, double y) const;
    vask::collection_contents paint() const;
    vask::collection_contents draw_overview(int32_t size) const; // for the overhead map, with as many pixels to a side

private:
    land_plan plan;
    std::vector<double> heights, slopes, light; // of the vertices; light of flat open ground is 1

    double get_vertex(int32_t x, int32_t y) const { return heights[static_cast<size_t>(y * (columns() + 1) + x)]; }
    double get_smooth(const std::vector<double> &values, double x, double y) const;
    void shine();
    void mark_reflective_cells(vask::mesh_file &mesh) const;
};

// Where the sun stands: behind the player's left shoulder, as it does for the figures.
extern const vector3 sun;

// Smooth chance, 0 to 1, the same on every machine. The second adds finer and finer detail.
double noise(double x, double y, uint32_t seed);
double rough_noise(double x, double y, uint32_t seed, int32_t octaves = 4);

double smooth_step(double from, double to, double x); // 0 before, 1 behind

// Shapes with ragged edges, 1 on them and 0 away from them.
double get_rim(double x, double y, double size); // along the edge of a land with as many cells to a side
double get_mound(double x, double y, double center_x, double center_y, double radius);

} // namespace starter_game
