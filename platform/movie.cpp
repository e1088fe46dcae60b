#include "platform/movie.h"

#include "platform/sound_output.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <algorithm>

namespace platform {

namespace {

// No playlists, and nothing else that names other files.
constexpr const char *readable_formats = "smk,avi,matroska,webm,mov,mp4,ogg,wav,flac,mp3";
constexpr int64_t greatest_pixel_count = 4096 * 2304;
constexpr size_t most_tracks = 7;
constexpr size_t greatest_lead = 2 * 4 * sound_rate;           // samples that one track may be ahead of a silent one
constexpr int64_t longest_picture = 10000, usual_picture = 67; // milliseconds
constexpr int32_t block_frames = sound_rate / 4, blocks_ahead = 8;
constexpr const char *file_is_damaged = "the file is damaged";

struct track {
    const AVStream *stream;
    AVCodecContext *decoder;
    SwrContext *resampler = nullptr;
    std::vector<int16_t> samples; // decoded, not mixed yet
};

} // namespace

struct media_file {
    file_handle handle = no_file;
    int64_t position = 0;
    AVIOContext *bytes = nullptr;
    AVFormatContext *format = nullptr;
    AVPacket *packet = av_packet_alloc();
    AVFrame *frame = av_frame_alloc();
    std::vector<track> tracks;
    bool is_read_to_its_end = false, is_damaged = false, has_delivered = false;

    SwsContext *scaler = nullptr;
    int64_t last_stamp = 0, last_time = 0;

