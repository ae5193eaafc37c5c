// The colour engine: finds the installed profiles, gives them the parts that the current style names, and runs pixels
// through the transforms that its arrows switch on. Converted colours keep the top byte of their source.
#pragma once

#include "Frameworks/KodakCMS/KodakCMS.h"
#include "Source/Colour/ColourManagement.h"

class CKodakCML : public IUmbraneCML {
public:
    void Initialize(CCMStyleList& styles) override; // with the user's and the program's profiles
    void Initialize(CCMStyleList& styles, std::vector<std::string> folders);

    bool IsRGBConversionAvailable() override { return CompositeIs('RGB '); }
    bool IsCMYKConversionAvailable() override { return CompositeIs('CMYK'); }
    bool IsHexachromeConversionAvailable() override { return CompositeIs('MCH6'); }
    CMMResult ConvertRGBtoRGB(const uint32_t* from, uint8_t* to, int count) override;
    CMMResult ConvertRGBtoCMYK(const uint32_t* from, uint32_t* to, int count) override;
    CMMResult ConvertCMYKtoRGB(const uint32_t* from, uint32_t* to, int count) override;
    CMMResult ConvertRGBtoHexachrome(const uint32_t* from, uint8_t* to, int count) override;

    bool IsInternalToSepConvertionAvailable() override { return to_separations != nullptr; }
    bool IsSepsCMYKConversionAvailable() override { return SeparationsAre('CMYK'); }
    bool IsSepsHexachromeConversionAvailable() override { return SeparationsAre('MCH6'); }
    CMMResult ConvertInternalToSepPrinter(const uint32_t* from, void* to, int count) override;

    bool IsPreviewAvailable() override { return preview != nullptr; }
    CMMResult MatchPixelsPreview(const uint32_t* from, uint32_t* to, int count) override;
    CMMResult OutputPreview(const BitMap& from, uint32_t* to, const Rect& area) override;

    CMMResult SetImportProfile(std::span<const uint8_t> profile) override;
    CMMResult PrepareIETransform(CMMSpace first, CMMSpace second) override;
    CMMResult ApplyImportTransform(const uint32_t* from, uint32_t* to, int count, CMMSpace space) override;
    std::vector<uint8_t> GetExportProfile(CMMSpace space) override;

    // Pictures from the input device.
    bool PrepareTransformForAcquiredImage();
    CMMResult MatchPixelsAcquire(const uint32_t* from, uint32_t* to, int count);

private:
    struct ExchangeProfiles {
        SpProfile default_import, constant_import, constant_export;
    };
    using Chain = std::vector<SpProfile>;

    void CompleteOptions(StyleInfoRecStruct& chosen, std::span<const SpProfile> installed);
    bool RebuildTransforms();
    Chain CompositeChain() const;
    Chain PreviewChain() const;
    SpRender GetCurrentIRGBRenderIntent() const;
    std::vector<SpLink> Links(const Chain& chain, SpRender first, SpRender last) const;
    CMMResult PrepareImportTransform(CMMSpace space);
    bool CompositeIs(uint32_t space) const;
    bool SeparationsAre(uint32_t space) const;

    StyleInfoRecStruct style; // a copy: the list goes with its workspace
    SpProfile internal, input, monitor, composite, separations, embedded;
    ExchangeProfiles rgb, cmyk;
    SpXform to_composite, from_composite, to_separations, preview, import, acquire;
};
