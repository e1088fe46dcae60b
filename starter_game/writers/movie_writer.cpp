#include "starter_game/writers/movie_writer.h"

#include "platform/files.h"
#include "platform/sound_output.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <vector>

namespace vask {

namespace {

constexpr int picture_quantizer = 3; // 1 to 31; the lower the finer

struct encoded_track {
    AVStream *stream = nullptr;
    AVCodecContext *encoder = nullptr;
    AVFrame *frame = av_frame_alloc();

    ~encoded_track()
    {
        av_frame_free(&frame);
        avcodec_free_context(&encoder);
    }
};

class media_writer {
public:
    ~media_writer()
    {
        sws_freeContext(scaler);
        av_packet_free(&packet);
        if (format)
            avio_closep(&format->pb);
        avformat_free_context(format);
    }

    bool write(const char *name, const char *format_name, const movie_pictures &pictures, std::span<const int16_t> samples)
    {
        av_log_set_level(AV_LOG_ERROR);
        const std::string path = platform::get_system_path(name);
        if (path.empty() || avformat_alloc_output_context2(&format, nullptr, format_name, nullptr) < 0)
            return false;
        format->flags |= AVFMT_FLAG_BITEXACT; // no random identifiers: the same bytes each time
        bool is_written = (pictures.count == 0 || add_picture_track(pictures)) && (samples.empty() || add_sound_track()) &&
            avio_open(&format->pb, ("file:" + path).c_str(), AVIO_FLAG_WRITE) >= 0 &&
            avformat_write_header(format, nullptr) >= 0;
        for (int32_t number = 0; is_written && number < pictures.count; ++number)
            is_written = write_sound_until(samples, int64_t{number} * platform::sound_rate / pictures.per_second) &&
                write_picture(pictures, number);
        return is_written && write_sound_until(samples, INT64_MAX) && encode(picture, nullptr) && encode(sound, nullptr) &&
            av_write_trailer(format) >= 0;
    }

private:
    AVFormatContext *format = nullptr;
    AVPacket *packet = av_packet_alloc();
    SwsContext *scaler = nullptr;
    encoded_track picture, sound;
    std::vector<uint8_t> pixels;
    int64_t written_frames = 0;

    bool open_track(encoded_track &track)
    {
        if (format->oformat->flags & AVFMT_GLOBALHEADER)
            track.encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        if (avcodec_open2(track.encoder, nullptr, nullptr) < 0 || !(track.stream = avformat_new_stream(format, nullptr)))
            return false;
        track.stream->time_base = track.encoder->time_base;
        return avcodec_parameters_from_context(track.stream->codecpar, track.encoder) >= 0;
    }

    bool add_picture_track(const movie_pictures &pictures)
    {
        AVCodecContext &it = *(picture.encoder = avcodec_alloc_context3(avcodec_find_encoder(AV_CODEC_ID_MPEG4)));
        picture.frame->width = it.width = pictures.width;
        picture.frame->height = it.height = pictures.height;
        picture.frame->format = it.pix_fmt = AV_PIX_FMT_YUV420P;
        picture.frame->quality = it.global_quality = FF_QP2LAMBDA * picture_quantizer;
        it.flags |= AV_CODEC_FLAG_QSCALE;
        it.time_base = {1, pictures.per_second};
        it.gop_size = 4 * pictures.per_second;
        pixels.resize(size_t(3 * it.width) * size_t(it.height + 1));
        scaler = sws_getContext(
            it.width, it.height, AV_PIX_FMT_RGB24, it.width, it.height, it.pix_fmt, SWS_BILINEAR, nullptr, nullptr, nullptr);
        if (!scaler || !open_track(picture))
            return false;
        picture.stream->avg_frame_rate = {pictures.per_second, 1};
        return av_frame_get_buffer(picture.frame, 0) >= 0;
    }

    bool add_sound_track()
    {
        AVCodecContext &it = *(sound.encoder = avcodec_alloc_context3(avcodec_find_encoder(AV_CODEC_ID_FLAC)));
        sound.frame->format = it.sample_fmt = AV_SAMPLE_FMT_S16;
        sound.frame->sample_rate = it.sample_rate = platform::sound_rate;
        av_channel_layout_default(&it.ch_layout, 2);
        av_channel_layout_default(&sound.frame->ch_layout, 2);
        it.time_base = {1, platform::sound_rate};
        if (!open_track(sound))
            return false;
        sound.frame->nb_samples = it.frame_size;
        return av_frame_get_buffer(sound.frame, 0) >= 0;
    }

    // No frame: what the encoder still holds.
    bool encode(encoded_track &track, const AVFrame *frame)
    {
        if (!track.encoder)
            return true;
        int result = avcodec_send_frame(track.encoder, frame);
        while (result >= 0 && (result = avcodec_receive_packet(track.encoder, packet)) >= 0) {
            av_packet_rescale_ts(packet, track.encoder->time_base, track.stream->time_base);
            packet->stream_index = track.stream->index;
            result = av_interleaved_write_frame(format, packet);
        }
        return result == AVERROR(EAGAIN) || result == AVERROR_EOF;
    }

    bool write_picture(const movie_pictures &pictures, int32_t number)
    {
        pictures.draw(number, pixels.data());
        const uint8_t *const planes[4] = {pixels.data()};
        const int strides[4] = {3 * pictures.width};
        picture.frame->pts = number;
        return av_frame_make_writable(picture.frame) >= 0 &&
            sws_scale(scaler, planes, strides, 0, pictures.height, picture.frame->data, picture.frame->linesize) >= 0 &&
            encode(picture, picture.frame);
    }

    bool write_sound_until(std::span<const int16_t> samples, int64_t time)
    {
        const int64_t frames = std::ssize(samples) / 2;
        while (written_frames < std::min(time, frames)) {
            if (av_frame_make_writable(sound.frame) < 0)
                return false;
            AVFrame &frame = *sound.frame;
            frame.nb_samples = int(std::min<int64_t>(sound.encoder->frame_size, frames - written_frames));
            frame.pts = written_frames;
            std::copy_n(&samples[size_t(2 * written_frames)], 2 * frame.nb_samples, reinterpret_cast<int16_t *>(frame.data[0]));
            written_frames += frame.nb_samples;
            if (!encode(sound, &frame))
                return false;
        }
        return true;
    }
};

} // namespace

bool write_movie(const char *name, const movie_pictures &pictures, std::span<const int16_t> sound)
{
    return media_writer().write(name, "matroska", pictures, sound);
}

bool write_music(const char *name, std::span<const int16_t> sound) { return media_writer().write(name, "flac", {}, sound); }

} // namespace vask