    ~media_file()
    {
        for (track &it : tracks) {
            avcodec_free_context(&it.decoder);
            swr_free(&it.resampler);
        }
        sws_freeContext(scaler);
        av_frame_free(&frame);
        av_packet_free(&packet);
        avformat_close_input(&format);
        if (bytes)
            av_freep(&bytes->buffer);
        avio_context_free(&bytes);
        if (handle != no_file)
            close_file(handle);
    }
};

namespace {

int read_bytes(void *opaque, uint8_t *buffer, int size)
{
    media_file &file = *static_cast<media_file *>(opaque);
    uint32_t count = 0;
    if (read_at(file.handle, file.position, uint32_t(size), buffer, &count) != file_ok)
        return AVERROR(EIO);
    file.position += count;
    return count ? int(count) : AVERROR_EOF;
}

int64_t seek_bytes(void *opaque, int64_t offset, int origin)
{
    media_file &file = *static_cast<media_file *>(opaque);
    const int64_t length = get_file_length(file.handle);
    if (origin & AVSEEK_SIZE)
        return length;
    origin &= ~AVSEEK_FORCE;
    int64_t position;
    if (__builtin_add_overflow(origin == SEEK_CUR ? file.position
                : origin == SEEK_END              ? length
                                                  : 0,
            offset, &position) ||
        position < 0)
        return AVERROR(EINVAL);
    return file.position = position;
}

bool open_container(media_file &file)
{
    constexpr int buffer_size = 32768;
    av_log_set_level(AV_LOG_QUIET);
    file.bytes = avio_alloc_context(
        static_cast<uint8_t *>(av_malloc(buffer_size)), buffer_size, 0, &file, read_bytes, nullptr, seek_bytes);
    if (!file.bytes || !file.packet || !file.frame || !(file.format = avformat_alloc_context()))
        return false;
    file.format->pb = file.bytes;
    file.format->format_whitelist = av_strdup(readable_formats);
    file.format->protocol_whitelist = av_strdup("none");
    file.format->io_open = [](AVFormatContext *, AVIOContext **, const char *, int, AVDictionary **) { return AVERROR(EPERM); };
    if (avformat_open_input(&file.format, "", nullptr, nullptr) < 0)
        return false;
    std::vector<AVDictionary *> limits(file.format->nb_streams);
    for (AVDictionary *&limit : limits)
        av_dict_set_int(&limit, "max_pixels", greatest_pixel_count, 0);
    const int result = avformat_find_stream_info(file.format, limits.data());
    for (AVDictionary *&limit : limits)
        av_dict_free(&limit);
    return result >= 0;
}

AVCodecContext *open_decoder(const AVStream &stream)
{
    const AVCodec *codec = avcodec_find_decoder(stream.codecpar->codec_id);
    AVCodecContext *decoder = codec ? avcodec_alloc_context3(codec) : nullptr;
    if (!decoder)
        return nullptr;
    decoder->max_pixels = greatest_pixel_count;
    decoder->pkt_timebase = stream.time_base;
    if (avcodec_parameters_to_context(decoder, stream.codecpar) < 0 || avcodec_open2(decoder, codec, nullptr) < 0)
        avcodec_free_context(&decoder);
    return decoder;
}

// Null when it is open, else the reason.
const char *open_media(
    std::unique_ptr<media_file> &opened, const char *name, file_root root, AVMediaType type, size_t track_count)
{
    opened.reset();
    auto file = std::make_unique<media_file>();
    if (open_file_for_reading(name, root, file->handle) != file_ok)
        return "the file can't be opened";
    if (!open_container(*file))
        return "the file is damaged or of an unknown format";
    for (unsigned i = 0; i < file->format->nb_streams; ++i) {
        AVStream &stream = *file->format->streams[i];
        const bool is_wanted = stream.codecpar->codec_type == type && file->tracks.size() < track_count;
        if (AVCodecContext *decoder = is_wanted ? open_decoder(stream) : nullptr)
            file->tracks.push_back({&stream, decoder});
    }
    if (file->tracks.empty())
        return "there is nothing in the file to play";
    opened = std::move(file);
    return nullptr;
}

void send_next_packet(media_file &file)
{
    const int result = av_read_frame(file.format, file.packet);
    file.is_read_to_its_end = result < 0;
    file.is_damaged |= result < 0 && result != AVERROR_EOF && !avio_feof(file.bytes);
    for (track &it : file.tracks)
        if (file.is_read_to_its_end)
            avcodec_send_packet(it.decoder, nullptr);
        else if (it.stream->index == file.packet->stream_index && file.packet->size > 0)
            file.is_damaged |= avcodec_send_packet(it.decoder, file.packet) < 0;
    av_packet_unref(file.packet);
}

// Into file.frame; the track that it is of, or null at the end.
track *decode_frame(media_file &file)
{
    while (!file.is_damaged) {
        for (track &it : file.tracks) {
            const int result = avcodec_receive_frame(it.decoder, file.frame);
            if (result >= 0)
                return &it;
            file.is_damaged |= result != AVERROR(EAGAIN) && result != AVERROR_EOF;
        }
        if (file.is_read_to_its_end)
            break;
        send_next_packet(file);
    }
    return nullptr;
}

const char *get_fault_at_end(const media_file &file)
{
    return file.is_damaged || !file.has_delivered ? file_is_damaged : nullptr;
}

bool convert_picture(media_file &file, movie_picture &picture, int32_t greatest_width, int32_t greatest_height)
{
    const AVFrame &frame = *file.frame;
    if (frame.width < 1 || frame.height < 1)
        return false;
    const double scale = std::min({1.0, double(greatest_width) / frame.width, double(greatest_height) / frame.height});
    picture.width = std::clamp(int32_t(frame.width * scale + 0.5), 1, greatest_width);
    picture.height = std::clamp(int32_t(frame.height * scale + 0.5), 1, greatest_height);
    picture.stride = (picture.width + 63) & ~31; // the scaler writes whole vectors
    picture.pixels.resize(size_t(picture.stride) * size_t(picture.height + 2));
    file.scaler = sws_getCachedContext(file.scaler, frame.width, frame.height, AVPixelFormat(frame.format), picture.width,
        picture.height, AV_PIX_FMT_RGB565, SWS_BICUBIC, nullptr, nullptr, nullptr);
    uint8_t *const planes[4] = {reinterpret_cast<uint8_t *>(picture.pixels.data())};
    const int strides[4] = {picture.stride * 2};
    return file.scaler && sws_scale(file.scaler, frame.data, frame.linesize, 0, frame.height, planes, strides) >= 0;
}

// Whatever the file says, time runs forward and no picture stays for ever.
void time_picture(media_file &file, const AVStream &stream, movie_picture &picture)
{
    const AVRational rate = stream.avg_frame_rate.num > 0 ? stream.avg_frame_rate : stream.r_frame_rate;
    const int64_t duration =
        rate.num > 0 ? std::clamp(int64_t{1000} * rate.den / rate.num, int64_t{1}, longest_picture) : usual_picture;
    constexpr int64_t latest = int64_t{1} << 40;
    const int64_t stamp = file.frame->best_effort_timestamp == AV_NOPTS_VALUE
        ? file.last_stamp + duration
        : std::clamp(av_rescale_q(file.frame->best_effort_timestamp, stream.time_base, {1, 1000}), -latest, latest);
    if (file.has_delivered)
        file.last_time += std::clamp(stamp - file.last_stamp, int64_t{0}, longest_picture);
    file.last_stamp = stamp;
    picture.time = uint32_t(file.last_time);
    picture.duration = uint32_t(duration);
}

// No frame: what the resampler still holds.
bool resample(track &it, AVFrame *frame)
{
    constexpr int lowest_rate = 1000, highest_rate = 384000;
    if (frame && (frame->sample_rate < lowest_rate || frame->sample_rate > highest_rate))
        return false;
    if (frame && frame->ch_layout.order == AV_CHANNEL_ORDER_UNSPEC)
        av_channel_layout_default(&frame->ch_layout, frame->ch_layout.nb_channels);
    if (!it.resampler && !(it.resampler = swr_alloc()))
        return false;
    AVFrame *converted = av_frame_alloc();
    if (!converted)
        return false;
    av_channel_layout_default(&converted->ch_layout, 2);
    converted->sample_rate = sound_rate;
    converted->format = AV_SAMPLE_FMT_S16;
    const bool is_converted = swr_convert_frame(it.resampler, converted, frame) >= 0; // refuses a format that changes
    if (const auto *samples = reinterpret_cast<const int16_t *>(converted->data[0]); is_converted && samples)
        it.samples.insert(it.samples.end(), samples, samples + 2 * converted->nb_samples);
    av_frame_free(&converted);
    return is_converted;
}

void decode_sound(media_file &file, size_t wanted)
{
    const auto count = [](const track &it) { return it.samples.size(); };
    while (count(*std::ranges::min_element(file.tracks, {}, count)) < wanted &&
        count(*std::ranges::max_element(file.tracks, {}, count)) < wanted + greatest_lead) {
        if (track *it = decode_frame(file)) {
            file.is_damaged |= !resample(*it, file.frame);
            continue;
        }
        for (track &it : file.tracks)
            if (it.resampler && swr_is_initialized(it.resampler)) {
                resample(it, nullptr);
                swr_free(&it.resampler);
            }
        return;
    }
}

} // namespace

media_reader::media_reader() = default;
media_reader::~media_reader() = default;
void media_reader::close() { file.reset(); }

bool picture_reader::open(const char *name, file_root root)
{
    return !(fault = open_media(file, name, root, AVMEDIA_TYPE_VIDEO, 1));
}

bool picture_reader::read(movie_picture &picture, int32_t greatest_width, int32_t greatest_height)
{
    if (!file)
        return false;
    const track *it = decode_frame(*file);
    file->is_damaged |= it && !convert_picture(*file, picture, greatest_width, greatest_height);
    if (!it || file->is_damaged) {
        fault = get_fault_at_end(*file);
        return false;
    }
    time_picture(*file, *it->stream, picture);
    return file->has_delivered = true;
}

bool sound_reader::open(const char *name, file_root root)
{
    return !(fault = open_media(file, name, root, AVMEDIA_TYPE_AUDIO, most_tracks));
}

bool sound_reader::read(std::vector<int16_t> &samples, int32_t frames)
{
    samples.clear();
    if (!file)
        return false;
    const size_t wanted = 2 * size_t(frames);
    decode_sound(*file, wanted);
    for (track &it : file->tracks) {
        const size_t count = std::min(wanted, it.samples.size());
        samples.resize(std::max(samples.size(), count));
        for (size_t i = 0; i < count; ++i)
            samples[i] = int16_t(std::clamp(samples[i] + it.samples[i], -32768, 32767));
        it.samples.erase(it.samples.begin(), it.samples.begin() + ptrdiff_t(count));
    }
    file->has_delivered |= !samples.empty();
    if (samples.empty())
        fault = get_fault_at_end(*file);
    return !samples.empty();
}

bool feed_voice(int16_t voice, sound_reader &reader)
{
    std::vector<int16_t> block;
    for (int32_t queued = count_queued_blocks(voice); queued < blocks_ahead; ++queued) {
        if (!reader.read(block, block_frames))
            return false;
        queue_samples(voice, block.data(), int32_t(block.size()), true);
    }
    return true;
}

} // namespace platform
