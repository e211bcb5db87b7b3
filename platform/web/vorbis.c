// Turns Ogg Vorbis into a wave. iPhones before iOS 18.4 have no other way to play it.
#include <stdint.h>

#define STB_VORBIS_NO_STDIO
#define STB_VORBIS_NO_PUSHDATA_API
#include <stb/stb_vorbis.h>

struct Wave {
  char riff[4];
  uint32_t restSize;
  char formHead[8];
  uint32_t formSize;
  uint16_t kind, channels;
  uint32_t rate, bytesPerSecond;
  uint16_t bytesPerMoment, bits;
  char samplesHead[4];
  uint32_t samplesSize;
  int16_t samples[];
};

// None when it is no Ogg Vorbis.
struct Wave* waveOf(const uint8_t* ogg, int size) {
  stb_vorbis* file = stb_vorbis_open_memory(ogg, size, NULL, NULL);
  if (!file) return NULL;
  const stb_vorbis_info info = stb_vorbis_get_info(file);
  const uint32_t count = stb_vorbis_stream_length_in_samples(file) * info.channels;
  const uint16_t bytesPerMoment = 2 * info.channels;
  struct Wave* wave = calloc(1, sizeof(struct Wave) + 2 * count);
  if (!wave) return NULL;
  *wave = (struct Wave){
      .riff = "RIFF",
      .restSize = sizeof(struct Wave) - 8 + 2 * count,
      .formHead = "WAVEfmt ",
      .formSize = 16,
      .kind = 1,
      .channels = info.channels,
      .rate = info.sample_rate,
      .bytesPerSecond = info.sample_rate * bytesPerMoment,
      .bytesPerMoment = bytesPerMoment,
      .bits = 16,
      .samplesHead = "data",
      .samplesSize = 2 * count,
  };
  stb_vorbis_get_samples_short_interleaved(file, info.channels, wave->samples, count);
  return wave;
}
