#include "platform/gpu.h"

#include "platform/run_options.h"

#define GL_GLEXT_PROTOTYPES // for their types only
#include <SDL.h>
#include <SDL_opengl.h>
#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <unordered_map>
#include <vector>

namespace platform {

namespace {

// Looked up at run time, so that the game also starts where there is no OpenGL.
// clang-format off
#define FOR_EACH_GL_PROCEDURE(f) \
    f(ActiveTexture) f(AttachShader) f(BindBuffer) f(BindFramebuffer) f(BindTexture) f(BindVertexArray) f(BlendFunc) \
    f(BufferData) f(CheckFramebufferStatus) f(Clear) f(CompileShader) f(CreateProgram) f(CreateShader) f(DeleteTextures) \
    f(Disable) f(DrawArrays) f(Enable) f(EnableVertexAttribArray) f(FramebufferTexture2D) f(GenBuffers) f(GenFramebuffers) \
    f(GenTextures) f(GenVertexArrays) f(GetError) f(GetIntegerv) f(GetProgramiv) f(GetString) f(GetUniformLocation) \
    f(LinkProgram) f(PixelStorei) f(ReadPixels) f(Scissor) f(ShaderSource) f(TexImage2D) f(TexParameteri) f(TexSubImage2D) \
    f(Uniform1f) f(Uniform1i) f(Uniform2f) f(Uniform3f) f(UseProgram) f(VertexAttribPointer) f(Viewport)
// clang-format on

struct {
#define DECLARE(name) decltype(&gl##name) name;
    FOR_EACH_GL_PROCEDURE(DECLARE)
} gl;

// The frame's first row is OpenGL's first row, so nothing is ever turned over.
constexpr const char *vertex_program = R"(#version 330 core
layout(location = 0) in vec3 place;
layout(location = 1) in vec2 vertex_uv;
layout(location = 2) in vec4 vertex_color;
uniform vec2 frame_size;
out vec2 uv;
out float depth;
flat out vec4 color;
void main()
{
    depth = 1.0 / place.z;
    uv = vertex_uv;
    color = vertex_color;
    gl_Position = vec4((place.xy / frame_size * 2.0 - 1.0) * depth, 0.0, depth);
})";

// Texels are filtered with their colours weighted by alpha: what can't be seen leaves no dark rim.
constexpr const char *pixel_program = R"(#version 330 core
uniform sampler2D texels, palette;
uniform bool is_indexed, is_filtered, is_dithered;
uniform float lowest_alpha, fog_density;
uniform vec3 fog_color;
in vec2 uv;
in float depth;
flat in vec4 color;
out vec4 pixel;

vec4 look_up(vec2 place)
{
    vec4 texel = texelFetch(texels, clamp(ivec2(place), ivec2(0), textureSize(texels, 0) - 1), 0);
    return vec4(texelFetch(palette, ivec2(texel.r * 255.0 + 0.5, 0), 0).rgb * texel.a, texel.a);
}

vec4 get_texel()
{
    if (!is_indexed)
        return textureLod(texels, uv, 0.0);
    vec2 place = uv * vec2(textureSize(texels, 0));
    if (!is_filtered)
        return look_up(place);
    vec2 first = floor(place - 0.5), part = place - 0.5 - first;
    return mix(mix(look_up(first), look_up(first + vec2(1, 0)), part.x),
        mix(look_up(first + vec2(0, 1)), look_up(first + vec2(1, 1)), part.x), part.y);
}

// Four by four. The thresholds keep away from 0 and 1, so that colours of 5-6-5 stay what they are.
vec3 dither(vec3 exact)
{
    const vec3 steps = vec3(31, 63, 31);
    int y = int(gl_FragCoord.y), mixed = int(gl_FragCoord.x) ^ y;
    int rank = (mixed & 1) << 3 | (y & 1) << 2 | (mixed & 2) | (y & 2) >> 1;
    return floor(exact * steps + 0.14 + float(rank) * 0.048) / steps;
}

void main()
{
    vec4 texel = get_texel();
    pixel = vec4(texel.rgb / max(texel.a, 0.001), texel.a) * color;
    if (pixel.a < lowest_alpha)
        discard;
    pixel.rgb = mix(fog_color, pixel.rgb, exp(-fog_density * depth));
    if (is_dithered)
        pixel.rgb = dither(pixel.rgb);
})";

