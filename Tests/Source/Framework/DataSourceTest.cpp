/*
 * Covers how values tell their listeners of a change and how fields are bound to them by name.
 * Named sources are found through one registry, and a binding copies the value into its field
 * before it calls the control's method, which is why onChanged can read the field.
 */
#include "Source/Framework/DataSource.h"

#include <functional>
#include <gtest/gtest.h>

using namespace Tessary::Umbrane::Framework;

namespace {

struct Listener : IDataListener {
    void onSourceChanged(const IDataSource*) override {
        ++heard;
        if (then) then();
    }
    int heard = 0;
    std::function<void()> then;
};

struct Control {
    void onChanged(const IDataSource*) { shown = value; }
    int32_t value = 0;
    int32_t shown = 0;
    AttributeBinding<int32_t, Control> binding;
};

} // namespace

TEST(DataSources, TellEachListenerOnceOfEachChange) {
    DataSource<int32_t> size("size", 3);
    Listener listener;
    size.registerForChangeNotifications(&listener, false);
    size.registerForChangeNotifications(&listener, false);
    size = 3;
    EXPECT_EQ(listener.heard, 0);
    size = 4;
    EXPECT_EQ(listener.heard, 1);

    DataSource<int32_t> other(1);
    other.registerForChangeNotifications(&listener, true);
    // The count goes from 1 to 2 over the new registration and this change together, so the two
    // tell the listener once.
    size = 5;
    EXPECT_EQ(listener.heard, 2);
}

TEST(DataSources, AllowListenersToEndEachOtherAndTheSource) {
    auto source = std::make_unique<DataSource<bool>>("flag", false);
    auto second = std::make_unique<Listener>();
    Listener first, third;
    // Both endings happen while the source is still going through its listeners: the first ends
    // the second, which has not been told yet, and the third ends the source itself. The last must
    // then hear nothing and lose its pointer to the source.
    first.then = [&] { second.reset(); };
    third.then = [&] { source.reset(); };
    Listener last;
    for (Listener* listener : {&first, second.get(), &third, &last})
        source->registerForChangeNotifications(listener, false);
    *source = true;
    EXPECT_EQ(last.heard, 0);
    EXPECT_EQ(last.getDataSource(), nullptr);
    EXPECT_EQ(DataSourceRegistry::instance().find("flag"), nullptr);
}

TEST(DataSources, FillTheFieldsBoundToThem) {
    Control control;
    // No source has this name yet. The failed call leaves the binding fit for another try.
    EXPECT_FALSE(control.binding.bind("data-source:width", &control.value, &control, &Control::onChanged));
    DataSource<int32_t> width("width", 7);
    EXPECT_TRUE(control.binding.bind("data-source:width", &control.value, &control, &Control::onChanged));
    EXPECT_EQ(control.shown, 7);
    width = 9;
    EXPECT_EQ(control.shown, 9);
    // Another kind of value leaves the field alone.
    DataSource<bool> flag("flag", true);
    EXPECT_TRUE(control.binding.bind("data-source:flag", &control.value, &control, &Control::onChanged));
    EXPECT_EQ(control.shown, 9);
}

TEST(DataSources, KeepTheirNameWhenAnEarlierOneOfItEnds) {
    auto earlier = std::make_unique<DataSource<bool>>("name", true);
    const DataSource<bool> later("name", true);
    earlier.reset();
    EXPECT_EQ(DataSourceRegistry::instance().find("name"), &later);
}
