#include "editor/plate_extraction.h"

#include "cseries/text.h"

#include <algorithm>
#include <bit>
#include <cstdarg>
#include <cstdio>
#include <optional>

namespace vask::editor {

namespace {

constexpr char bullet = '\245';
constexpr double low_percentage = 2;

struct shape_box {
    int32_t left, top, right, bottom; // the ends are outside
    int32_t width() const { return right - left; }
    int32_t height() const { return bottom - top; }
};

struct shape_contents {
    int32_t background = 0, lighted = 0, transparent = 0; // pixels
};

__attribute__((format(printf, 2, 3))) void print(extraction_job &job, const char *format, ...)
{
    char line[256];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof(line), format, arguments);
    va_end(arguments);
    job.report += line;
    job.warned |= line[0] == bullet;
}

uint8_t get_pixel(const bitmap *plate, int32_t x, int32_t y)
{
    return plate && x < plate->width && y < plate->height ? *get_bitmap_pixel_address(*plate, x, y) : 0;
}

double get_percentage(double part, double whole) { return whole > 0 ? 100 * part / whole : 0; }

void check_plates(extraction_job &job)
{
    const auto fail = [&](extraction_error error, const char *what) {
        print(job, "### %s!!!\n", what);
        job.error = error;
    };
    const auto has_other_size = [&](const bitmap *other, const char *name) {
        if (other)
            print(job, "%s plate is (#%d,#%d)\n", name, other->width, other->height);
        return other && get_bitmap_bounds(*other) != get_bitmap_bounds(*job.plate);
    };
    print(job, "%s plate is (#%d,#%d) background==0x%x, border==0x%x, transparent==0x%x\n",
        job.flags & plate_has_colors ? "color" : "shadow", job.plate->width, job.plate->height, job.background, job.border,
        job.transparent);
    if (has_other_size(job.transparency_plate, "transparency"))
        fail(wrong_transparency_plate_size, "TRANSPARENCY PLATE HAS INCORRECT DIMENSIONS");
    if (has_other_size(job.light_plate, "light"))
        fail(wrong_light_plate_size, "LIGHT PLATE HAS INCORRECT DIMENSIONS");
    if (job.background == job.border)
        fail(background_is_border, "BACKGROUND AND BORDER COLORS ARE IDENTICAL");
    if (job.transparent == job.border)
        fail(transparent_is_border, "TRANSPARENT AND BORDER COLORS ARE IDENTICAL");
}

shape_contents count_contents(extraction_job &job, const shape_box &box)
{
    shape_contents found;
    for (int32_t y = box.top; y < box.bottom; ++y)
        for (int32_t x = box.left; x < box.right; ++x) {
            found.background += get_pixel(job.plate, x, y) == job.background;
            found.lighted += get_pixel(job.light_plate, x, y) != 0;
            found.transparent += get_pixel(job.transparency_plate, x, y) != 0;
        }
    const int32_t area = box.width() * box.height();
    const double shares[] = {
        get_percentage(found.background, area), get_percentage(found.lighted, area), get_percentage(found.transparent, area)};
    print(job, "\tbounds (#%d,#%d) (#%d,#%d) for (#%d,#%d) or #%d pixels\n", box.left, box.top, box.right, box.bottom,
        box.width(), box.height(), area);
    print(job, "\t%.3f%% (#%d) background, %.3f%% (#%d) lighted, %.3f%% (#%d) transparent\n", shares[0], found.background,
        shares[1], found.lighted, shares[2], found.transparent);
    if (std::ranges::any_of(shares, [](double share) { return share > 0 && share < low_percentage; }))
        print(job, "\245\tcheck low pixel ratios for mistakes\n");
    return found;
}

// Makes a shape's bitmap, row by row.
struct shape_cutter {
    const extraction_job &job;
    const shape_box box;
    const shape_contents contents;
    bitmap image;
    std::vector<uint8_t> rows;
    std::vector<uint32_t> row_offsets;

    std::vector<uint8_t> cut()
    {
        describe_bitmap();
        for (int32_t y = box.top; y < box.bottom; ++y) {
            row_offsets.push_back(static_cast<uint32_t>(rows.size()));
            add_row(y);
        }
        image.pixels = rows.data();
        image.row_offsets = row_offsets.data();
        return encode_bitmap(image);
    }

    void describe_bitmap()
    {
        image.width = static_cast<int16_t>(box.width());
        image.height = static_cast<int16_t>(box.height());
        image.pixel_shift = contents.lighted || contents.transparent;
        image.bits_per_pixel = static_cast<int16_t>(8 << image.pixel_shift);
        image.pixel_format = 0; // the bits decide
        image.bytes_per_row = contents.background ? -1 : box.width() << image.pixel_shift;
        const auto set_flags = [this](bool are_set, uint16_t flags) { image.flags |= are_set ? flags : 0; };
        set_flags(contents.background, bitmap_is_run_length | bitmap_rows_are_padded);
        set_flags(contents.lighted, bitmap_is_alpha_texture);
        set_flags(contents.transparent, bitmap_has_alpha_index);
        set_flags(job.flags & shapes_are_undrawn, bitmap_is_undrawn);
        set_flags(
            std::has_single_bit<uint32_t>(box.width()) && std::has_single_bit<uint32_t>(box.height()), bitmap_is_power_of_two);
    }

    template <class record> void add(const record &value)
    {
        const auto *bytes = reinterpret_cast<const uint8_t *>(&value);
        rows.insert(rows.end(), bytes, bytes + sizeof(value));
    }

    std::vector<encoded_span> find_spans(int32_t y) const
    {
        std::vector<encoded_span> spans;
        for (int16_t x = 0; x < image.width; ++x) {
            if (image.is_run_length() && get_pixel(job.plate, box.left + x, y) == job.background)
                continue;
            if (spans.empty() || spans.back().end != x)
                spans.push_back({x, x});
            ++spans.back().end;
        }
        return spans;
    }