constexpr GLenum texel_unit = GL_TEXTURE0, palette_unit = GL_TEXTURE1;

struct texture_record {
    int32_t width, height;
    gpu_format format;
};

struct {
    SDL_Window *window; // hidden: a context needs one
    SDL_GLContext context;
    bool is_open;
    gpu_description description;
    GLuint program, white_texture;
    struct {
        GLint frame_size, is_indexed, is_filtered, is_dithered, lowest_alpha, fog_density, fog_color;
    } uniforms;

    GLuint frame;
    std::unordered_map<gpu_texture, texture_record> textures;
    std::array<uint32_t, 256> palette;
    float fog_density;
    gpu_state state;
    std::vector<gpu_vertex> gathered; // three a triangle
    std::vector<uint32_t> widened;    // texels on their way to the card
    uint32_t batch_count;
} gpu;

// The window's own drawing takes the thread's context whenever it shows a frame.
void use_context()
{
    if (SDL_GL_GetCurrentContext() != gpu.context)
        SDL_GL_MakeCurrent(gpu.window, gpu.context);
}

bool find_procedures()
{
#define FIND(name) (gl.name = reinterpret_cast<decltype(gl.name)>(SDL_GL_GetProcAddress("gl" #name))) &&
    return FOR_EACH_GL_PROCEDURE(FIND) true;
}

bool create_context()
{
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
    gpu.window = SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    gpu.context = gpu.window ? SDL_GL_CreateContext(gpu.window) : nullptr;
    SDL_GL_ResetAttributes();
    return gpu.context;
}

void add_shader(GLenum kind, const char *source)
{
    const GLuint shader = gl.CreateShader(kind);
    gl.ShaderSource(shader, 1, &source, nullptr);
    gl.CompileShader(shader);
    gl.AttachShader(gpu.program, shader);
}

bool build_program()
{
    gpu.program = gl.CreateProgram();
    add_shader(GL_VERTEX_SHADER, vertex_program);
    add_shader(GL_FRAGMENT_SHADER, pixel_program);
    gl.LinkProgram(gpu.program);
    GLint is_linked = 0;
    gl.GetProgramiv(gpu.program, GL_LINK_STATUS, &is_linked);
    if (!is_linked)
        return false;
    gl.UseProgram(gpu.program);
    const auto find = [](const char *name) { return gl.GetUniformLocation(gpu.program, name); };
    gl.Uniform1i(find("palette"), palette_unit - GL_TEXTURE0);
    gpu.uniforms = {find("frame_size"), find("is_indexed"), find("is_filtered"), find("is_dithered"), find("lowest_alpha"),
        find("fog_density"), find("fog_color")};
    return true;
}

void set_filter(bool is_filtered)
{
    for (const GLenum direction : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        gl.TexParameteri(GL_TEXTURE_2D, direction, is_filtered ? GL_LINEAR : GL_NEAREST);
}

// Every texture has 8 bits a component. The new one is left bound; 0: there is no room.
GLuint make_texture(int32_t width, int32_t height, const uint32_t *texels = nullptr)
{
    GLuint texture = 0;
    gl.GetError();
    gl.GenTextures(1, &texture);
    gl.BindTexture(GL_TEXTURE_2D, texture);
    set_filter(false);
    for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        gl.TexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
    gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, texels);
    if (gl.GetError() == GL_NO_ERROR)
        return texture;
    gl.DeleteTextures(1, &texture);
    return 0;
}

