#pragma once
// Plays one piece of music at a time, and sound effects. A sound is an audio file, or is synthesised from notes in
// res/sounds/.

#include <string>

namespace Sound {
bool exists(const std::string& file);  // whether there is an audio file or notes
void playMusic(const std::string& file, bool loop = true);
void stopMusic();
// Returns a number for `stopEffect`, or 0 if there is nothing to play.
int playEffect(const std::string& file, bool loop = false);
void stopEffect(int effect);
void stopEffects();
double musicVolume();
double effectVolume();
void setMusicVolume(double volume);  // 0..1
void setEffectVolume(double volume);
void setMusicOn(bool on);
void setEffectsOn(bool on);
void pause(bool paused);     // all sounds, while the app is in the background
std::string currentMusic();  // the music that is playing, or ""
void open(bool silent);      // `silent`: keeps track of all sounds, but plays none
void close();
}  // namespace Sound
