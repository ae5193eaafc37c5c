// Runs a whole program on a screen in memory, from a scenario text. README.md lists the verbs.
#pragma once

#include "Platform/Host/Memory.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

class Stage;
class StageWords;
using StageVerb = void (*)(Stage&, StageWords&);
struct NamedVerb {
    const char* word;
    StageVerb run;
};

struct StageLine {
    std::string where; // for the report of a failure
    std::string text;
};
std::vector<StageLine> ReadScenario(const std::string& file);

// The program gets the host and returns when it quits; it may bring verbs of its own. Pictures go to the current
// folder. 0 when all went well; the first thing that does not is told with its line, together with a picture of the
// screen.
int RunStage(const std::string& scenarioFile, const std::function<int(std::unique_ptr<Host>)>& program,
             std::span<const NamedVerb> verbs = {},
             const std::function<std::vector<StageLine>(const std::string&)>& read = ReadScenario);

// The words of one line of a scenario, taken one after the other.
class StageWords {
public:
    struct Word {
        std::string text;
        bool quoted = false;
    };
    StageWords(std::string line, std::vector<Word> words) : line_(std::move(line)), words_(std::move(words)) {}

    const std::string& Line() const { return line_; }
    bool AtEnd() const { return next_ == words_.size(); }
    bool NextIsQuoted() const { return !AtEnd() && words_[next_].quoted; }
    bool NextIsNumber() const;
    bool NextIsPlace() const;
    bool Take(const std::string& word); // when it comes next
    std::string Text();
    double Number();
    uint32_t Colour(); // "#rrggbb"
    // "120 40", or with a window's title before it a place in its content; the title holds for the places that follow.
    std::pair<double, double> Place();
    // Set by a program that has pages: where on the screen a place is that stands behind the word "page".
    static inline std::pair<double, double> (*placeOnPage)(double x, double y) = nullptr;

private:
    bool onPage_ = false;
    double left_ = 0, top_ = 0;
    std::string line_;
    std::vector<Word> words_;
    size_t next_ = 0;
};

// A thing that can't be done or is not as expected; the stage tells it and ends the run, or skips the line when it is
// tolerant.
struct StageFailure {
    std::string reason;
    int leavesMenusOpen = 0; // with its submenus
};

class Stage {
public:
    Stage(const std::string& scenarioFile, const std::vector<StageLine>& lines, std::span<const NamedVerb> own);

    int ScreenWidth() const { return screenWidth_; }
    int ScreenHeight() const { return screenHeight_; }
    void Attach(MemoryHost& host);
    bool Done() const { return steps_.empty(); }

    // For verbs. Steps that a verb adds run before the next line; each waits until the program has been at rest for
    // `rest` seconds.
    using Action = std::function<void(Stage&)>;
    void Then(Action action, double rest = kRest);
    // For a verb that calls into the program: no steps run meanwhile, and a question to the user is a failure,
    // unless `asked` ends the process first.
    void Unattended(const std::function<void()>& work, void (*asked)() = nullptr);
    void Play(HostInput input) { host_->Play(std::move(input)); }
    void MovePointer(double x, double y);
    void PressButton(bool down, uint8_t button = 1);
    void PressKey(const std::string& text, uint8_t code, uint16_t modifiers = 0);
    const std::string& ScenarioFile() const { return file_; }
    MemoryHost& Desktop() { return *host_; }

    static constexpr double kRest = 0.1;

private:
    struct Step {
        std::string line;
        double rest = kRest;
        Action action;
    };
    double Idle(double seconds);
    void RunNextStep();
    [[noreturn]] void Fail(const std::string& reason);
    void Skip(const StageFailure& failure);
    void AddLine(const StageLine& source);

    int screenWidth_ = 1440, screenHeight_ = 900;
    std::string file_;
    std::span<const NamedVerb> own_;
    MemoryHost* host_ = nullptr;
    bool hasCamera_ = false;
    std::deque<Step> steps_;
    size_t added_ = 0; // steps that the running one has added
    std::string line_; // of the running one
    double rested_ = 0;
    double quitting_ = 0;
    bool tolerant_ = false;
    int late_ = -1; // lines that still begin before the program looks; below 0: it looks after each step
    bool unattended_ = false;
    void (*asked_)() = nullptr;
    double x_ = 0, y_ = 0;
    uint16_t modifiers_ = 0;
    void PlayByHand(HostInput input);
    std::optional<HostPen> pen_; // in place of the mouse
    double slip_ = 0;            // of its tip in each click, in pixels
    std::pair<double, double> pressedAt_;
    bool isPressed_ = false;

    friend struct StageVerbs;
    std::map<std::string, std::vector<uint32_t>> remembered_;
};

// Verbs of menus and dialogs; null for other words.
StageVerb FindMenuOrDialogVerb(const std::string& word);
// In a menu that is open, with its first item chosen.
void ChooseInOpenMenu(Stage& stage, struct Menu* menu, const std::string& title);
