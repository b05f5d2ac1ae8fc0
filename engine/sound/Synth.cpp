#include "engine/sound/Synth.h"

#include "engine/base/Geometry.h"
#include "engine/base/Log.h"

namespace {
constexpr double kTempo = 120;  // beats (quarter notes) a minute
// Limits for the lengths of a note and a voice, in seconds. Wrong lengths could otherwise need all the memory, or hours.
constexpr double kShortestNote = 0.01, kLongestNote = 60, kLongestVoice = 300;
constexpr double kAttack = 0.004;   // seconds in which a note gets louder, so that it doesn't click
constexpr double kSwell = 1.5;      // a low note gets louder for at least this many of its waves
constexpr double kTail = 0.85;      // seconds behind the last note in which a sound that doesn't loop can fade
constexpr double kPeak = 0.8;       // of full scale, at volume 1
constexpr double kHighest = 11000;  // Hz; higher partials would only hiss
constexpr double kEchoLeft = 0.23, kEchoRight = 0.31;  // seconds
// Each note has a second, quieter tone: a little higher on the left side, and lower on the right.
constexpr double kSecondGain = 0.25, kDetune = 0.0025;
constexpr double kPositions[] = {0, -0.3, 0.3, -0.15, 0.15};  // of the voices, from left (-1) to right (1)
constexpr double kCentredBelow = 220;                         // Hz; lower notes stay in the middle

struct Note {
    double start = 0, length = 0;  // seconds
    double pitch = 0;              // Hz
};

// One sine of a tone.
struct Partial {
    double ratio;  // to the note's pitch
    double gain;
    double decaySeconds;  // until it has faded to a third
};
struct Wave {
    std::vector<Partial> partials;  // empty: noise
    double release;                 // seconds that a note sounds after its end
};

const Wave& waveOf(const std::string& name) {
    static const std::map<std::string, Wave> waves = {
        {"square", {{{1, 1, 0.9}, {3, 0.28, 0.5}, {5, 0.12, 0.3}, {7, 0.05, 0.2}}, 0.05}},
        {"triangle", {{{1, 1, 1.2}, {2, 0.08, 0.4}, {3, 0.11, 0.5}, {5, 0.03, 0.3}}, 0.06}},
        {"bell", {{{1, 1, 0.45}, {2, 0.35, 0.3}, {3.01, 0.18, 0.18}, {5.4, 0.08, 0.08}}, 0.5}},
        {"pluck", {{{1, 1, 0.22}, {2, 0.25, 0.12}, {4, 0.2, 0.04}}, 0.12}},
        {"noise", {{}, 0.02}}};
    const auto found = waves.find(name);
    return found == waves.end() ? waves.at("triangle") : found->second;
}

// Returns the pitch of a note such as "C5", "F#4" or "Bb3" in Hz, or 0 if it can't be read.
double pitchOf(std::string_view text) {
    constexpr int kSemitones[] = {9, 11, 0, 2, 4, 5, 7};  // A to G above C
    if (text.size() < 2 || text[0] < 'A' || text[0] > 'G' || !std::isdigit(uint8_t(text.back()))) return 0;
    const std::string_view accidental = text.substr(1, text.size() - 2);
    if (!accidental.empty() && accidental != "#" && accidental != "b") return 0;
    const int semitone =
        kSemitones[text[0] - 'A'] + (accidental == "#") - (accidental == "b") + 12 * (text.back() - '4');
    constexpr double kMiddleC = 261.6256;
    return kMiddleC * std::pow(2, semitone / 12.0);
}

struct Voice {
    std::vector<Note> notes;
    double seconds = 0;

    // Reads notes such as "C5/8 E5+G5/4. -/2 | ...". Pitches joined by "+" sound together, and "-" is a rest. A length
    // applies until the next one is given.
    Voice(const std::string& text, double tempo, const std::string& name) {
        std::istringstream words(text);
        double length = 60 / tempo;
        for (std::string word; kLongestVoice - seconds >= kShortestNote && words >> word;) {
            if (word == "|") continue;
            std::istringstream parts(word);
            std::string joinedPitches, part;
            std::getline(parts, joinedPitches, '/');
            if (std::getline(parts, part) && std::atof(part.c_str()) > 0) {
                length = 240 / tempo / std::atof(part.c_str()) * (part.back() == '.' ? 1.5 : 1);
            }
            length = std::clamp(length, kShortestNote, kLongestNote);
            const double playedSeconds = std::min(length, kLongestVoice - seconds);
            std::istringstream pitches(joinedPitches);
            for (std::string pitch; std::getline(pitches, pitch, '+');) {
                if (pitch == "-") continue;
                if (pitchOf(pitch) > 0) notes.push_back({seconds, playedSeconds, pitchOf(pitch)});
                else Log::warnOnce(name + pitch, "sound " + name + ": \"" + word + "\" is no note");
            }
            seconds += playedSeconds;
        }
    }
};

class Mixer {
public:
    Mixer(double seconds, int rate, bool loops) : rate_(rate), loops_(loops), seconds_(seconds) {
        for (auto& sum : sums_) sum.resize(size_t(std::lround((loops ? seconds : seconds + kTail) * rate)));
    }

    void add(const Voice& voice, const Wave& wave, double volume, double position) {
        for (const int side : {0, 1}) {
            const double direction = side ? 1 : -1;
            std::map<std::pair<double, double>, std::vector<float>> tones;  // most notes occur several times
            for (const Note& note : voice.notes) {
                auto& tone = tones[{note.pitch, note.length}];
                const double share = note.pitch < kCentredBelow ? 1 : 1 + direction * position;
                if (tone.empty()) tone = toneOf(note, wave, volume * share, 1 - direction * kDetune);
                // A voice that is shorter than the others starts again.
                for (double from = 0; from < seconds_ - 0.01; from += voice.seconds)
                    play(sums_[side], tone, from + note.start);
            }
        }
    }

