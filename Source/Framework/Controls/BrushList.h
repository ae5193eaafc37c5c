// The variants of the listed category, each with its stroke and name. A click takes one; a drag carries it to the
// favourites.
#pragma once

#include "Platform/Controls/DataBrowser.h"
#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

// It is filled anew whenever its source, a number, tells of a change.
class BrushList : public Mac::NativeControl<> {
public:
    BrushList(Object* parent, const Attributes& attributes);

    void create() override;
    void onSourceChanged(const IDataSource* source) override;

protected:
    void updateNative() override;

private:
    void drawRow(int index, const ::Rect& row) const;
    static void trackRow(int index);

    int32_t cellHeight = 30, textOffsetX = 0, textOffsetY = 0;
};

} // namespace Tessary::Umbrane::Framework
