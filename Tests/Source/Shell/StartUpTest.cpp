#include "Source/Shell/StartUp.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Host/Memory.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Tests/Basics/TestFolder.h"

namespace {

class StartUp : public FolderTest {
protected:
    void SetUp() override {
        setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
        setenv("XDG_DATA_HOME", folder.c_str(), 1);
    }
    void TearDown() override {
        unsetenv("XDG_CONFIG_HOME");
        unsetenv("XDG_DATA_HOME");
    }

    // Alerts that were told to the log instead of the user.
    std::string Messages() const {
        std::string all;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
            if (entry.path().filename() == "alert_log.txt") all += TextIn(entry.path());
        return all;
    }

    // Starts the program with one step failing, on a desktop that is left as soon as the program waits for it. Tells
    // whether it ended there, with the right message.
    bool EndsWithout(size_t failing) const {
        const std::span<const StartUpStep> real = StartUpSteps();
        std::vector<StartUpStep> steps(real.begin(), real.end());
        steps[failing].run = [] { return false; };
        NoAlerts = true;
        auto desktop = std::make_unique<MemoryHost>();
        desktop->Leave();
        if (RunUmbrane(std::move(desktop), steps) == 0) return false;
        const int16_t message = steps[failing].message;
        if (!message) return Messages().find("9876") != std::string::npos;
        Str255 text;
        GetIndString(text, 9876, message);
        return text[0] && Messages().find(p2string(text)) != std::string::npos;
    }
};

} // namespace

// Each start is a process of its own, as in life.
TEST_F(StartUp, EndsTheProgramWhenAnyStepFails) {
    for (size_t i = 0; i < StartUpSteps().size(); ++i) {
        SCOPED_TRACE(StartUpSteps()[i].name);
        EXPECT_EXIT(exit(EndsWithout(i) ? 0 : 1), testing::ExitedWithCode(0), "");
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
    }
}
