// Effects on a picture of 6000 by 4000 pixels, with what is saved for undo, beside the nearest operation of ImageMagick
// on the same pixels and one core. Both are timed by the processor; ImageMagick maps its picture and writes none.
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/StartUp.h"
#include "Source/ToneEffects/EffectFrame.h"
#include "Source/autopainting/ColourMatch.h"
#include "Source/autopainting/SmartBlur.h"
#include "Tests/Benchmarks/Measuring.h"

#include <sys/resource.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace {

// Runs each effect of a table twice, once in this program and once as an ImageMagick command, and
// reports the processor time of both. main registers the pairs and starts the whole program with a
// Measuring host, which runs the benchmarks when the program first waits for input. Our side
// repaints a new picture before each pass and then plays a script or calls a worker. The other
// side writes the same pixels to a file once and starts convert on it for each case. Both take
// their colours from colour_at and share one working folder, which main creates before the run and
// removes after it.
constexpr int kWidth = 6000, kHeight = 4000;
// The process number keeps two runs at the same time out of each other's files.
const std::filesystem::path kFolder = std::filesystem::temp_directory_path() / ("effects-" + std::to_string(getpid()));

// Depends on the position alone, so both programs get equal pixels. The grain adds 0 to 7 to each
// channel and cannot carry into the next: red reaches at most 5999 / 25 + 7 = 246, green 3999 / 17
// + 7 = 242 and blue 127.
uint32_t colour_at(uint32_t x, uint32_t y) {
    return (x / 25 << 16 | y / 17 << 8 | (x / 300 + y / 300) % 2 * 120) +
           ((x + y * kWidth) * 2654435761u >> 8 & 0x070707);
}

// Adds user and system time. With RUSAGE_CHILDREN the system counts only children that have ended
// and been waited for, which std::system does before it returns.
double seconds_used(int who) {
    rusage used;
    getrusage(who, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) +
           double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e6;
}

EffectPass fresh_picture() {
    close_all_documents(false);
    new_file(kWidth, kHeight, 72, 1, 1, 1, 0xFFFFFF, 0, nullptr);
    const EffectPass pass = *choose_effect_target(true);
    // The index in the span is taken as the column, so spans have to start at the left edge of the
    // picture.
    const auto paint = [](int y, std::span<uint32_t> pixels) {
        for (uint32_t x = 0; x < pixels.size(); ++x)
            pixels[x] = with_colour(pixels[x], colour_at(x, y));
    };
    apply_effect({token_fill, [&](const EffectPass& rows) { return change_rows(rows, {}, paint); }}, pass);
    return pass;
}

bool play(const char* text) {
    const std::string file = kFolder / "effect.txt";
    // The stream is a temporary: it is closed at the end of this statement, so the text is on disk
    // before it is read back.
    std::ofstream(file) << text << '\n';
    const std::unique_ptr<session_channel> session(token_start(kResourceSession, kScriptSession));
    const bool read = text_file_to_session(session.get(), file.c_str());
    token_end(session.get());
    // Playing is skipped when the text could not be read, but the recording is deleted either way,
    // so recordings do not pile up between passes.
    const bool played = read && playback_session(session->first_chunk_id, kScriptSession);
    delete_last_recording(session.get());
    return played;
}

// A case has either a script or, where script is null, a worker; ours picks by that pointer. The
// operation is pasted into a shell command, so brackets and # need their shell quoting here.
struct Case {
    std::string name, operation; // ImageMagick's
    const char* script;
    EffectWorker work = {}; // for those that scripts cannot name
};

