// A window without a frame that shows a picture and up to four texts, as a layout file beside the picture places them.
#pragma once

#include "Source/Core/XmlReader.h"
#include "Source/Framework/NativePicture.h"
#include "Source/Program/WindowObjects.h"

#include <array>

std::string BuildVersionString();
// The folder of the welcome pages; its path ends with the separator.
std::string GetHTMLPath();
// The paths of the files with that extension, which is given in capitals; by name.
std::vector<std::string> files_in(const std::string& folder, std::string_view extension);

class CBrandedWindow : window_object {
public:
    ~CBrandedWindow() override;

    bool DoDialog(bool show); // false without its picture
    void Centre();
    void SetInfo(const unsigned char* major, const unsigned char* minor);

protected:
    using Node = Tessary::Umbrane::XML::Node;
    using NativePicture = Tessary::Umbrane::Framework::NativePicture;
    using window_object::window;

    void Load(const std::string& folder, const char* layout, const char* pictureName);
    virtual void ProcessXML(const Node& root);
    virtual void DrawWindowBackground(CGContextRef context);
    virtual void DisplayText();
    void DrawWindow();

    // The first element of that name if it is for this system, else the second.
    static const Node* ForPlatform(const Node& root, const std::string& name);
    static int Number(const Node& node, const char* name) { return std::atoi(node.attributes[name].c_str()); }
    static Rect PlaceOf(const Node& node);

    WindowGroupRef group = nullptr; // above the palettes

private:
    struct TextItem {
        Rect bounds;
        int16_t size = 14;
        uint32_t colour = 0;
        std::string text, face; // UTF-8
    };
    enum { kMajor, kMinor, kVersion, kCopyright };

    static void LoadXmlNode(TextItem& item, const Node& element);
    void update_event(const EventRecord&) override { DrawWindow(); }

    std::array<TextItem, 4> items{
        {{{320, 380, 340, 530}}, {{340, 380, 360, 530}}, {{320, 530, 340, 605}}, {{365, 30, 465, 605}}}};
    std::unique_ptr<NativePicture> picture;
};
