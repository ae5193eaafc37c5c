// Colour management: showing documents as another device would, and converting pictures between the spaces of devices.
// Pixels are 0x..RRGGBB, or cyan, magenta, yellow and black from the top byte.
#pragma once

#include "Platform/Drawing/QuickDraw.h"
#include "Source/Colour/ManagementStyles.h"

#include <memory>
#include <span>
#include <vector>

enum class CMMResult : uint8_t {
    done,
    not_available, // there is no engine, or the current style does not provide for it
    failed,
};
// What pictures are made of, by the number of their channels.
enum class CMMSpace : uint8_t { none = 0, rgb = 3, cmyk = 4 };

// A colour engine; this one can do nothing. Unless a result says done, the destination is as it was. Source and
// destination may be the same where their pixels are of one size.
class IUmbraneCML {
public:
    virtual ~IUmbraneCML() = default;

    virtual void Initialize(CCMStyleList&) {} // makes ready what the current style asks for

    // To the composite printer: three bytes each, CMYK pixels, or six bytes each, as the printer is.
    virtual bool IsRGBConversionAvailable() { return false; }
    virtual bool IsCMYKConversionAvailable() { return false; }
    virtual bool IsHexachromeConversionAvailable() { return false; }
    virtual CMMResult ConvertRGBtoRGB(const uint32_t*, uint8_t*, int) { return CMMResult::not_available; }
    virtual CMMResult ConvertRGBtoCMYK(const uint32_t*, uint32_t*, int) { return CMMResult::not_available; }
    virtual CMMResult ConvertCMYKtoRGB(const uint32_t*, uint32_t*, int) { return CMMResult::not_available; }
    virtual CMMResult ConvertRGBtoHexachrome(const uint32_t*, uint8_t*, int) { return CMMResult::not_available; }

    // To the separations printer: CMYK pixels or six bytes each.
    virtual bool IsInternalToSepConvertionAvailable() { return false; }
    virtual bool IsSepsCMYKConversionAvailable() { return false; }
    virtual bool IsSepsHexachromeConversionAvailable() { return false; }
    virtual CMMResult ConvertInternalToSepPrinter(const uint32_t*, void*, int) { return CMMResult::not_available; }

    // For the screen.
    virtual bool IsPreviewAvailable() { return false; }
    virtual CMMResult MatchPixelsPreview(const uint32_t*, uint32_t*, int) { return CMMResult::not_available; }
    virtual CMMResult OutputPreview(const BitMap&, uint32_t*, const Rect&) { return CMMResult::not_available; }

    // Pictures from files: their own profile, if they have one, then the spaces in which they will come.
    virtual CMMResult SetImportProfile(std::span<const uint8_t>) { return CMMResult::not_available; }
    virtual CMMResult PrepareIETransform(CMMSpace, CMMSpace) { return CMMResult::not_available; }
    virtual CMMResult ApplyImportTransform(const uint32_t*, uint32_t*, int, CMMSpace) {
        return CMMResult::not_available;
    }
    virtual std::vector<uint8_t> GetExportProfile(CMMSpace) { return {}; } // for files; empty when there is none
};

class CUmbraneCMM {
public:
    explicit CUmbraneCMM(IUmbraneCML* engine = nullptr) { RegisterCML(engine); }
    void RegisterCML(IUmbraneCML* engine); // the last one is the active one; not owned
    IUmbraneCML* operator->() { return active; }

    void Initialize(); // with the user's styles
    void Reset() { styles.reset(); }
    CCMStyleList* GetStyleList() { return styles.get(); } // null before Initialize

    // The profile that a file has brought. One that says it is longer than it is fails.
    CMMResult SetImportProfile(std::span<const uint8_t> profile);

private:
    std::vector<IUmbraneCML*> engines;
    IUmbraneCML none;
    IUmbraneCML* active = &none;
    std::unique_ptr<CCMStyleList> styles;
};

CUmbraneCMM& GetUmbraneCMM();
