/*
 * Shows one window at start whose picture lies over four paintings taken from the JPG files of the
 * welcome pages. ShowSplash makes the window, and its constructor reads the layout, settles which
 * paintings to use and loads them before DoDialog puts it on the screen. The layout fills source
 * and slots through ProcessXML, so the choice of paintings has to come after Load. pSplash owns
 * the window and is null while none is open.
 */
#include "Source/Shell/Welcome/SplashScreen.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Shell/Welcome/BrandedWindow.h"
#include "Source/Workspaces/ContentsManager.h"

#include <random>

int16_t gRandomGloryIndex = 0;

namespace {

// Four paintings show through clear parts of its picture.
class CSplashScreen : public CBrandedWindow {
public:
    CSplashScreen() {
        // Called from this class's constructor, where slots exist and virtual calls reach the
        // ProcessXML below; from the base constructor neither would hold.
        Load(ShippedFile("Splash Screen") + "/Default/", "splash.layout", "splash.png");
        const std::vector<std::string> shots = files_in(GetHTMLPath() + "images/GloryShots", "JPG");
        const auto missing = [&](const Slot& slot) { return slot.index >= shots.size(); };
        // The first launch shows the layout's own choice if all four indices exist. With 8 files
        // and the indices 0, 1, 2 and 9, all four are drawn anew. With fewer than four files no
        // painting is loaded and gRandomGloryIndex stays as it was.
        if ((!IsFirstLaunch() || std::ranges::any_of(slots, missing)) && !ChooseAtRandom(shots.size())) return;
        gRandomGloryIndex = static_cast<int16_t>(slots[0].index);
        for (Slot& slot : slots)
            slot.image = NativePicture::Load(TQzStringUTF8::FromUTF8(shots[slot.index]));
    }

private:
    struct Slot {
        CGRect place{};
        size_t index = 0;
        std::unique_ptr<NativePicture> image;
    };

    // Any failure to find the settings file in the user's folder counts as a first launch.
    static bool IsFirstLaunch() {
        const FSRef user = ContentsManager::GetInstance()->GetFSRef(ContentDomain::User);
        FSRef settings;
        return FSMakeFSRefChild(&user, PStr(ContentsManager::DefaultFileName(ContentType::Settings)), &settings) !=
               noErr;
    }

    bool ChooseAtRandom(size_t count) {
        if (count < slots.size()) return false;
        // Shuffling the whole list keeps the four different from each other: 4, 0, 5, 2, 1, 3
        // gives the slots 4, 0, 5 and 2.
        std::vector<size_t> all(count);
        std::iota(all.begin(), all.end(), 0);
        std::ranges::shuffle(all, std::random_device());
        for (size_t i = 0; i < slots.size(); ++i)
            slots[i].index = all[i];
        return true;
    }

    static CGRect AreaOf(const Node& node) {
        const auto number = [&](const char* name) { return std::atof(node.attributes[name].c_str()); };
        return CGRectMake(number("x"), number("y"), number("width"), number("height"));
    }

    void ProcessXML(const Node& root) override {
        CBrandedWindow::ProcessXML(root);
        const Node* shots = ForPlatform(root, "gloryshots");
        if (!shots) return;
        if (const Node* part = shots->children.firstOf("source")) source = AreaOf(*part);
        const Node* node = shots->children.firstOf("destination");
        // Reads four destinations at most. A negative order turns into a huge size_t and is
        // skipped like one above 3; of two with the same order the later stays.
        for (size_t read = 0; node && read < slots.size(); ++read, node = shots->children.nextOf("destination"))
            if (const auto order = static_cast<size_t>(Number(*node, "order")); order < slots.size())
                slots[order] = {AreaOf(*node), static_cast<size_t>(Number(*node, "index"))};
    }

    void DrawWindowBackground(CGContextRef context) override {
        // The paintings go first, because the picture drawn after them covers all but its clear
        // parts.
        for (const Slot& slot : slots)
            if (slot.image) DrawScaledSubimage(context, *slot.image, slot.place);
        CBrandedWindow::DrawWindowBackground(context);
    }

    void DrawScaledSubimage(CGContextRef context, const NativePicture& image, const CGRect& to) const {
        CGRect whole = CGRectMake(0, 0, image.getWidth(), image.getHeight());
        if (source.size.width > 0 && source.size.height > 0) {
            const CGFloat sx = to.size.width / source.size.width, sy = to.size.height / source.size.height;
            // Places the whole image so that its source part falls exactly on the target. A source
            // of 100 by 50 at (10, 20) and a target of 50 by 25 at (200, 100) give a scale of 0.5
            // and an origin of (195, 90); the clip cuts off the rest.
            whole = CGRectMake(to.origin.x - source.origin.x * sx, to.origin.y - source.origin.y * sy,
                               whole.size.width * sx, whole.size.height * sy);
        }
        CGContextSaveGState(context);
        CGContextClipToRect(context, to);
        CGContextDrawImage(context, whole, image.GetPicture());
        CGContextRestoreGState(context);
    }

    CGRect source{};
    std::array<Slot, 4> slots;
};

CSplashScreen* pSplash = nullptr;

} // namespace

void ShowSplash() {
    if (pSplash) return;
    pSplash = new CSplashScreen;
    // Without its picture the window is given up at once, so later calls of set_splash_screen_info
    // find null and do nothing.
    if (!pSplash->DoDialog(true)) DisposeSplash();
}

void set_splash_screen_info(const unsigned char* line1, const unsigned char* line2) {
    if (pSplash) pSplash->SetInfo(line1, line2);
}

// The pointer is cleared before the destructor runs, so nothing can reach a half-destroyed window
// through it.
void DisposeSplash() { delete std::exchange(pSplash, nullptr); }
