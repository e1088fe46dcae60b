// CRC-32 of buffers and files, and the running checksum of tag files.
//
// Today's programs don't call calculate_data_crc, calculate_file_crc and
// calculate_crc_for_opened_file.
#pragma once

#include <cstdint>

namespace vask {

using file_reference = int16_t;

uint32_t calculate_data_crc(const void *buffer, uint32_t length);
uint32_t calculate_file_crc(void *buffer, uint32_t buffer_size, file_reference file);
uint32_t calculate_crc_for_opened_file(file_reference file);

// The bare register: no start value, no complement.
uint32_t calculate_buffer_crc(uint32_t length, uint32_t crc, const void *buffer);

// The checksum kept in data files: the register itself, never complemented.
void start_tag_crc(uint32_t *crc);
void update_tag_crc(uint32_t *crc, const void *buffer, uint32_t length);

} // namespace vask
