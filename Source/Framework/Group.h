// Objects that only arrange others.
#pragma once

#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

// Children edge to edge; it is as wide as they are together.
class Group : public Object, public Mac::IMacObject {
public:
    using Object::Object;
    void creationComplete() override;
    void onParentSizeChanged() override;
    WindowRef getWindowRef() const override { return Mac::windowOfParent(*this); }

protected:
    Spacing getSpacing() const override { return {0, 0, 0, 0}; }
};

// A line across a column, or a gap in a row.
class Divider : public Mac::NativeControl<> {
public:
    Divider(Object* parent, const Attributes& attributes);
    void create() override;

protected:
    Size getDefaultSize() const override { return horizontal ? Size{27, 11} : Size{4, 42}; }

private:
    bool horizontal;
};

} // namespace Tessary::Umbrane::Framework
