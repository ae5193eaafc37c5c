// Values that the application publishes by name and controls show. A control listens to a source, and writes what the
// user changes back into it; listeners hear of a change before the call that made it returns.
#pragma once

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Tessary::Umbrane::Framework {

class IDataListener;

class IDataSource {
public:
    virtual ~IDataSource();
    IDataSource(const IDataSource&) = delete;
    IDataSource& operator=(const IDataSource&) = delete;

    const std::string& getName() const { return name; } // empty for a source that can't be found by name
    // With `now` set the listener hears of the present value at once. A listener leaves its previous source.
    void registerForChangeNotifications(IDataListener* listener, bool now);
    void unregisterForChangeNotifications(IDataListener* listener);
    // Listeners may come, go and end the source meanwhile.
    void notify() const;

protected:
    IDataSource() : listeners(std::make_shared<Listeners>()) {}
    void publish(const std::string& newName);

private:
    using Listeners = std::vector<IDataListener*>;

    std::string name;
    std::shared_ptr<Listeners> listeners; // outlives the source while it notifies
};

// Listens to one source at a time.
class IDataListener {
public:
    IDataListener() = default;
    virtual ~IDataListener();
    IDataListener(const IDataListener&) = delete;
    IDataListener& operator=(const IDataListener&) = delete;

    IDataSource* getDataSource() const { return source; }
    virtual void onSourceChanged(const IDataSource* changed) = 0;

private:
    friend class IDataSource;
    IDataSource* source = nullptr;
};

class DataSourceRegistry {
public:
    static DataSourceRegistry& instance();

    void add(IDataSource* source); // takes the place of an earlier one of its name
    void remove(const IDataSource* source);
    IDataSource* find(const std::string& name) const;

private:
    std::map<std::string, IDataSource*> sources;
};

// Only a different value is kept and told.
template <class T>
class DataSource : public IDataSource {
public:
    DataSource(const std::string& name, const T& initial) { initialize(name, initial); }
    explicit DataSource(const T& initial) : value(initial) {}

    void initialize(const std::string& newName, const T& initial) {
        publish(newName);
        value = initial;
        notify();
    }
    void setValue(const T& newValue) {
        if (value == newValue) return;
        value = newValue;
        notify();
    }
    const T& getValue() const { return value; }

    DataSource& operator=(const T& newValue) {
        setValue(newValue);
        return *this;
    }
    DataSource& operator=(const DataSource& other) {
        setValue(other.value);
        return *this;
    }
    operator const T&() const { return value; }
    // For changes in place, to be followed by notify().
    T* operator->() { return &value; }
    T* address() { return &value; }

private:
    T value;
};

// Ties a field of an object to the source that an attribute of a layout names: "data-source:enable-undo".
template <class T, class Owner>
class AttributeBinding : public IDataListener {
public:
    using Callback = void (Owner::*)(const IDataSource*);

    static bool isTaggedDataSource(const std::string& text) { return text.find(kTag) != text.npos; }
    void setDataSource(const std::string& text) { reference = text; }
    bool hasDataSource() const { return !reference.empty(); }

    // The field, when there is one, takes the source's value now and after each change; the callback runs after it.
    // False when no source has that name.
    bool bind(const std::string& text, T* field, Owner* newOwner, Callback newCallback) {
        owner = newOwner;
        target = field;
        callback = newCallback;
        const size_t tag = text.find(kTag);
        const std::string name = tag == text.npos ? text : text.substr(tag + kTag.size());
        IDataSource* found = DataSourceRegistry::instance().find(name);
        if (!found) return false;
        reference = name;
        found->registerForChangeNotifications(this, true);
        return true;
    }
    bool bind(T* field, Owner* newOwner, Callback newCallback) {
        return bind(std::string(reference), field, newOwner, newCallback);
    }
    bool bind(const std::string& text, Owner* newOwner, Callback newCallback) {
        return bind(text, nullptr, newOwner, newCallback);
    }

    void onSourceChanged(const IDataSource* changed) override {
        if (const auto* known = dynamic_cast<const DataSource<T>*>(changed); known && target)
            *target = known->getValue();
        if (owner && callback) (owner->*callback)(changed);
    }

private:
    static constexpr std::string_view kTag = "data-source:";

    Owner* owner = nullptr;
    T* target = nullptr;
    Callback callback = nullptr;
    std::string reference;
};

// The names that code and layouts share.
namespace DataSourceNames {

inline constexpr const char* kBrushTrackerDataSource = "brush-tracker-source";     // int: changes of the recent brushes
inline constexpr const char* kBrushFavoritesDataSource = "brush-favorites-source"; // int: changes of the favourites
inline constexpr const char* kTextFontDataSource = "text-font-source";             // vector of font names
inline constexpr const char* kTabModeSource = "tab-mode-source";                   // int16_t
inline constexpr const char* kPaletteModeVisibilitySource = "palette-mode-visible";
inline constexpr const char* kEraserModeSource = "eraser-mode-source"; // bool: hard
inline constexpr const char* kRubberStampModeSource = "rubber-stamp-mode-source";
// Of the tools that paint with a brush of their own; int32_t.
inline constexpr const char* kBrushSubstitutionRadius = "brush-substitution-radius";
inline constexpr const char* kBrushSubstitutionOpacity = "brush-substitution-opacity";
// NativePicture* and wstring: what is current.
inline constexpr const char* kCurrentVariantPicture = "current-variant-picture";
inline constexpr const char* kCurrentVariantName = "current-variant-name";
inline constexpr const char* kPaperTexturePicture = "paper-texture-picture";
inline constexpr const char* kCurrentColorPicture = "current-color-picture";
inline constexpr const char* kCurrentFillColorPicture = "current-fill-color-picture";
inline constexpr const char* kCurrentFillGradientPicture = "current-fill-gradient-picture";
inline constexpr const char* kCurrentBrushNozzlePicture = "current-brush-nozzle-picture";
inline constexpr const char* kCurrentBrushPatternPicture = "current-brush-pattern-picture";
// bool: what the current brush and fill use.
inline constexpr const char* kCurrentGrainBrush = "current-grain-brush";
inline constexpr const char* kCurrentNozzleBrush = "current-nozzle-brush";
inline constexpr const char* kCurrentPatternBrush = "current-pattern-brush";
inline constexpr const char* kCurrentColorFill = "current-fill-color";
inline constexpr const char* kCurrentGradienFill = "current-fill-gradient";
inline constexpr const char* kDockedPalettesWidth = "docked-palettes-width"; // int32_t
inline constexpr const char* kDockedPalettesHeight = "docked-palettes-height";
inline constexpr const char* kBrushShelfTop = "brush-shelf-top";
inline constexpr const char* kBackgroundWindowSource = "background-window-source";               // int16_t
inline constexpr const char* kDrawerOpenCloseButtonTooltip = "drawer-open-close-button-tooltip"; // wstring
inline constexpr const char* kPalettesOpenCloseButtonTooltip = "palettes-open-close-button-tooltip";
inline constexpr const char* kEnableUndoSource = "enable-undo"; // bool
inline constexpr const char* kEnableRedoSource = "enable-redo";
inline constexpr const char* kDrawerOpenButtonVisible = "drawer-open-button-visible"; // bool
inline constexpr const char* kDrawerCloseButtonVisible = "drawer-close-button-visible";
inline constexpr const char* kDrawerActiveButtonVisible = "drawer-active-button-visible";

} // namespace DataSourceNames

} // namespace Tessary::Umbrane::Framework