// There is one of each, and it stays bound.
void make_fixed_objects()
{
    GLuint name;
    gl.GenVertexArrays(1, &name);
    gl.BindVertexArray(name);
    gl.GenBuffers(1, &name);
    gl.BindBuffer(GL_ARRAY_BUFFER, name);
    gl.GenFramebuffers(1, &name);
    gl.BindFramebuffer(GL_FRAMEBUFFER, name);

    const auto add_attribute = [](GLuint place, GLint size, GLenum type, size_t offset) {
        gl.EnableVertexAttribArray(place);
        gl.VertexAttribPointer(place, size, type, type != GL_FLOAT, sizeof(gpu_vertex), reinterpret_cast<void *>(offset));
    };
    add_attribute(0, 3, GL_FLOAT, offsetof(gpu_vertex, x));
    add_attribute(1, 2, GL_FLOAT, offsetof(gpu_vertex, u));
    add_attribute(2, GL_BGRA, GL_UNSIGNED_BYTE, offsetof(gpu_vertex, color));

    constexpr uint32_t white = 0xFFFFFFFF;
    gl.ActiveTexture(palette_unit);
    make_texture(static_cast<int32_t>(gpu.palette.size()), 1, gpu.palette.data());
    gl.ActiveTexture(texel_unit);
    gpu.white_texture = make_texture(1, 1, &white);
    gl.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    gl.Disable(GL_DITHER);
    gl.PixelStorei(GL_PACK_ALIGNMENT, 2);
}

bool is_indexed(gpu_format format) { return format == gpu_format::index || format == gpu_format::alpha_index; }

bool state_is_indexed() { return gpu.state.texture && is_indexed(gpu.textures.at(gpu.state.texture).format); }

void apply_state()
{
    const gpu_state &state = gpu.state;
    gl.BindTexture(GL_TEXTURE_2D, state.texture ? state.texture : gpu.white_texture);
    set_filter(state.is_filtered);
    (state.blending == gpu_blending::blended ? gl.Enable : gl.Disable)(GL_BLEND);
    gl.Scissor(state.clip.left, state.clip.top, std::max(state.clip.right - state.clip.left, 0),
        std::max(state.clip.bottom - state.clip.top, 0));
    gl.Uniform1i(gpu.uniforms.is_indexed, state_is_indexed());
    gl.Uniform1i(gpu.uniforms.is_filtered, state.is_filtered);
    gl.Uniform1i(gpu.uniforms.is_dithered, state.is_dithered);
    gl.Uniform1f(gpu.uniforms.lowest_alpha, state.blending == gpu_blending::cut_out ? 0.5f : 0.0f);
    gl.Uniform1f(gpu.uniforms.fog_density, state.is_fogged ? gpu.fog_density : 0.0f);
}

// A filter reaches half a texel further than the corners do.
bool gathered_polygons_show(const texture_record &texture, const area &part)
{
    const auto meets = [](float a, float b, float c, int32_t size, int32_t first, int32_t end) {
        const auto get_texel = [size](float place) { return std::clamp(place, 0.0f, 1.0f) * static_cast<float>(size); };
        return get_texel(std::max({a, b, c})) + 1 > static_cast<float>(first) &&
            get_texel(std::min({a, b, c})) - 1 < static_cast<float>(end);
    };
    for (size_t i = 0; i < gpu.gathered.size(); i += 3) {
        const gpu_vertex &a = gpu.gathered[i], &b = gpu.gathered[i + 1], &c = gpu.gathered[i + 2];
        if (meets(a.u, b.u, c.u, texture.width, part.left, part.right) &&
            meets(a.v, b.v, c.v, texture.height, part.top, part.bottom))
            return true;
    }
    return false;
}

constexpr uint32_t make_color(uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue)
{
    return alpha << 24 | red << 16 | green << 8 | blue;
}

template <uint32_t highest> constexpr uint32_t widen(uint32_t bits) { return ((bits & highest) * 255 + highest / 2) / highest; }

// Colours are multiplied by their alpha; an index takes the place of red.
template <gpu_format format> constexpr uint32_t widen_texel(uint32_t texel)
{
    switch (format) {
    case gpu_format::rgb_565: return make_color(255, widen<31>(texel >> 11), widen<63>(texel >> 5), widen<31>(texel));
    case gpu_format::rgb_555: return make_color(255, widen<31>(texel >> 10), widen<31>(texel >> 5), widen<31>(texel));
    case gpu_format::argb_1555: return texel & 0x8000 ? widen_texel<gpu_format::rgb_555>(texel) : 0;
    case gpu_format::argb_4444: {
        const uint32_t alpha = widen<15>(texel >> 12);
        const auto weigh = [alpha](uint32_t bits) { return ((bits & 15) * alpha + 7) / 15; };
        return make_color(alpha, weigh(texel >> 8), weigh(texel >> 4), weigh(texel));
    }
    case gpu_format::alpha: return texel * 0x01010101;
    case gpu_format::index: return make_color(255, texel, 0, 0);
    case gpu_format::alpha_index: return texel << 16;
    }
    return 0;
}

