// Reads Ogg Vorbis. No browser decodes a part of a file, and iPhones know none before iOS 18.4.
#include <math.h>
#include <stdint.h>

#define STB_VORBIS_NO_STDIO
#define STB_VORBIS_NO_PUSHDATA_API
#include <stb/stb_vorbis.h>

struct Samples {
  uint32_t rate, channels, count;
  float samples[];  // one channel after the other
};

static struct Samples* read(stb_vorbis* file, double from, double length, int loops) {
  const stb_vorbis_info info = stb_vorbis_get_info(file);
  const uint32_t all = stb_vorbis_stream_length_in_samples(file);
  if (!all) return NULL;
  uint32_t first = lround(from * info.sample_rate), count = lround(length * info.sample_rate);
  first = loops ? first % all : first < all ? first : all;
  if (!loops && count > all - first) count = all - first;
  struct Samples* found = calloc(1, sizeof(struct Samples) + sizeof(float) * info.channels * count);
  if (!found) return NULL;
  found->rate = info.sample_rate;
  found->channels = info.channels;
  found->count = count;

  stb_vorbis_seek(file, first);
  for (uint32_t done = 0; done < count; stb_vorbis_seek_start(file)) {
    float* next[STB_VORBIS_MAX_CHANNELS];
    for (int i = 0; i < info.channels; ++i) next[i] = found->samples + i * count + done;
    const int more = stb_vorbis_get_samples_float(file, info.channels, next, count - done);
    if (!more) break;
    done += more;
  }
  return found;
}

// So many seconds from a place on; what loops goes on with its beginning. The caller frees them.
// None when it is no Ogg Vorbis.
struct Samples* samplesOf(const uint8_t* ogg, int size, double from, double length, int loops) {
  stb_vorbis* file = stb_vorbis_open_memory(ogg, size, NULL, NULL);
  if (!file) return NULL;
  struct Samples* found = read(file, from, length, loops);
  stb_vorbis_close(file);
  return found;
}
