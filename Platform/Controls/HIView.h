// Controls as views of a composited window: they share one picture with alpha, and their draw events carry a context
// whose origin is the view's corner, with y pointing down. A view and a control are the same object.
#pragma once

#include "Platform/Controls/Controls.h"
#include "Platform/Drawing/CoreGraphics.h"

using HIViewRef = ControlRef;
using HIObjectRef = ControlRef;

using HIPoint = CGPoint;
using HISize = CGSize;
using HIRect = CGRect;

// A view without a window yet. `initialise` may be null.
OSStatus HIObjectCreate(CFStringRef className, EventRef initialise, HIObjectRef* object);
OSStatus HIViewAddSubview(HIViewRef parent, HIViewRef child);
OSStatus HIViewSetFrame(HIViewRef view, const HIRect* frame); // in the parent's coordinates
OSStatus HIViewSetVisible(HIViewRef view, bool visible);
