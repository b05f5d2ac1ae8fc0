#pragma once
// One looping piece of music and many effects. A missing file is silent; a sound declared in res/sounds/ is played from
// its notes.

#include <string>

namespace Sound {
bool exists(const std::string& file);  // as a file or as notes
void playMusic(const std::string& file, bool loop = true);
void stopMusic();
int playEffect(const std::string& file, bool loop = false);
void stopEffect(int effect);
void stopEffects();
double musicVolume();
double effectVolume();
void setMusicVolume(double volume);  // 0..1
void setEffectVolume(double volume);
void setMusicOn(bool on);
void setEffectsOn(bool on);
void pause(bool paused);     // all of it, while the app is in the background
std::string currentMusic();  // what plays now; "" for none
void open(bool silent);      // silent: everything is kept track of, nothing sounds
void close();
}  // namespace Sound