    std::vector<int16_t> finished(double volume, double echo) const {
        float peak = 1e-6f;
        std::vector<float> sides[2] = {echoed(sums_[0], kEchoLeft, echo), echoed(sums_[1], kEchoRight, echo)};
        for (const auto& side : sides) {
            for (const float value : side) peak = std::max(peak, std::abs(value));
        }
        const double scale = kPeak * std::clamp(volume, 0.0, 1.0) * INT16_MAX / peak;
        std::vector<int16_t> samples;
        samples.reserve(sums_[0].size() * 2);
        for (size_t i = 0; i < sums_[0].size(); ++i) {
            for (const auto& side : sides) samples.push_back(int16_t(side[i] * scale));
        }
        return samples;
    }

private:
    void play(std::vector<float>& sum, const std::vector<float>& tone, double seconds) {
        const size_t begin = size_t(std::lround(seconds * rate_));
        const size_t inside = std::min(tone.size(), sum.size() - std::min(begin, sum.size()));
        for (size_t i = 0; i < inside; ++i) sum[begin + i] += tone[i];
        // In a loop, the part of a tone beyond the end is added to the beginning.
        for (size_t i = inside; loops_ && i < tone.size(); ++i) sum[(begin + i) % sum.size()] += tone[i];
    }

    std::vector<float> toneOf(const Note& note, const Wave& wave, double volume, double secondRatio) {
        const size_t held = size_t(note.length * rate_), release = size_t(wave.release * rate_);
        const double rise = wave.partials.empty() ? kAttack : std::max(kAttack, kSwell / note.pitch);
        const size_t attack = std::min(held, size_t(rise * rate_));
        std::vector<float> tone(held + release);
        if (wave.partials.empty()) hiss(tone, note.pitch);
        for (const Partial& partial : wave.partials) {
            addSine(tone, note.pitch * partial.ratio, partial.gain, partial.decaySeconds);
            addSine(tone, note.pitch * partial.ratio * secondRatio, partial.gain * kSecondGain, partial.decaySeconds);
        }
        for (float& value : tone) value *= float(volume);
        for (size_t i = 0; i < attack; ++i) tone[i] *= soft(double(i) / double(attack));
        for (size_t i = 0; i < release; ++i) tone[held + i] *= soft(1 - double(i) / double(release));
        return tone;
    }

    static float soft(double share) { return float(0.5 - 0.5 * std::cos(kPi * share)); }

    // Adds a sine that fades. Each value is calculated from the two before it.
    void addSine(std::vector<float>& tone, double pitch, double gain, double seconds) const {
        if (pitch > kHighest) return;
        const double angle = 2 * kPi * pitch / rate_, fade = std::exp(-1 / (seconds * rate_));
        const double first = 2 * fade * std::cos(angle), second = fade * fade;
        double previous = -gain * std::sin(angle) / fade, current = 0;
        for (float& value : tone) {
            value += float(current);
            previous = std::exchange(current, first * current - second * previous);
        }
    }

    // Makes a drum beat from noise. The lower the note, the darker and longer it is.
    void hiss(std::vector<float>& tone, double pitch) const {
        const double bright = std::min(1.0, pitch / 1500), fade = std::exp(-1 / ((0.12 - 0.09 * bright) * rate_));
        double loud = 1, smooth = 0;
        uint32_t noise = 1;
        for (float& value : tone) {
            noise = noise * 1664525 + 1013904223;
            const double sample = double(int32_t(noise)) / double(INT32_MAX);
            smooth += (sample - smooth) * (0.04 + 0.3 * bright);
            value = float((bright > 0.5 ? sample - smooth : smooth * 3) * loud);
            loud *= fade;
        }
    }

    std::vector<float> echoed(const std::vector<float>& sum, double delay, double share) const {
        std::vector<float> out = sum;
        const size_t late = size_t(delay * rate_);
        for (size_t i = 0; share > 0 && i < out.size(); ++i) {
            if (i >= late) out[i] += float(share) * sum[i - late];
            else if (loops_) out[i] += float(share) * sum[(i + sum.size() - late % sum.size()) % sum.size()];
        }
        return out;
    }

    int rate_;
    bool loops_;
    double seconds_;
    std::vector<float> sums_[2];  // left, right
};
}  // namespace

std::vector<int16_t> synthesise(const Json& sound, int rate, const std::string& name) {
    const bool loops = sound["loop"].flag();
    const double tempo = std::max(20.0, sound["tempo"].number(kTempo));
    const Json voices = sound.has("voices") ? sound["voices"] : Json::list({sound});
    std::vector<Voice> notes;
    double seconds = 0;
    for (const Json& voice : voices) {
        notes.emplace_back(voice["notes"].text(), tempo, name);
        seconds = std::max(seconds, notes.back().seconds);
    }
    Mixer mixer(seconds, rate, loops);
    for (size_t i = 0; i < notes.size(); ++i) {
        const Json& voice = voices[int(i)];
        mixer.add(notes[i], waveOf(voice["wave"].text()), sound.has("voices") ? voice["volume"].number(1) : 1,
                  kPositions[i % std::size(kPositions)]);
    }
    return mixer.finished(sound["volume"].number(1), sound["echo"].number());
}