    void add_row(int32_t y)
    {
        const std::vector<encoded_span> spans = find_spans(y);
        if (image.is_run_length()) {
            span_header header = {static_cast<int16_t>(spans.size()), 0};
            for (const encoded_span &span : spans)
                header.pixel_count += span.end - span.first;
            add(header);
            for (const encoded_span &span : spans)
                add(span);
        }
        for (const encoded_span &span : spans)
            for (int32_t x = span.first; x < span.end; ++x)
                add_pixel(box.left + x, y);
        if (image.is_run_length() && rows.size() % 2)
            rows.push_back(0);
    }

    void add_pixel(int32_t x, int32_t y)
    {
        uint8_t color = get_pixel(job.plate, x, y);
        if (color == job.transparent) {
            color = job.background;
            image.flags |= bitmap_has_transparent_index;
        }
        if (!image.pixel_shift)
            return add(color);
        const uint8_t light = get_pixel(job.light_plate, x, y);
        const int32_t high = contents.transparent ? (light & 0xF0) | get_pixel(job.transparency_plate, x, y) >> 4 : light;
        add(static_cast<uint16_t>(high << 8 | color));
    }
};

void cut_shape(extraction_job &job, const shape_box &box)
{
    const int32_t number = static_cast<int32_t>(job.references.size());
    if (number >= job.shape_limit)
        return print(job, "\245\texceeded #%d maximum shape limit.\n", job.shape_limit);

    const shape_contents found = count_contents(job, box);
    const bool has_colors = job.flags & plate_has_colors;
    shape_cutter cutter = {job, box, has_colors ? found : shape_contents{}};
    referenced_data shape = {fill_text("bitmap #%d (#%d,#%d)", {number, box.width(), box.height()}), cutter.cut()};
    shape.bytes.resize((shape.bytes.size() + 1) & ~size_t{1});
    if (has_colors && !found.background && !(cutter.image.flags & bitmap_is_power_of_two))
        print(job, "\245\tyou probably meant this to have power of two dimensions\n");
    if (std::ssize(job.data) + std::ssize(shape.bytes) > job.byte_limit)
        return print(job, "\245\texceeded #%d maximum byte limit.\n", job.byte_limit);
    job.references.push_back(shape.make_reference(static_cast<int32_t>(job.data.size())));
    job.data.insert(job.data.end(), shape.bytes.begin(), shape.bytes.end());
}

struct column_contents {
    int32_t top = NONE, bottom = NONE; // of the shape's pixels
    int32_t border_row = NONE;
};

column_contents scan_column(const extraction_job &job, int32_t x, int32_t top, int32_t bottom)
{
    column_contents found;
    for (int32_t y = top; y < bottom; ++y) {
        const uint8_t color = get_pixel(job.plate, x, y);
        if (color == job.border && found.border_row == NONE)
            found.border_row = y;
        if (color == job.border || color == job.background)
            continue;
        if (found.top == NONE)
            found.top = y;
        found.bottom = y + 1;
    }
    return found;
}

void extract_band(extraction_job &job, int32_t top, int32_t bottom)
{
    print(job, "\nEXTRACTING ROW (#%d,#%d)\n", top, bottom);
    std::optional<shape_box> shape;
    for (int32_t x = 0; x < job.plate->width; ++x) {
        const column_contents column = scan_column(job, x, top, bottom);
        if (column.top == NONE) {
            if (shape && column.border_row != NONE)
                cut_shape(job, *std::exchange(shape, std::nullopt));
            continue;
        }
        if (!shape)
            print(job, "SHAPE #%zu -----------------------------------------------\n", job.references.size());
        const shape_box known = shape.value_or(shape_box{x, column.top, x, column.bottom});
        shape = {known.left, std::min(known.top, column.top), x + 1, std::max(known.bottom, column.bottom)};
        if (column.border_row != NONE)
            print(job, "\245\tignored border dot at (#%d,#%d)\n", x, column.border_row);
    }
    if (shape)
        cut_shape(job, *shape);
}

int32_t find_row_starting_with(const extraction_job &job, uint8_t color, int32_t y) // else the plate's height
{
    while (y < job.plate->height && get_pixel(job.plate, 0, y) != color)
        ++y;
    return y;
}

void check_border(extraction_job &job, int32_t y)
{
    for (int32_t x = 0; y < job.plate->height && x < job.plate->width; ++x)
        if (get_pixel(job.plate, x, y) != job.border)
            return print(job, "### HORIZONTAL BORDER BROKEN AT (#%d,#%d)\n", x, y);
}

} // namespace

void extract_shapes(extraction_job &job)
{
    job.background = get_pixel(job.plate, 0, 0);
    job.border = get_pixel(job.plate, 1, 0);
    job.transparent = get_pixel(job.plate, 2, 0);
    check_plates(job);
    if (job.error)
        return;
    for (int32_t top = find_row_starting_with(job, job.background, 1); top < job.plate->height;) {
        const int32_t bottom = find_row_starting_with(job, job.border, top);
        check_border(job, bottom);
        extract_band(job, top, bottom);
        top = find_row_starting_with(job, job.background, bottom + 1);
    }
    const int32_t shapes = static_cast<int32_t>(job.references.size()), bytes = static_cast<int32_t>(job.data.size());
    print(job, "\n#%d/#%d shapes (%.3f%%) for #%d/#%d bytes (%.3f%%)\n\n\n", shapes, job.shape_limit,
        get_percentage(shapes, job.shape_limit), bytes, job.byte_limit, get_percentage(bytes, job.byte_limit));
}

} // namespace vask::editor