template <gpu_format format> void widen_row(uint32_t *to, const uint8_t *from, int32_t width)
{
    for (int32_t x = 0; x < width; ++x)
        to[x] = widen_texel<format>(get_texel_bytes(format) == 1 ? from[x] : reinterpret_cast<const uint16_t *>(from)[x]);
}

void write_texels(GLuint texture, gpu_format format, const area &to, const void *texels, int32_t row_bytes)
{
    using enum gpu_format;
    constexpr void (*wideners[])(uint32_t *, const uint8_t *, int32_t) = {widen_row<rgb_565>, widen_row<rgb_555>,
        widen_row<argb_1555>, widen_row<argb_4444>, widen_row<alpha>, widen_row<index>, widen_row<alpha_index>};
    const int32_t width = to.right - to.left, height = to.bottom - to.top;
    if (width <= 0 || height <= 0)
        return;
    gpu.widened.resize(std::max(gpu.widened.size(), static_cast<size_t>(width) * static_cast<size_t>(height)));
    for (ptrdiff_t y = 0; y < height; ++y)
        wideners[static_cast<size_t>(format)](
            gpu.widened.data() + y * width, static_cast<const uint8_t *>(texels) + y * row_bytes, width);
    use_context();
    gl.BindTexture(GL_TEXTURE_2D, texture);
    gl.TexSubImage2D(
        GL_TEXTURE_2D, 0, to.left, to.top, width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, gpu.widened.data());
}

} // namespace

bool open_gpu()
{
    if (gpu.is_open)
        return true;
    if (!get_run_options().has_window)
        SDL_SetHint("SDL_VIDEODRIVER", "offscreen"); // unless the environment names another
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
        return false;
    if (!create_context() || !find_procedures() || !build_program()) {
        if (gpu.context)
            SDL_GL_DeleteContext(gpu.context);
        if (gpu.window)
            SDL_DestroyWindow(gpu.window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        gpu = {};
        return false;
    }
    make_fixed_objects();
    const auto *name = reinterpret_cast<const char *>(gl.GetString(GL_RENDERER));
    gpu.description.name = name ? name : "OpenGL";
    gl.GetIntegerv(GL_MAX_TEXTURE_SIZE, &gpu.description.largest_texture_side);
    return gpu.is_open = true;
}

const gpu_description &describe_gpu() { return gpu.description; }

bool open_gpu_frame(int32_t width, int32_t height)
{
    close_gpu_frame();
    if (!open_gpu())
        return false;
    use_context();
    gpu.frame = make_texture(width, height);
    gl.FramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, gpu.frame, 0);
    if (!gpu.frame || gl.CheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
        close_gpu_frame();
        return false;
    }
    gl.Viewport(0, 0, width, height);
    gl.Uniform2f(gpu.uniforms.frame_size, static_cast<float>(width), static_cast<float>(height));
    gl.Enable(GL_SCISSOR_TEST);
    gl.Scissor(0, 0, width, height);
    gl.Clear(GL_COLOR_BUFFER_BIT);
    return true;
}

void close_gpu_frame()
{
    if (!gpu.frame)
        return;
    use_context();
    for (const auto &[texture, record] : gpu.textures)
        gl.DeleteTextures(1, &texture);
    gl.DeleteTextures(1, &gpu.frame);
    gpu.textures.clear();
    gpu.gathered.clear();
    gpu.frame = 0;
    gpu.state = {};
    gpu.fog_density = 0;
}

void read_gpu_pixels(const area &from, uint16_t *pixels, int32_t row_bytes)
{
    draw_gathered_polygons();
    use_context();
    gl.PixelStorei(GL_PACK_ROW_LENGTH, row_bytes / 2);
    gl.ReadPixels(from.left, from.top, from.right - from.left, from.bottom - from.top, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, pixels);
}

void write_gpu_pixels(const area &to, const uint16_t *pixels, int32_t row_bytes)
{
    draw_gathered_polygons();
    write_texels(gpu.frame, gpu_format::rgb_565, to, pixels, row_bytes);
}

