// Gives a variable another value until the end of the scope.
#pragma once

#include <type_traits>
#include <utility>

template <class T>
class ScopedValue {
public:
    [[nodiscard]] ScopedValue(T& variable, std::type_identity_t<T> value)
        : variable_(variable), before_(std::exchange(variable, value)) {}
    ~ScopedValue() { variable_ = before_; }
    ScopedValue(const ScopedValue&) = delete;
    ScopedValue& operator=(const ScopedValue&) = delete;

private:
    T& variable_;
    T before_;
};