// The two sides are matched by hand: colour_mask names red 32, green 160, blue 64, which is
// #20a040 in the other notation. The size written out in the lighting operation has to follow
// kWidth and kHeight.
const Case kCases[] = {
    {"brightness", "-brightness-contrast 10x10", "brightness_contrast brightness 0.1 contrast 0.1"},
    {"equalize", "-level 4%,94%,1.2", "equalize black_point 10 white_point 240 gamma 80 gamma_width 178"},
    {"hue", "-modulate 110,130,110", "adjust_colors using 1 h 0.05 s 0.3 v 0.1"},
    {"lighting", "-size 6000x4000 radial-gradient: -compose multiply -composite",
     "apply_lighting exposure 1 ambient red 0.3 green 0.3 blue 0.3 lights 1\n"
     "light x 0.5 y 0.5 dist 2 vx 0.6 vy 0 vz 0.8 spread 1.5 brightness 1 color red 255 green 255 blue 255\n"
     "end_lighting"},
    {"surface", "+shade 135x45",
     "new_apply_surface_texture using 2 amount 100 picture 1638 shine 4096 zscale 0 exposure 1 nlights 1 refl 0 soften "
     "0 inv 0\nlight brightness 1 conc 5 dir_x -0.5 dir_y 0.5 dir_z 0.707 red 1 green 1 blue 1\n"
     "end_apply_surface_texture"},
    {"sketch", "-colorspace gray -blur 0x1.2 -edge 1 -negate",
     "sketch sensitivity 1 smoothing 1.2 grain 0 threshold_high 0.4 threshold_low 0.1"},
    {"woodcut",
     "\\( +clone -colorspace gray -blur 0x10 -threshold 40% \\) \\( -clone 0 -blur 0x2 +dither -colors 32 \\) "
     "-delete 0 -compose multiply -composite",
     "woodcut black 1 color 1 colors 32 source 1 edge 20 erosion_time 2 erosion_edge 1.5 heaviness 0.4 color_edge 4"},
    {"soften", "-blur 3x1.5", "image_processor sharpen 0 radius 3 highlight 1 shadow 1 red 1 green 1 blue 1"},
    {"sharpen", "-unsharp 2x1+1+0", "image_processor sharpen 1 radius 2 highlight 1 shadow 1 red 1 green 1 blue 1"},
    {"smart_blur", "-selective-blur 2x1.5+10%", nullptr,
     [](const EffectPass& pass) { return SmartBlur(pass, true, 0.25); }},
    {"colour_match", "-colorspace YCbCr -auto-level -colorspace sRGB", nullptr,
     [](const EffectPass& pass) { return DoColorMatch(pass, 5); }},
    {"colour_mask", "-fuzz 20% -transparent '#20a040'",
     "color_mask hf 0.25 he 0.5 sf 1 se 1 vf 1 ve 1 red 32 green 160 blue 64 inv 0"},
    {"printable", "-colorspace CMYK -colorspace sRGB", "enforce_printables"},
    {"fade", "+clone -define compose:args=50 -compose blend -composite", "fade 50"}};

void ours(benchmark::State& state, const Case& c) {
    for (auto _ : state) {
        // A new picture for each pass, so that an effect never works on its own earlier result. It
        // is made before the clock is read and is not counted.
        const EffectPass pass = fresh_picture();
        const double before = seconds_used(RUSAGE_SELF);
        if (!(c.script ? play(c.script) : apply_effect({token_equalize, c.work}, pass)))
            state.SkipWithError("it did not finish");
        // The benchmarks use manual time, so each pass has to report its own.
        state.SetIterationTime(seconds_used(RUSAGE_SELF) - before);
    }
}

// With room to keep its pictures in memory, which its usual limits do not leave.
bool convert(const std::string& arguments) {
    std::ofstream(kFolder / "policy.xml") << R"(<policymap><policy domain="resource" name="memory" value="4GiB"/>)"
                                          << R"(<policy domain="resource" name="map" value="4GiB"/></policymap>)";
    // Changing to the folder first lets the arguments use bare file names and makes the dot find
    // the policy written above. One thread keeps the comparison to one core. True only when the
    // command exits with 0.
    return std::system(("cd '" + kFolder.string() + "' && MAGICK_CONFIGURE_PATH=. convert -limit thread 1 " + arguments)
                           .c_str()) == 0;
}

bool write_picture() {
    std::ofstream file(kFolder / "picture.bgra", std::ios::binary);
    for (int i = 0; i < kWidth * kHeight; ++i) {
        const uint32_t pixel = colour_at(i % kWidth, i / kWidth);
        // Lowest byte first gives blue, green, red, then a full alpha, the order that the bgra
        // ending tells convert to expect.
        file.put(char(pixel)).put(char(pixel >> 8)).put(char(pixel >> 16)).put(char(255));
    }
    // The file is still open here, so it must be flushed before another process reads it. Raw
    // pixels have no header, hence the size and depth in the command.
    return file.flush() && convert("-size 6000x4000 -depth 8 picture.bgra -alpha off picture.mpc");
}

void magick(benchmark::State& state, const Case& c) {
    // Written by the first case and reused by the later ones; if it fails, all of them report an
    // error.
    static const bool written = write_picture();
    for (auto _ : state) {
        // What is counted includes the shell and the start of convert, not just the operation.
        const double before = seconds_used(RUSAGE_CHILDREN);
        if (!written || !convert("picture.mpc " + c.operation + " null:")) state.SkipWithError("convert has failed");
        state.SetIterationTime(seconds_used(RUSAGE_CHILDREN) - before);
    }
}

} // namespace

int main(int argc, char** argv) {
    for (const Case& c : kCases)
        for (const auto& [who, measure] : {std::pair{"ours/", &ours}, {"magick/", &magick}})
            benchmark::RegisterBenchmark((who + c.name).c_str(), measure, c)
                ->UseManualTime()
                ->Iterations(who == std::string("ours/") ? 3 : 1)
                ->Unit(benchmark::kMillisecond);
    // Must come before RunUmbrane, since the benchmarks run inside it.
    benchmark::Initialize(&argc, argv);
    std::filesystem::create_directory(kFolder);
    const int result = RunUmbrane(std::make_unique<Measuring>());
    std::filesystem::remove_all(kFolder);
    return result;
}
