#include "engine/sound/Synth.h"

#include "engine/base/Geometry.h"
#include "engine/base/Log.h"

namespace {
constexpr double kTempo = 120;      // beats (quarter notes) a minute
constexpr double kAttack = 0.004;   // seconds in which a note rises, so that it does not click
constexpr double kSwell = 1.5;      // a low note rises for at least so many of its waves
constexpr double kTail = 0.85;      // silence into which the last note of a sound that does not loop may ring
constexpr double kPeak = 0.8;       // of full scale, at volume 1
constexpr double kHighest = 11000;  // Hz; what lies above only hisses
constexpr double kEchoLeft = 0.23, kEchoRight = 0.31;  // seconds
// Each note has a second, quieter string: a little higher on the left side, lower on the right.
constexpr double kSecond = 0.25, kDetune = 0.0025;
constexpr double kPlaces[] = {0, -0.3, 0.3, -0.15, 0.15};  // of the voices, left to right
constexpr double kCentred = 220;                           // Hz; what is lower stays in the middle

struct Note {
    double start = 0, length = 0;  // seconds
    double pitch = 0;              // Hz
};

struct Partial {
    double ratio, gain, decaySeconds;  // of the note's pitch; seconds until it has faded to a third
};
struct Wave {
    std::vector<Partial> partials;  // none: noise
    double release;                 // seconds that a note sounds on after its end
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

// "C5", "F#4", "Bb3"; 0 when it is none.
double pitchOf(std::string_view text) {
    constexpr int kSemitones[] = {9, 11, 0, 2, 4, 5, 7};  // A to G above C
    if (text.size() < 2 || text[0] < 'A' || text[0] > 'G' || !std::isdigit(uint8_t(text.back()))) return 0;
    const std::string_view sign = text.substr(1, text.size() - 2);
    if (!sign.empty() && sign != "#" && sign != "b") return 0;
    const int semitone = kSemitones[text[0] - 'A'] + (sign == "#") - (sign == "b") + 12 * (text.back() - '4');
    constexpr double kMiddleC = 261.6256;
    return kMiddleC * std::pow(2, semitone / 12.0);
}

struct Voice {
    std::vector<Note> notes;
    double seconds = 0;

    // "C5/8 E5+G5/4. -/2 | ...": pitches joined by "+" sound together, "-" is a rest; a length
    // holds until the next one.
    Voice(const std::string& written, double tempo, const std::string& name) {
        std::istringstream words(written);
        double length = 60 / tempo;
        for (std::string word; words >> word;) {
            if (word == "|") continue;
            std::istringstream parts(word);
            std::string together, part;
            std::getline(parts, together, '/');
            if (std::getline(parts, part) && std::atof(part.c_str()) > 0) {
                length = 240 / tempo / std::atof(part.c_str()) * (part.back() == '.' ? 1.5 : 1);
            }
            std::istringstream pitches(together);
            for (std::string pitch; std::getline(pitches, pitch, '+');) {
                if (pitch == "-") continue;
                if (pitchOf(pitch) > 0) notes.push_back({seconds, length, pitchOf(pitch)});
                else Log::warnOnce(name + pitch, "sound " + name + ": \"" + word + "\" is no note");
            }
            seconds += length;
        }
    }
};

class Mixer {
public:
    Mixer(double seconds, int rate, bool loops) : rate_(rate), loops_(loops), seconds_(seconds) {
        for (auto& sum : sums_) sum.resize(size_t(std::lround((loops ? seconds : seconds + kTail) * rate)));
    }

    void add(const Voice& voice, const Wave& wave, double volume, double place) {
        for (const int side : {0, 1}) {
            const double away = side ? 1 : -1;
            std::map<std::pair<double, double>, std::vector<float>> tones;  // most notes come more than once
            for (const Note& note : voice.notes) {
                auto& tone = tones[{note.pitch, note.length}];
                const double share = note.pitch < kCentred ? 1 : 1 + away * place;
                if (tone.empty()) tone = toneOf(note, wave, volume * share, 1 - away * kDetune);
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
        // What rings beyond the end of a loop is heard at its beginning.
        for (size_t i = inside; loops_ && i < tone.size(); ++i) sum[(begin + i) % sum.size()] += tone[i];
    }

    std::vector<float> toneOf(const Note& note, const Wave& wave, double volume, double second) {
        const size_t held = size_t(note.length * rate_), release = size_t(wave.release * rate_);
        const double rise = wave.partials.empty() ? kAttack : std::max(kAttack, kSwell / note.pitch);
        const size_t attack = std::min(held, size_t(rise * rate_));
        std::vector<float> tone(held + release);
        if (wave.partials.empty()) hiss(tone, note.pitch);
        for (const Partial& partial : wave.partials) {
            addSine(tone, note.pitch * partial.ratio, partial.gain, partial.decaySeconds);
            addSine(tone, note.pitch * partial.ratio * second, partial.gain * kSecond, partial.decaySeconds);
        }
        for (float& value : tone) value *= float(volume);
        for (size_t i = 0; i < attack; ++i) tone[i] *= soft(double(i) / double(attack));
        for (size_t i = 0; i < release; ++i) tone[held + i] *= soft(1 - double(i) / double(release));
        return tone;
    }

    static float soft(double share) { return float(0.5 - 0.5 * std::cos(kPi * share)); }

    // A sine that fades, each value from the two before it.
    void addSine(std::vector<float>& tone, double pitch, double gain, double seconds) const {
        if (pitch > kHighest) return;
        const double angle = 2 * kPi * pitch / rate_, fade = std::exp(-1 / (seconds * rate_));
        const double first = 2 * fade * std::cos(angle), second = fade * fade;
        double before = -gain * std::sin(angle) / fade, now = 0;
        for (float& value : tone) {
            value += float(now);
            before = std::exchange(now, first * now - second * before);
        }
    }

    // A drum: noise that is the darker and longer the lower its note.
    void hiss(std::vector<float>& tone, double pitch) const {
        const double bright = std::min(1.0, pitch / 1500), fade = std::exp(-1 / ((0.12 - 0.09 * bright) * rate_));
        double loud = 1, low = 0;
        uint32_t noise = 1;
        for (float& value : tone) {
            noise = noise * 1664525 + 1013904223;
            const double sample = double(int32_t(noise)) / double(INT32_MAX);
            low += (sample - low) * (0.04 + 0.3 * bright);
            value = float((bright > 0.5 ? sample - low : low * 3) * loud);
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
    std::vector<Voice> written;
    double seconds = 0;
    for (const Json& voice : voices) {
        written.emplace_back(voice["notes"].text(), tempo, name);
        seconds = std::max(seconds, written.back().seconds);
    }
    Mixer mixer(seconds, rate, loops);
    for (size_t i = 0; i < written.size(); ++i) {
        const Json& voice = voices[int(i)];
        mixer.add(written[i], waveOf(voice["wave"].text()), sound.has("voices") ? voice["volume"].number(1) : 1,
                  kPlaces[i % std::size(kPlaces)]);
    }
    return mixer.finished(sound["volume"].number(1), sound["echo"].number());
}
