/*
 * Plays a scenario text to a program as if a user sat in front of it. Each line becomes a step in
 * a queue, its verb checked at once but its other words read only when its turn comes. The program
 * runs on a host in memory, and when it is about to wait, that host calls Idle, which lets time
 * pass and then runs the next step. A step plays input or checks the screen, and may queue more
 * steps to follow it directly. A failed step ends the process, or is skipped once the scenario is
 * tolerant.
 */
#include "Tests/Stage/Stage.h"

#include "Platform/Basics/Time.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Host/KeyTable.h"
#include "Platform/Windows/Windows.h"

#include <Qt>

#include <charconv>
#include <clocale>
#include <filesystem>
#include <fstream>
#include <iostream>

namespace {

constexpr double kMoveRest = 0.005; // between two samples of a movement
constexpr double kDragStep = 6;     // pixels
constexpr double kPatience = 20;    // seconds for quitting
constexpr double kUserWait = 60;    // who waits that long waits for the user
constexpr uint8_t kEscapeKey = 0x35;

// Splits at blanks. A word that begins with a quote runs to the next quote, or to the end of the
// line if there is none, and is marked as quoted, so that Take and NextIsNumber pass it by.
std::vector<StageWords::Word> SplitWords(const std::string& line) {
    std::vector<StageWords::Word> words;
    for (size_t i = 0; i < line.size();) {
        if (line[i] == ' ' || line[i] == '\t') {
            ++i;
        } else if (line[i] == '#' && (words.empty() || line[i - 1] == ' ') &&
                   (i + 1 == line.size() || line[i + 1] == ' ')) {
            // Only a # that stands alone starts a comment: "#ff8000" stays a word, for Colour to
            // read.
            break;
        } else if (line[i] == '"') {
            const size_t end = std::min(line.find('"', i + 1), line.size());
            words.push_back({line.substr(i + 1, end - i - 1), true});
            i = end + 1;
        } else {
            const size_t end = std::min(line.find_first_of(" \t", i), line.size());
            words.push_back({line.substr(i, end - i), false});
            i = end;
        }
    }
    return words;
}

void WriteScreen(MemoryHost& host, const std::string& name) {
    PresentScreen();
    ImagePixels image;
    image.width = host.Width();
    image.height = host.Height();
    image.pixels = host.Picture();
    for (uint32_t& pixel : image.pixels)
        pixel |= 0xFF000000;
    if (!WritePNG(name, image)) throw StageFailure{"can't write " + name};
}

WindowRef FindWindowTitled(const std::string& title) {
    for (const WindowRef window : AllWindows())
        if (IsWindowVisible(window) && WindowTitle(window) == title) return window;
    return nullptr;
}

// Everything after "with" is read as a modifier up to the end of the line, so verbs call this
// last. "with command shift" gives both bits; a word that is no modifier is a failure.
uint16_t TakeModifiers(StageWords& words) {
    constexpr std::pair<const char*, uint16_t> names[] = {
        {"command", cmdKey}, {"shift", shiftKey}, {"option", optionKey}, {"control", controlKey}};
    uint16_t modifiers = 0;
    if (!words.Take("with")) return 0;
    while (!words.AtEnd()) {
        const std::string word = words.Text();
        const auto* name = std::ranges::find(names, word, &std::pair<const char*, uint16_t>::first);
        if (name == std::end(names)) throw StageFailure{"unknown modifier " + word};
        modifiers |= name->second;
    }
    return modifiers;
}

struct KeyName {
    const char* name;
    uint32_t symbol;
};
constexpr KeyName keyNames[] = {
    {"return", Qt::Key_Return},
    {"enter", Qt::Key_Enter},
    {"escape", Qt::Key_Escape},
    {"tab", Qt::Key_Tab},
    {"backspace", Qt::Key_Backspace},
    {"delete", Qt::Key_Delete},
    {"left", Qt::Key_Left},
    {"right", Qt::Key_Right},
    {"up", Qt::Key_Up},
    {"down", Qt::Key_Down},
    {"home", Qt::Key_Home},
    {"end", Qt::Key_End},
    {"pageup", Qt::Key_PageUp},
    {"pagedown", Qt::Key_PageDown},
    {"f1", Qt::Key_F1},
    {"f2", Qt::Key_F2},
    {"f3", Qt::Key_F3},
    {"f4", Qt::Key_F4},
    {"f5", Qt::Key_F5},
    {"f6", Qt::Key_F6},
    {"f7", Qt::Key_F7},
    {"f8", Qt::Key_F8},
    {"f9", Qt::Key_F9},
    {"f10", Qt::Key_F10},
    {"f11", Qt::Key_F11},
    {"f12", Qt::Key_F12},
};

// Where letters and digits lie on a US keyboard, row by row.
uint32_t ScanCodeOf(char character) {
    // Each row begins at the code on its right and its keys count up from there: w is the second
    // key of its row, 16 + 1 = 17. A character on no row gives 0.
    constexpr std::pair<std::string_view, uint32_t> rows[] = {
        {"1234567890-=", 2}, {"qwertyuiop[]", 16}, {"asdfghjkl;'`", 30}, {"\\zxcvbnm,./", 43}, {" ", 57}};
    if (character >= 'A' && character <= 'Z') character += 'a' - 'A';
    for (const auto& [keys, first] : rows)
        if (const size_t place = keys.find(character); place != keys.npos) return first + static_cast<uint32_t>(place);
    return 0;
}

// Named keys are looked up first and go by their symbol. Anything else must be a single character,
// which goes by its place on the keyboard and its text.
ClassicKey KeyOf(const std::string& name) {
    const KeyTable table;
    const auto* named = std::ranges::find(keyNames, name, &KeyName::name);
    if (named != std::end(keyNames)) return table.Translate({0, named->symbol, "", 0});
    // Counts letters rather than bytes: in UTF-8 the bytes after the first of a letter have the
    // form 10xxxxxx. So "é" has two bytes but counts as 1, while "ab" counts as 2 and an empty
    // word as 0, and both fail.
    const auto begins_character = [](char byte) { return (byte & 0xC0) != 0x80; };
    if (name != "space" && std::ranges::count_if(name, begins_character) != 1)
        throw StageFailure{"unknown key " + name};
    return table.Translate({ScanCodeOf(name == "space" ? ' ' : name[0]), 0, name == "space" ? " " : name, 0});
}

} // namespace

