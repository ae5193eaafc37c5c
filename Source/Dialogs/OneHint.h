// Where several hints may be due at once, as after a stroke. While this lives, the first is shown: a second would cover
// it, unread. The others stay due.
#pragma once

class OneHint {
public:
    OneHint();
    ~OneHint();
    OneHint(const OneHint&) = delete;
    OneHint& operator=(const OneHint&) = delete;
};
