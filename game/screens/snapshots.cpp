#include "screens/snapshots.h"

#include "bitmap_dialogs/control_drawing.h"
#include "images/drawing.h"

#include <utility>

namespace vask {

namespace {

struct snapshot_data : control_data {
    game_snapshot picture;
};

bitmap get_picture_bitmap(const game_snapshot &picture)
{
    bitmap image;
    image.width = picture.width;
    image.height = picture.height;
    image.bytes_per_row = picture.width * 2;
    image.pixel_format = picture.pixel_format;
    image.bits_per_pixel = 16;
    image.pixel_shift = 1;
    image.pixels = reinterpret_cast<uint8_t *>(const_cast<uint16_t *>(picture.pixels.data())); // only read
    return image;
}

void draw_snapshot(const control_event &event, const game_snapshot &picture)
{
    const rectangle &bounds = event.item->bounds;
    draw_dark_field(*event.destination, bounds);
    if (picture.pixels.empty())
        return;
    const point2d corner = {static_cast<int16_t>(bounds.left + (rect_width(bounds) - picture.width) / 2),
        static_cast<int16_t>(bounds.top + (rect_height(bounds) - picture.height) / 2)};
    draw_bitmap(*event.destination, corner, get_picture_bitmap(picture), &bounds, nullptr);
}

} // namespace

int32_t snapshot_control_handler(const control_event &event)
{
    if (event.message == control_create) {
        event.item->data = std::make_unique<snapshot_data>();
        return 0;
    }
    if (event.message != control_draw)
        return default_control_handler(event);
    if (const auto *data = dynamic_cast<const snapshot_data *>(event.item->data.get()))
        draw_snapshot(event, data->picture);
    return 0;
}

void snapshot_control_set_saved_game(dialog *owner, uint16_t item, tag_identifier saved_game)
{
    snapshot_control_set_pixels(
        owner, item, saved_game == no_tag_identifier ? game_snapshot{} : read_saved_game_snapshot(saved_game));
}

void snapshot_control_set_pixels(dialog *owner, uint16_t item, game_snapshot picture)
{
    if (auto *data = get_control_data<snapshot_data>(owner, item)) {
        data->picture = std::move(picture);
        redraw_control(owner, item);
    }
}

} // namespace vask
