// What every element of a layout is: a place in its parent, children in a row or column, and ties to named values.
#pragma once

#include "Source/Framework/Attributes.h"
#include "Source/Framework/DataSource.h"
#include "Source/Framework/Tooltip.h"

#include <array>

namespace Tessary::Umbrane::Framework {

class PaletteObjectProxy;

struct Rect {
    Rect() = default;
    Rect(int32_t x, int32_t y, int32_t w, int32_t h) : left(x), top(y), width(w), height(h) {}
    explicit Rect(const ::Rect& r) : Rect(r.left, r.top, r.right - r.left, r.bottom - r.top) {}
    ::Rect getMacRect() const;
    Rect offset(int32_t dx, int32_t dy) const { return {left + dx, top + dy, width, height}; }
    static Rect getMainWindowRect();
    friend bool operator==(const Rect&, const Rect&) = default;

    int32_t left = 0, top = 0, width = 0, height = 0;
};

namespace Messages {
inline constexpr const char* kApplication_FinishedLoading = "application-loaded";
inline constexpr const char* kMainFrame_Resize = "main-frame-resize";
inline constexpr const char* kMainFrame_ResizeComplete = "main-frame-resize-complete";
inline constexpr const char* kGroup_FinishedLoading = "group-loaded";
inline constexpr const char* kDrawer_Resize = "drawer-resize";
inline constexpr const char* kDrawer_Toggle = "drawer-toggle"; // with itself as parameter: "open" or "close"
inline constexpr const char* kDrawer_Drag = "drawer-drag";     // with itself as parameter: "start" or "end"
inline constexpr const char* kShowModalDialog = "show-modal";
inline constexpr const char* kCloseModalDialog = "close-modal";
} // namespace Messages

// The kind of value with which an object stands in for a control of the compiled palettes.
enum class ProxyType : int8_t { None = -1, Fixed = 1, Short = 2, Bool = 3 };

// The value of a source of that type; null for any other and for none.
template <class T>
const T* valueOf(const IDataSource* source) {
    const auto* typed = dynamic_cast<const DataSource<T>*>(source);
    return typed ? &typed->getValue() : nullptr;
}

// An object is made, then preCreate and create run, then its children are made, then creationComplete runs.
class Object : public IDataListener {
public:
    enum class ControlSizes : uint8_t { Small, Normal, SizeToFit, Toolbox };
    enum class Flow : uint8_t { None, LeftToRight, TopToBottom };
    enum Anchor : uint32_t { kTop = 1, kLeft = 2, kBottom = 4, kRight = 8, kHCenter = 16, kVCenter = 32 };
    enum class Dock : uint8_t { None = 0, Top = 1, Left = 2, Right = 4, Bottom = 8 };

    // The parent owns the object from here on.
    explicit Object(Object* parent, const Attributes& attributes = {});
    ~Object() override;

    Object* getParentPtr() const { return parent; }
    template <class T>
    T* getParent() const {
        return dynamic_cast<T*>(parent);
    }
    const std::vector<std::unique_ptr<Object>>& getChildren() const { return children; }

    virtual void preCreate();
    virtual void create();
    virtual void creationComplete() { flow(); }

    // --- Place

    Rect getBounds() const { return bounds; }
    // With what sticks out of it.
    virtual Rect getCompleteBounds() const { return bounds; }
    virtual int32_t getClosedWidth() const { return 0; } // of a drawer: what always shows beside its palette
    virtual int32_t getOpenHeight() const { return 0; }  // of an open drawer: what its palette must have at least
    // Where its children lie in their window.
    virtual Rect getContainerRect() const;
    Rect getWindowBounds() const; // its own place in its window
    uint32_t getAnchorStyle() const { return anchor; }
    Dock getDockStyle() const { return dock; }
    void setControlSize(ControlSizes size) { controlSize = size; }
    // A negative width or height stays as it is.
    void move(int32_t left, int32_t top, int32_t width = -1, int32_t height = -1);
    void flow();
    virtual void onParentSizeChanged();

    // --- State

    virtual void show();
    virtual void hide();
    bool getVisibility() const { return visible; }
    bool getInitialVisibility() const { return initialVisibility; }
    void enable();
    void disable();
    bool isEnabled() const { return enabled; }
    virtual void invalidate() {}

    const std::wstring& getTooltip() const { return tooltip; }
    void setTooltip(const std::wstring& text);

    void onSourceChanged(const IDataSource*) override {}
    // Passes a message down the tree.
    virtual void notify(const std::string& message, const Attributes& parameters = {});

    // Of a picture of the layouts; empty when there is no layout folder.
    static TQzStringUTF8 getImagePath(const std::wstring& name);

protected:
    struct Size {
        int32_t width = -1, height = -1;
    };
    virtual Size getDefaultSize() const { return {}; } // for its control size
    struct Spacing {
        int32_t initialX = 7, initialY = 17, x = 18, y = 3;
    };
    virtual Spacing getSpacing() const { return {}; }
    virtual Rect getRoomForChildren() const { return bounds; } // only its size counts
    virtual bool includeInFlow() const { return visible; }
    virtual ProxyType getProxyType() const { return ProxyType::None; }
    // Its children are in a window of its own, so they count from its corner and stay shown when it is hidden.
    virtual bool ownsWindow() const { return false; }

    // Brings native controls and windows into line with the place and state of the object and of those around it.
    virtual void updateNative();
    bool isShownInWindow() const;
    bool isEnabledInWindow() const;

    void createPaletteProxyObject(const std::string& functionName, int16_t category, ProxyType type);
    // For objects that follow an update category and run no function.
    void followUpdateCategory();
    // Into the bound source, when it holds that type.
    template <class T>
    bool publish(const T& value) {
        auto* typed = dynamic_cast<DataSource<T>*>(getDataSource());
        if (typed) typed->setValue(value);
        return typed;
    }
    void copyCommonAttributesTo(Object& target) const;
    void restoreEnabledState();
    void deleteChildren() { children.clear(); }

    virtual void onPositionChanged(const IDataSource*) {}
    virtual void onEnabledChanged(const IDataSource*) { updateNative(); }

    Rect bounds{-1, -1, -1, -1};
    ControlSizes controlSize = ControlSizes::Normal;
    Flow flowDirection = Flow::None;
    bool visible = true;
    std::wstring caption;
    std::string updateCategory, function, dataSourceName;
    std::unique_ptr<PaletteObjectProxy> proxy;

private:
    enum Side { kPadLeft, kPadRight, kPadTop, kPadBottom, kSides };

    void readPlace(const Attributes& attributes);
    void readState(const Attributes& attributes);
    void onVisibilityChanged(const IDataSource*);

    Object* parent;
    std::vector<std::unique_ptr<Object>> children;
    std::array<int32_t, kSides> pad{};
    uint32_t anchor = 0;
    Dock dock = Dock::None;
    bool initialVisibility = false;
    bool enabled = true;
    std::wstring tooltip;
    TooltipControl tooltipControl;
    std::array<AttributeBinding<int32_t, Object>, kSides> padBindings;
    AttributeBinding<bool, Object> visibilityBinding, enabledBinding;
};

} // namespace Tessary::Umbrane::Framework
