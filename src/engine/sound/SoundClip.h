#pragma once
#include <filesystem>
#include <memory>
#include <string>

class SoundBuffer;

// A recorded sound. Short ones are decoded as soon as they are there, long ones when they are first
// played, always on a thread, so that no frame waits.
class SoundClip {
 public:
  // None when the bytes are no sound of one or two channels. Their content decides, not a name.
  static std::shared_ptr<SoundClip> FromBytes(std::string bytes, const std::string& name = "");
  static std::shared_ptr<SoundClip> FromFile(const std::filesystem::path& file);

  std::string name;
  bool preload = false;  // decoded before it is played
  float length() const;  // in seconds

  void load();
  void unload();  // playing loads it again

  // None while it is being decoded, and without a sound device.
  std::shared_ptr<SoundBuffer> buffer() const;

 private:
  struct Recording;
  std::shared_ptr<Recording> _recording;
};