// --- Words

bool StageWords::NextIsNumber() const {
    double number = 0;
    if (AtEnd() || words_[next_].quoted) return false;
    const std::string& text = words_[next_].text;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

bool StageWords::NextIsPlace() const {
    return NextIsNumber() || NextIsQuoted() || (!AtEnd() && words_[next_].text == "page");
}

// Moves on only if the next word matches, so verbs can try optional words one after another.
bool StageWords::Take(const std::string& word) {
    const bool next = !AtEnd() && !words_[next_].quoted && words_[next_].text == word;
    next_ += next;
    return next;
}

std::string StageWords::Text() {
    if (AtEnd()) throw StageFailure{"something is missing at the end"};
    return words_[next_++].text;
}

double StageWords::Number() {
    if (!NextIsNumber()) throw StageFailure{"a number is missing" + (AtEnd() ? "" : " before " + words_[next_].text)};
    return std::stod(words_[next_++].text);
}

uint32_t StageWords::Colour() {
    const std::string text = Text();
    uint32_t colour = 0;
    const char* end = text.data() + text.size();
    if (text.size() != 7 || text[0] != '#' || std::from_chars(text.data() + 1, end, colour, 16).ptr != end)
        throw StageFailure{text + " is no colour"};
    return colour;
}

// An origin holds for the rest of the line: a window's title or the word "page" counts for the
// places after it too, until another is named. If the content of a window starts at 60, 80, its
// title with 10 20 gives 70, 100, and a following 30 40 gives 90, 120. The word "page" is
// understood only where placeOnPage is set.
std::pair<double, double> StageWords::Place() {
    onPage_ |= placeOnPage && Take("page");
    if (NextIsQuoted()) {
        onPage_ = false;
        const std::string title = Text();
        const WindowRef window = FindWindowTitled(title);
        if (!window) throw StageFailure{"no window \"" + title + "\""};
        Rect content;
        GetWindowBounds(window, kWindowContentRgn, &content);
        left_ = content.left;
        top_ = content.top;
    }
    const double x = Number();
    const double y = Number();
    return onPage_ ? placeOnPage(x, y) : std::pair(left_ + x, top_ + y);
}

// --- Verbs

struct StageVerbs {
    static void Move(Stage& stage, StageWords& words) {
        const auto [x, y] = words.Place();
        stage.MovePointer(x, y);
    }

    // A move on the spot tells the program that the modifiers are up. If none were held, no input
    // is sent.
    static void ReleaseModifiers(Stage& stage) {
        if (std::exchange(stage.modifiers_, 0)) stage.MovePointer(stage.x_, stage.y_);
    }

    // Reads its words before anything moves, then moves the pointer at once and queues the rest.
    // Press and release are steps of their own, so the program gets to run in between. The
    // modifiers stay in modifiers_ until the last of these steps.
    static void Click(Stage& stage, StageWords& words) {
        const bool second = words.Take("right"), twice = words.Take("twice");
        const auto [x, y] = words.Place();
        stage.modifiers_ = TakeModifiers(words);
        stage.MovePointer(x, y);
        for (int i = 0; i <= twice; ++i) {
            stage.Then([=](Stage& now) { now.PressButton(true, second ? 2 : 1); }, kMoveRest);
            stage.Then([=](Stage& now) { now.PressButton(false, second ? 2 : 1); }, kMoveRest);
        }
        stage.Then(ReleaseModifiers, 0);
    }

    static uint8_t Button(StageWords& words) { return words.Take("right") ? 2 : words.Take("middle") ? 3 : 1; }

    // In small steps from where the pointer is.
    static void GoTo(Stage& stage, std::pair<double, double> from, std::pair<double, double> to) {
        const auto [fromX, fromY] = from;
        const auto [toX, toY] = to;
        // A way of 30 across and 40 down is 50 pixels long and makes 8 parts of 6.25 each. The
        // minimum of 1 still sends a move when both places are the same.
        const int parts = std::max(1, static_cast<int>(std::hypot(toX - fromX, toY - fromY) / kDragStep));
        for (int part = 1; part <= parts; ++part) {
            const double share = double(part) / parts;
            const double x = fromX + (toX - fromX) * share, y = fromY + (toY - fromY) * share;
            stage.Then([=](Stage& now) { now.MovePointer(x, y); }, kMoveRest);
        }
    }

    // Leaves the button and the modifiers down for the lines that follow, such as "go"; "release"
    // ends both.
    static void Press(Stage& stage, StageWords& words) {
        const uint8_t button = Button(words);
        const auto [x, y] = words.Place();
        stage.modifiers_ = TakeModifiers(words);
        stage.MovePointer(x, y);
        stage.Then([=](Stage& now) { now.PressButton(true, button); }, kMoveRest);
    }
    static void Go(Stage& stage, StageWords& words) { GoTo(stage, {stage.x_, stage.y_}, words.Place()); }
    static void Release(Stage& stage, StageWords& words) {
        stage.PressButton(false, Button(words));
        stage.Then(ReleaseModifiers, 0);
    }

    // The optional number is how many pixels a pen slips sideways between the press and the
    // release of a click; PressButton applies it.
    static void Hand(Stage& stage, StageWords& words) {
        stage.pen_.reset();
        if (words.Take("mouse")) return;
        const bool eraser = words.Take("eraser");
        if (!eraser && !words.Take("pen")) throw StageFailure{"a hand holds a pen or a mouse"};
        stage.pen_ = PenOf(eraser ? HostPen::End::eraser : HostPen::End::pen);
        stage.slip_ = words.NextIsNumber() ? words.Number() : 0;
    }

    static void Drag(Stage& stage, StageWords& words) {
        const uint8_t button = Button(words);
        // All places are worked out before the button goes down, so they refer to where the
        // windows are then, even if the drag moves one. A further place that begins with a number
        // may do without "to"; one that begins with a title needs it.
        std::vector<std::pair<double, double>> places{words.Place()};
        while (words.Take("to") || words.NextIsNumber())
            places.push_back(words.Place());
        stage.modifiers_ = TakeModifiers(words);
        stage.MovePointer(places[0].first, places[0].second);
        stage.Then([=](Stage& now) { now.PressButton(true, button); }, kMoveRest);
        for (size_t i = 1; i < places.size(); ++i)
            GoTo(stage, places[i - 1], places[i]);
        stage.Then([=](Stage& now) { now.PressButton(false, button); }, kMoveRest);
        stage.Then(ReleaseModifiers, 0);
    }

    static HostPen PenOf(HostPen::End end) {
        return {.end = end, .id = 8 + static_cast<uint64_t>(end), .capabilities = 0x1400};
    }

    // Places with a pressure each, in samples of 5 ms as a pen sends them. The hand swings through the places.
    static void Pen(Stage& stage, StageWords& words) {
        struct Sample {
            double x, y, pressure;
        };
        std::vector<Sample> corners;
        const HostPen::End end = words.Take("eraser") ? HostPen::End::eraser : HostPen::End::pen;
        while (words.NextIsPlace()) {
            const auto [x, y] = words.Place();
            corners.push_back({x, y, words.Number()});
        }
        if (corners.size() < 2) throw StageFailure{"a pen stroke needs two places with their pressure"};
        HostInput input;
        HostPen pen = PenOf(end);
        if (words.Take("tilt")) {
            pen.tiltX = words.Number();
            pen.tiltY = words.Number();
        }
        // Makes the action for one sample. Each action holds its own copy of the input and the
        // pen, as it runs after Pen has returned. It takes x_ and y_ along, so that a later "go"
        // starts where the stroke ended.
        const auto play = [=](HostInput::Kind kind, Sample sample) {
            return [=](Stage& now) mutable {
                input.kind = kind;
                input.x = now.x_ = sample.x;
                input.y = now.y_ = sample.y;
                input.button = kind == HostInput::Kind::pointerMove ? 0 : 1;
                pen.pressure = sample.pressure;
                input.pen = pen;
                now.Play(input);
            };
        };
        using Kind = HostInput::Kind;
        stage.Then(play(Kind::penEnter, corners[0]));
        stage.Then(play(Kind::pointerMove, {corners[0].x, corners[0].y, 0}), kMoveRest);
        stage.Then(play(Kind::pointerDown, corners[0]), kMoveRest);
        for (size_t i = 1; i < corners.size(); ++i) {
            const Sample from = corners[i - 1], to = corners[i];
            // At either end of the stroke a neighbour is missing, and the end corner is used
            // twice. This also keeps i - 2 from running below zero when i is 1.
            const Sample before = corners[i > 1 ? i - 2 : 0], after = corners[std::min(i + 1, corners.size() - 1)];
            const int parts = std::max(1, static_cast<int>(std::hypot(to.x - from.x, to.y - from.y) / kDragStep));
            for (int part = 1; part <= parts; ++part) {
                const double t = double(part) / parts;
                // A Catmull-Rom curve from b to c, with a and d shaping its direction at the ends.
                // It passes through the places themselves: t = 0 gives b and t = 1 gives c. For 0,
                // 0, 60, 60 the middle, t = 0.5, is 30. The pressure goes in a straight line
                // instead.
                const auto swing = [t](double a, double b, double c, double d) {
                    return b + t / 2 * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
                };
                stage.Then(play(Kind::pointerMove,
                                {swing(before.x, from.x, to.x, after.x), swing(before.y, from.y, to.y, after.y),
                                 from.pressure + (to.pressure - from.pressure) * t}),
                           kMoveRest);
            }
        }
        stage.Then(play(Kind::pointerUp, {corners.back().x, corners.back().y, 0}), kMoveRest);
        stage.Then(play(Kind::penLeave, corners.back()), kMoveRest);
    }

    static void Wheel(Stage& stage, StageWords& words) {
        const auto [x, y] = words.Place();
        HostInput input;
        input.kind = HostInput::Kind::wheel;
        input.x = stage.x_ = x;
        input.y = stage.y_ = y;
        input.wheelY = words.Number();
        input.modifiers = TakeModifiers(words);
        stage.Play(input);
    }

    static void Key(Stage& stage, StageWords& words) {
        const ClassicKey key = KeyOf(words.Text());
        stage.PressKey(key.text, key.code, TakeModifiers(words));
        // Words are left here only if this key had no modifiers, since "with" reads to the end of
        // the line. So in "key a and b with shift" only b has shift.
        if (words.Take("and")) Key(stage, words);
    }

    static void Type(Stage& stage, StageWords& words) {
        const std::string text = words.Text();
        for (size_t i = 0; i < text.size();) {
            size_t end = i + 1;
            while (end < text.size() && (text[end] & 0xC0) == 0x80)
                ++end; // the rest of a UTF-8 letter
            const ClassicKey key = KeyOf(text.substr(i, end - i));
            stage.Then([key](Stage& now) { now.PressKey(key.text, key.code); }, kMoveRest);
            i = end;
        }
    }

    // A held key takes several lines: "hold a" presses it, "hold a on" repeats it and "hold a up"
    // lets it go.
    static void Hold(Stage& stage, StageWords& words) {
        HostInput input;
        input.kind = HostInput::Kind::keyDown;
        const ClassicKey key = KeyOf(words.Text());
        input.keyCode = key.code;
        input.text = key.text;
        if (words.Take("on")) input.kind = HostInput::Kind::keyRepeat;
        if (words.Take("up")) input.kind = HostInput::Kind::keyUp;
        input.modifiers = TakeModifiers(words);
        stage.Play(input);
    }

    static void Wait(Stage& stage, StageWords& words) {
        // The action is empty because the time is spent before it: Idle lets a step's rest pass
        // and only then runs it.
        stage.Then([](Stage&) {}, words.Number());
    }

    static void Size(Stage& stage, StageWords& words) {
        const double width = words.Number();
        stage.host_->Resize(static_cast<int>(width), static_cast<int>(words.Number()));
    }

    // The user comes back from the desktop's settings.
    static void Look(Stage& stage, StageWords& words) {
        // Dark unless the line says "light".
        stage.host_->SetDark(words.Take("dark") || !words.Take("light"));
        Tell(stage, HostInput::Kind::deactivate);
        Tell(stage, HostInput::Kind::activate);
    }
    static void Tell(Stage& stage, HostInput::Kind kind) {
        HostInput input;
        input.kind = kind;
        stage.Play(input);
    }

    static void Gap(Stage& stage, StageWords& words) { stage.host_->SetMonitorsMeet(static_cast<int>(words.Number())); }

    static void Open(Stage& stage, StageWords& words) { HandOver(stage, words, HostInput::Kind::filesOpened); }
    // From another program's window, which is in front until the button is let go.
    static void Drop(Stage& stage, StageWords& words) {
        Tell(stage, HostInput::Kind::deactivate);
        HandOver(stage, words, HostInput::Kind::filesDropped);
        Tell(stage, HostInput::Kind::activate);
    }
    // Sends one file, or none when the line ends here. A name is sought from the working directory
    // first and then beside the scenario. After "missing" the file needn't exist.
    static void HandOver(Stage& stage, StageWords& words, HostInput::Kind kind) {
        HostInput input;
        input.kind = kind;
        if (words.AtEnd()) return stage.Play(input);
        const bool missing = words.Take("missing");
        const std::string name = words.Text();
        const auto beside = std::filesystem::path(stage.file_).parent_path() / name;
        const auto path = std::filesystem::exists(name) ? std::filesystem::path(name) : beside;
        if (!missing && !std::filesystem::exists(path)) throw StageFailure{"no file " + name};
        input.files = {std::filesystem::absolute(path).string()};
        if (kind == HostInput::Kind::filesDropped) std::tie(input.x, input.y) = words.Place();
        stage.Play(input);
    }

    static void Picture(Stage& stage, StageWords& words) { WriteScreen(*stage.host_, words.Text() + ".png"); }

    static void Remember(Stage& stage, StageWords& words) {
        PresentScreen();
        stage.remembered_[words.Text()] = stage.host_->Picture();
    }

    static void Late(Stage& stage, StageWords& words) { stage.late_ = static_cast<int>(words.Number()); }
    static void Tolerate(Stage& stage, StageWords&) { stage.tolerant_ = true; }

    static void Quit(Stage& stage, StageWords&) {
        HostInput input;
        input.kind = HostInput::Kind::closeRequest;
        stage.Play(input);
    }

    // With "no" in front a check is turned round. What was found is compared with no, and the two
    // being equal is the failure: a window that is there and shouldn't be, or one that should be
    // and isn't.
    static void Expect(Stage& stage, StageWords& words) {
        const bool no = words.Take("no");
        if (words.Take("window")) {
            const std::string title = words.Text();
            if ((FindWindowTitled(title) != nullptr) == no)
                throw StageFailure{(no ? "there is a window \"" : "there is no window \"") + title + "\""};
        } else if (words.Take("front")) {
            const std::string title = words.Text();
            const WindowRef front = FrontNonFloatingWindow();
            const std::string found = front ? WindowTitle(front) : "";
            if ((found == title) == no) throw StageFailure{"the window in front is \"" + found + "\""};
        } else if (words.Take("pixel")) {
            ExpectPixel(stage, words, no);
        } else if (words.Take("change")) {
            ExpectChange(stage, words, no);
        } else if (words.Take("file")) {
            const std::string name = words.Text();
            if (std::filesystem::exists(name) == no)
                throw StageFailure{"file " + name + (no ? " exists" : " is missing")};
        } else {
            throw StageFailure{"can't expect " + words.Text()};
        }
    }

    static void ExpectPixel(Stage& stage, StageWords& words, bool no) {
        const auto [x, y] = words.Place();
        const uint32_t wanted = words.Colour();
        const int within = words.Take("within") ? static_cast<int>(words.Number()) : 0;
        PresentScreen();
        if (x < 0 || y < 0 || x >= stage.host_->Width() || y >= stage.host_->Height())
            throw StageFailure{"the pixel is outside of the screen"};
        const uint32_t found = stage.host_->Picture()[size_t(y) * stage.host_->Width() + size_t(x)] & 0xFFFFFF;
        // The channel that is furthest off decides: #fa0000 against #ff0000 differs by 5 and
        // passes with "within 5".
        int difference = 0;
        for (const int shift : {0, 8, 16})
            difference = std::max(difference, std::abs(int(found >> shift & 255) - int(wanted >> shift & 255)));
        if ((difference <= within) != no) return;
        char colour[8];
        std::snprintf(colour, sizeof colour, "#%06x", found);
        throw StageFailure{std::string("the pixel is ") + colour};
    }

    // "expect change since NAME [in X Y WIDTH HEIGHT]"
    static void ExpectChange(Stage& stage, StageWords& words, bool no) {
        words.Take("since");
        const std::string name = words.Text();
        double left = 0, top = 0, width = stage.host_->Width(), height = stage.host_->Height();
        if (words.Take("in")) {
            std::tie(left, top) = words.Place();
            width = words.Number();
            height = words.Number();
        }
        PresentScreen();
        // An unknown name makes a new, empty picture here, which the comparison of sizes below
        // turns into a failure.
        const auto& before = stage.remembered_[name];
        const auto& now = stage.host_->Picture();
        if (before.size() != now.size()) throw StageFailure{"nothing of this size was remembered as " + name};
        bool changed = false;
        constexpr uint32_t kColour = 0xFFFFFF; // whatever lies in the top byte isn't seen
        for (int y = int(top); y < std::min<int>(top + height, stage.host_->Height()); ++y)
            for (int x = int(left); x < std::min<int>(left + width, stage.host_->Width()); ++x) {
                const size_t i = size_t(y) * stage.host_->Width() + x;
                changed |= ((before[i] ^ now[i]) & kColour) != 0;
            }
        if (changed == no) throw StageFailure{changed ? "the screen has changed" : "nothing has changed"};
    }
};

namespace {

constexpr NamedVerb verbs[] = {
    {"move", StageVerbs::Move},       {"click", StageVerbs::Click},       {"drag", StageVerbs::Drag},
    {"pen", StageVerbs::Pen},         {"wheel", StageVerbs::Wheel},       {"key", StageVerbs::Key},
    {"type", StageVerbs::Type},       {"hold", StageVerbs::Hold},         {"wait", StageVerbs::Wait},
    {"size", StageVerbs::Size},       {"open", StageVerbs::Open},         {"drop", StageVerbs::Drop},
    {"picture", StageVerbs::Picture}, {"remember", StageVerbs::Remember}, {"expect", StageVerbs::Expect},
    {"look", StageVerbs::Look},       {"quit", StageVerbs::Quit},         {"tolerant", StageVerbs::Tolerate},
    {"late", StageVerbs::Late},       {"press", StageVerbs::Press},       {"go", StageVerbs::Go},
    {"release", StageVerbs::Release}, {"hand", StageVerbs::Hand},         {"gap", StageVerbs::Gap},
};

} // namespace

// --- The run

std::vector<StageLine> ReadScenario(const std::string& name) {
    std::ifstream file(name);
    if (!file) throw StageFailure{"can't read " + name};
    std::vector<StageLine> lines;
    // Empty lines are kept, so that the lines so far plus 1 give the line's number in the file,
    // for the reports.
    for (std::string text; std::getline(file, text);)
        lines.push_back({name + ":" + std::to_string(lines.size() + 1), text});
    return lines;
}

Stage::Stage(const std::string& scenarioFile, const std::vector<StageLine>& lines, std::span<const NamedVerb> own)
    : file_(scenarioFile), own_(own) {
    for (const StageLine& line : lines)
        AddLine(line);
}

void Stage::AddLine(const StageLine& source) {
    const std::string line = source.where + ": " + source.text;
    StageWords words(line, SplitWords(source.text));
    if (words.AtEnd()) return;
    const std::string verb = words.Text();
    // Settings rather than steps: "camera" and "screen" hold from the start wherever they stand,
    // since RunStage makes the host only after the lines are read.
    if (verb == "camera") {
        hasCamera_ = true;
        return;
    }
    if (verb == "screen") {
        screenWidth_ = static_cast<int>(words.Number());
        screenHeight_ = static_cast<int>(words.Number());
        return;
    }
    // The last match stays: the verbs above hide a menu or dialog verb of the same word, and the
    // caller's own table hides both.
    StageVerb run = FindMenuOrDialogVerb(verb);
    for (const std::span<const NamedVerb> table : {std::span<const NamedVerb>(verbs), own_})
        for (const NamedVerb& known : table)
            if (verb == known.word) run = known.run;
    if (!run) throw StageFailure{line + "\n  unknown verb " + verb};
    // The step owns a copy of the words, already past the verb, and is mutable because reading
    // moves them on. Titles, places and files are thus looked up when the step runs, not before.
    steps_.push_back({line, kRest, [run, words](Stage& stage) mutable { run(stage, words); }});
}

// Keeps a bare pointer to a host that the program will own, and gives that host a call back into
// this stage. So the stage has to outlive the program's run, and host_ is good only while the
// program keeps its host.
void Stage::Attach(MemoryHost& host) {
    host_ = &host;
    if (hasCamera_) host.SetCamera({320, 240, std::vector<uint32_t>(320 * 240, 0xF08020)});
    host.idle = [this](double seconds) { return Idle(seconds); };
}

// Puts a step ahead of the scenario's remaining lines but behind those the running step has
// already added: with B waiting, adding P and then R gives P, R, B. added_ counts them and starts
// at 0 for each step. The new step bears the running line, for reports and for Idle to see what
// belongs together.
void Stage::Then(Action action, double rest) {
    steps_.insert(steps_.begin() + static_cast<ptrdiff_t>(added_++), {line_, rest, std::move(action)});
}

// While work runs, Idle plays no steps but adds up the time waited. After a minute it calls asked,
// which may be null, and if that returns, the run fails.
void Stage::Unattended(const std::function<void()>& work, void (*asked)()) {
    // The destructor brings the steps back even when work leaves by an exception, and clears the
    // time waited so that the next step gets its full rest.
    struct Attended {
        Stage& stage;
        ~Attended() {
            stage.unattended_ = false;
            stage.rested_ = 0;
        }
    } const afterwards{*this};
    unattended_ = true;
    asked_ = asked;
    work();
}

void Stage::MovePointer(double x, double y) {
    HostInput input;
    input.kind = HostInput::Kind::pointerMove;
    input.x = x_ = x;
    input.y = y_ = y;
    input.modifiers = modifiers_;
    PlayByHand(input);
}

// A pen that slips does so to and fro, so that the next click lies as far from this one.
void Stage::PressButton(bool down, uint8_t button) {
    // A release counts as a click if the pointer is still where it was pressed. With a slip of 3 a
    // pen goes down at 100 and lifts at 103; the second press of a double click goes down at 103
    // and lifts at 100.
    if (down) pressedAt_ = {x_, y_};
    const bool isClick = !down && pressedAt_ == std::pair(x_, y_);
    if (pen_ && isClick) MovePointer(x_ + std::exchange(slip_, -slip_), y_);
    HostInput input;
    input.kind = down ? HostInput::Kind::pointerDown : HostInput::Kind::pointerUp;
    input.x = x_;
    input.y = y_;
    input.button = button;
    input.modifiers = modifiers_;
    // Changed only here, so that the slip above still has the pressure of a pen that is down.
    isPressed_ = down;
    PlayByHand(input);
}

void Stage::PlayByHand(HostInput input) {
    input.pen = pen_;
    if (pen_) input.pen->pressure = isPressed_;
    Play(std::move(input));
}

void Stage::PressKey(const std::string& text, uint8_t code, uint16_t modifiers) {
    HostInput input;
    input.text = text;
    input.keyCode = code;
    input.modifiers = modifiers;
    input.kind = HostInput::Kind::keyDown;
    Play(input);
    input.kind = HostInput::Kind::keyUp;
    // The key's own modifiers are let go with it, while those held by a pressed button's line
    // remain.
    input.modifiers = modifiers_;
    Play(input);
}

// The program may be in the middle of anything: it is left where it is.
void Stage::Fail(const std::string& reason) {
    std::cerr << line_ << "\n  " << reason << '\n';
    try {
        WriteScreen(*host_, "failure.png");
        std::cerr << "  The screen is in failure.png.\n";
    } catch (const std::bad_alloc&) { // which the program would outlive, without an end
    }
    // _Exit runs no destructors and need not flush any stream, so the report has to be out before.
    std::cerr.flush();
    std::_Exit(1);
}

// What the line has begun, like a pressed button, still comes to its end.
void Stage::Skip(const StageFailure& failure) {
    std::cerr << line_ << "\n  skipped: " << failure.reason << '\n';
    // Each menu left open gets its own Escape. These go in front of what the failed line still has
    // queued, since RunNextStep has set added_ to 0.
    for (int open = failure.leavesMenusOpen; open > 0; --open)
        Then([](Stage& now) { now.PressKey("\x1B", kEscapeKey); });
}

// The program is about to wait. It gets its rest first, so that timers and idle work keep up with the user; a loop that
// follows the pointer needs none.
double Stage::Idle(double seconds) {
    if (unattended_) {
        rested_ += seconds;
        if (rested_ >= kUserWait && asked_) asked_();
        if (rested_ >= kUserWait) Fail("the program waits for an answer");
        return seconds;
    }
    const double rest = steps_.empty() ? kPatience : steps_.front().rest;
    // A loop that waits a minute or more waits for the user, not for a timer. A rest longer than
    // kRest, as "wait" can ask for, is kept even there.
    const bool follows = seconds >= kUserWait && rest <= kRest;
    if (rested_ < rest && !follows) {
        // No more than the program asked to wait. The extra millisecond carries rested_ past the
        // rest, so that rounding can't leave it just short: with a rest of 0.005 and a wait of
        // 0.5, this call passes 0.006 and the next one runs the step.
        const double pass = std::min(seconds, rest - rested_ + 0.001);
        rested_ += pass;
        return pass;
    }
    rested_ = 0;
    if (steps_.empty()) Fail("the scenario is over, but the program does not quit");
    // With late_ below 0, one step is run per wait. After "late 2" the next two lines run without
    // a wait between them, along with the steps they add, which bear the same line and aren't
    // counted. late_ goes from 2 to 1 to 0, and the test that finds 0 leaves it at -1, which ends
    // the rush.
    do
        RunNextStep();
    while (!steps_.empty() && late_ >= 0 && (steps_.front().line == line_ || late_-- > 0));
    // The end of the scenario asks the program to close. If it still waits once kPatience has
    // passed, the next call fails.
    if (steps_.empty()) {
        HostInput quit;
        quit.kind = HostInput::Kind::closeRequest;
        Play(quit);
    }
    return 0;
}

void Stage::RunNextStep() {
    // Taken out of the queue before it runs, as the action may add steps at the front and other
    // steps may run within it.
    const Step step = std::move(steps_.front());
    steps_.pop_front();
    line_ = step.line;
    added_ = 0;
    try {
        step.action(*this);
    } catch (const StageFailure& failure) {
        line_ = step.line; // others may have run within it
        added_ = 0;
        if (!tolerant_) Fail(failure.reason);
        Skip(failure);
    }
}

int RunStage(const std::string& scenarioFile, const std::function<int(std::unique_ptr<Host>)>& program,
             std::span<const NamedVerb> verbs, const std::function<std::vector<StageLine>(const std::string&)>& read) {
    std::setlocale(LC_ALL, ""); // as the window library does
    try {
        // The stage comes before the host, as the size of the screen is in the scenario.
        Stage stage(scenarioFile, read(scenarioFile), verbs);
        auto host = std::make_unique<MemoryHost>(stage.ScreenWidth(), stage.ScreenHeight());
        stage.Attach(*host);
        // A step that fails during this call ends the process in Fail, unless the scenario is
        // tolerant. What is caught below is a scenario that can't be read, or a program that quits
        // early or with an error.
        const int result = program(std::move(host));
        if (!stage.Done()) throw StageFailure{"the program has quit before the scenario was over"};
        if (result) throw StageFailure{"the program has ended with " + std::to_string(result)};
        return 0;
    } catch (const StageFailure& failure) {
        std::cerr << failure.reason << '\n';
        return 1;
    }
}