gpu_texture new_gpu_texture(int32_t width, int32_t height, gpu_format format)
{
    if (!gpu.frame || std::min(width, height) < 1 || std::max(width, height) > gpu.description.largest_texture_side)
        return 0;
    use_context();
    const GLuint texture = make_texture(width, height);
    if (texture)
        gpu.textures[texture] = {width, height, format};
    return texture;
}

void delete_gpu_texture(gpu_texture texture)
{
    if (!gpu.textures.contains(texture))
        return;
    if (texture == gpu.state.texture) {
        draw_gathered_polygons();
        gpu.state.texture = 0;
    }
    use_context();
    gl.DeleteTextures(1, &texture);
    gpu.textures.erase(texture);
}

void write_gpu_texture(gpu_texture texture, const area &to, const void *texels, int32_t row_bytes)
{
    const auto found = gpu.textures.find(texture);
    if (found == gpu.textures.end())
        return;
    if (texture == gpu.state.texture && gathered_polygons_show(found->second, to))
        draw_gathered_polygons();
    write_texels(texture, found->second.format, to, texels, row_bytes);
}

void set_gpu_palette(const uint32_t *colors)
{
    if (std::equal(gpu.palette.begin(), gpu.palette.end(), colors))
        return;
    if (state_is_indexed())
        draw_gathered_polygons();
    std::copy_n(colors, gpu.palette.size(), gpu.palette.begin());
    use_context();
    // As a whole new image, the driver need not wait for what is still drawn with the old one.
    gl.ActiveTexture(palette_unit);
    gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, static_cast<GLsizei>(gpu.palette.size()), 1, 0, GL_BGRA,
        GL_UNSIGNED_INT_8_8_8_8_REV, colors);
    gl.ActiveTexture(texel_unit);
}

void set_gpu_fog(uint32_t color, float density)
{
    draw_gathered_polygons();
    use_context();
    const auto get_component = [color](int shift) { return static_cast<float>(color >> shift & 255) / 255; };
    gl.Uniform3f(gpu.uniforms.fog_color, get_component(16), get_component(8), get_component(0));
    gpu.fog_density = density;
}

void set_gpu_state(const gpu_state &state)
{
    if (state == gpu.state)
        return;
    draw_gathered_polygons();
    gpu.state = state;
    if (!gpu.textures.contains(state.texture))
        gpu.state.texture = 0;
}

void draw_gpu_polygon(std::span<const gpu_vertex> vertices)
{
    for (size_t i = 2; gpu.frame && i < vertices.size(); ++i)
        gpu.gathered.insert(gpu.gathered.end(), {vertices[0], vertices[i - 1], vertices[i]});
}

// A band that covers one pixel in each column, or in each row when it is steep.
void draw_gpu_line(const gpu_vertex &a, const gpu_vertex &b)
{
    const float dx = b.x - a.x, dy = b.y - a.y, length = std::max(std::abs(dx), std::abs(dy));
    const bool is_steep = std::abs(dy) > std::abs(dx);
    const float along_x = length > 0 ? dx / length / 2 : 0.5f, along_y = length > 0 ? dy / length / 2 : 0;
    const auto get_corner = [&](gpu_vertex end, float outward, float aside) {
        end.x += 0.5f + outward * along_x + (is_steep ? aside : 0);
        end.y += 0.5f + outward * along_y + (is_steep ? 0 : aside);
        return end;
    };
    draw_gpu_polygon({{get_corner(a, -1, -0.5f), get_corner(b, 1, -0.5f), get_corner(b, 1, 0.5f), get_corner(a, -1, 0.5f)}});
}

void draw_gathered_polygons()
{
    if (gpu.gathered.empty())
        return;
    use_context();
    apply_state();
    gl.BufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(gpu.gathered.size() * sizeof(gpu_vertex)), gpu.gathered.data(),
        GL_STREAM_DRAW);
    gl.DrawArrays(GL_TRIANGLES, 0, static_cast<GLsizei>(gpu.gathered.size()));
    gpu.gathered.clear();
    ++gpu.batch_count;
}

uint32_t count_gpu_batches() { return gpu.batch_count; }

} // namespace platform
