// Growable arrays and counted objects. Operations that need memory return false, and change nothing, when there is
// none.
#pragma once

#include "Source/Core/Allocator.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <type_traits>
#include <utility>

// What the four arrays have in common. Space is the number of elements that the storage holds; it grows by a fifth,
// at most by 128 KB, unless a fixed grow size is set.
template <class T>
class TQzArrayBase {
public:
    TQzArrayBase() = default;
    TQzArrayBase(const TQzArrayBase&) = delete;
    TQzArrayBase& operator=(const TQzArrayBase&) = delete;

    uint32_t GetElemCount() const { return count; }
    uint32_t GetElemSpace() const { return space; }
    static constexpr uint32_t GetElemSize() { return sizeof(T); }

    T& operator[](uint32_t i) { return data[i]; }
    const T& operator[](uint32_t i) const { return data[i]; }
    T* Pointer(uint32_t i) { return data + i; }
    const T* Pointer(uint32_t i) const { return data + i; }
    T& FirstElem() { return data[0]; }
    T& LastElem() { return data[count - 1]; }
    const T& LastElem() const { return data[count - 1]; }
    T* BaseAddress() { return data; }
    const T* BaseAddress() const { return data; }
    T* ArrayData() { return data; }

    // For range loops.
    T* begin() { return data; }
    T* end() { return data + count; }
    const T* begin() const { return data; }
    const T* end() const { return data + count; }

    void SetSmartGrow() {
        growSize = 131072 / sizeof(T);
        smartGrow = true;
    }
    void SetGrowSize(uint32_t elements) {
        growSize = elements;
        smartGrow = false;
    }
    uint32_t GetGrowSize() const {
        if (!smartGrow) return growSize;
        return std::min(growSize, static_cast<uint32_t>(0.2f * static_cast<float>(count)) + 1);
    }

protected:
    ~TQzArrayBase() = default;

    // Moves the elements into storage for exactly n; those beyond n are gone already.
    bool Reallocate(uint32_t n) {
        if (n == space) return true;
        T* moved = nullptr;
        if (n > 0) {
            moved = static_cast<T*>(Qzmalloc(size_t{n} * sizeof(T)));
            if (!moved) return false;
            if constexpr (std::is_trivially_copyable_v<T>) {
                if (count > 0) std::memcpy(static_cast<void*>(moved), data, size_t{count} * sizeof(T));
            } else {
                std::uninitialized_move_n(data, count, moved);
                std::destroy_n(data, count);
            }
        }
        Qzfree(data);
        data = moved;
        space = n;
        return true;
    }

    // The space for k more elements, rounded up to whole grow steps.
    bool GrowFor(uint32_t k) {
        const uint64_t needed = uint64_t{count} + k;
        if (needed <= space) return true;
        const uint64_t step = GetGrowSize();
        if (step == 0) return false;
        const uint64_t grown = (needed + step - 1) / step * step;
        return grown <= UINT32_MAX && Reallocate(static_cast<uint32_t>(grown));
    }

    bool GrowForOne() {
        return count < space || (space <= UINT32_MAX - GetGrowSize() && Reallocate(space + GetGrowSize()));
    }

    T* data = nullptr;
    uint32_t count = 0;
    uint32_t space = 0;
    uint32_t growSize = std::max<uint32_t>(131072 / sizeof(T), 1);
    bool smartGrow = true;
};

// Plain records, copied as bytes; new ones are zero.
template <class T>
class TQzArray : public TQzArrayBase<T> {
    static_assert(std::is_trivially_copyable_v<T>);
    using Base = TQzArrayBase<T>;

protected:
    using Base::count;
    using Base::data;
    using Base::space;

public:
    TQzArray() = default;
    TQzArray(const TQzArray& other) : Base() {
        this->SetGrowSize(other.growSize);
        *this = other;
    }
    ~TQzArray() { ArrayFree(); }
    TQzArray& operator=(const TQzArray& other) {
        if (this == &other) return *this;
        this->smartGrow = other.smartGrow;
        if (SetElemCount(other.count) && count > 0)
            std::memcpy(static_cast<void*>(data), other.data, size_t{count} * sizeof(T));
        return *this;
    }

    bool ArrayAlloc(uint32_t newCount, uint32_t newSpace, uint32_t grow) {
        ArrayFree();
        this->SetGrowSize(grow);
        return newCount <= newSpace && SetElemSpace(newSpace) && SetElemCount(newCount);
    }
    void ArrayFree() {
        count = 0;
        this->Reallocate(0);
    }
    bool SetElemSpace(uint32_t n) {
        const uint32_t oldCount = std::exchange(count, std::min(count, n));
        if (this->Reallocate(n)) return true;
        count = oldCount;
        return false;
    }
    bool SetElemCount(uint32_t n) {
        if (n > space && !this->Reallocate(n)) return false;
        if (n > count) std::memset(static_cast<void*>(data + count), 0, size_t{n - count} * sizeof(T));
        count = n;
        return true;
    }
    bool AddElem(const T& element) {
        const T copy = element; // it may lie in this array
        if (!this->GrowForOne()) return false;
        std::memcpy(static_cast<void*>(data + count++), &copy, sizeof(T));
        return true;
    }
    bool AddElemCount(uint32_t k) { return this->GrowFor(k) && SetElemCount(count + k); }
    bool SetElem(uint32_t i, const T& element) {
        data[i] = element;
        return true;
    }
    void RemoveElem(uint32_t i, uint32_t k = 1) {
        if (i >= count || k == 0) return;
        k = std::min(k, count - i);
        std::memmove(static_cast<void*>(data + i), data + i + k, size_t{count - i - k} * sizeof(T));
        count -= k;
    }
};

// Pointers to elements that belong to somebody else.
template <class T>
class TQzPtrArray : public TQzArray<T*> {
public:
    // An index past the end makes the array longer, with null in between.
    bool InsertElem(uint32_t i, T* element) {
        const uint32_t oldCount = this->count;
        if (!this->AddElemCount(i < oldCount ? 1 : i - oldCount + 1)) return false;
        if (i < oldCount) std::memmove(this->data + i + 1, this->data + i, size_t{oldCount - i} * sizeof(T*));
        this->data[i] = element;
        return true;
    }
};

// Elements with constructors.
template <class T>
class TQzClassArray : public TQzArrayBase<T> {
    using Base = TQzArrayBase<T>;
    using Base::count;
    using Base::data;

public:
    ~TQzClassArray() { ArrayFree(); }

    void ArrayFree() { SetElemSpace(0); }
    bool SetElemSpace(uint32_t n) {
        if (n < count) Truncate(n);
        return this->Reallocate(n);
    }
    bool SetElemCount(uint32_t n) {
        if (n > this->space && !this->Reallocate(n)) return false;
        if (n < count) Truncate(n);
        while (count < n)
            new (data + count++) T();
        return true;
    }
    bool AddElem(const T& element) {
        T copy = element;
        if (!this->GrowForOne()) return false;
        new (data + count++) T(std::move(copy));
        return true;
    }
    bool AddElemCount(uint32_t k) { return this->GrowFor(k) && SetElemCount(count + k); }
    void RemoveElem(uint32_t i, uint32_t k = 1) {
        if (i >= count || k == 0) return;
        k = std::min(k, count - i);
        std::move(data + i + k, data + count, data + i);
        Truncate(count - k);
    }

private:
    void Truncate(uint32_t n) {
        std::destroy(data + n, data + count);
        count = n;
    }
};

// Counted objects; the array holds a reference to each.
template <class T>
class TQzCountedPtrArray : private TQzPtrArray<T> {
    using Base = TQzPtrArray<T>;
    using Base::count;

public:
    using Base::begin, Base::end, Base::GetElemCount, Base::GetElemSpace, Base::SetElemSpace;
    TQzCountedPtrArray() = default;
    TQzCountedPtrArray(const TQzCountedPtrArray&) = delete;
    TQzCountedPtrArray& operator=(const TQzCountedPtrArray&) = delete;
    ~TQzCountedPtrArray() { ArrayFree(); }

    T* operator[](uint32_t i) const { return Base::operator[](i); }
    T* LastElem() const { return Base::LastElem(); }

    void ArrayFree() {
        SetElemCount(0);
        Base::ArrayFree();
    }
    bool SetElemCount(uint32_t n) {
        for (uint32_t i = count; i > n; --i)
            SetElem(i - 1, nullptr);
        return Base::SetElemCount(n);
    }
    void SetElem(uint32_t i, T* element) {
        T*& slot = Base::operator[](i);
        if (slot == element) return;
        if (element) element->AddRef();
        if (T* old = std::exchange(slot, element)) old->Release();
    }
    bool AddElem(T* element) {
        if (!Base::AddElem(nullptr)) return false;
        SetElem(count - 1, element);
        return true;
    }
    bool InsertElem(uint32_t i, T* element) {
        if (!Base::InsertElem(i, nullptr)) return false;
        SetElem(i, element);
        return true;
    }
    void RemoveElem(uint32_t i, uint32_t k = 1) {
        for (uint32_t last = std::min<uint64_t>(uint64_t{i} + k, count); last > i; --last)
            SetElem(last - 1, nullptr);
        Base::RemoveElem(i, k);
    }
};

// Walks an array forwards (First, More, Next) or backwards (Last, MorePrev, Prev). The calls return the address of the
// element, or null past either end.
template <class T, class Array = TQzArrayBase<T>>
class TQzIterator {
public:
    explicit TQzIterator(Array& array, uint32_t start = 0) : array(array), index(start) {}

    auto* First() { return At(0); }
    auto* Next() { return At(index + 1); }
    auto* Last() { return At(array.GetElemCount() - 1); }
    auto* Prev() { return At(index - 1); }
    bool More() const { return index < array.GetElemCount(); }
    bool MorePrev() const { return index != UINT32_MAX; }
    uint32_t GetIndex() const { return index; }

private:
    auto* At(uint32_t i) {
        index = i;
        return index < array.GetElemCount() ? array.Pointer(index) : nullptr;
    }

    Array& array;
    uint32_t index;
};
template <class T>
using TQzConstIterator = TQzIterator<T, const TQzArrayBase<T>>;

// The same over arrays of pointers, handing out the pointers themselves.
template <class T>
class TQzPtrIterator {
public:
    explicit TQzPtrIterator(const TQzArrayBase<T*>& array, uint32_t start = 0) : slots(array, start) {}

    T* First() { return Element(slots.First()); }
    T* Next() { return Element(slots.Next()); }
    T* Last() { return Element(slots.Last()); }
    T* Prev() { return Element(slots.Prev()); }
    bool More() const { return slots.More(); }
    bool MorePrev() const { return slots.MorePrev(); }
    uint32_t GetIndex() const { return slots.GetIndex(); }

private:
    static T* Element(T* const* slot) { return slot ? *slot : nullptr; }

    TQzConstIterator<T*> slots;
};
template <class T>
using TQzConstPtrIterator = TQzPtrIterator<T>;

struct QzGUID {
    unsigned char bytes[16] = {};
};

class IQzUnknown {
public:
    virtual QzErr QueryInterface(const QzGUID&, void**) = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;

protected:
    virtual ~IQzUnknown() = default;
};

// An object shared by counted pointers: made with a count of 1, deleted by the last Release.
template <class Interface = IQzUnknown>
class TQzCounted : public Interface {
public:
    TQzCounted() = default;
    TQzCounted(const TQzCounted&) = delete;
    TQzCounted& operator=(const TQzCounted&) = delete;

    // No object answers to any interface identifier.
    QzErr QueryInterface(const QzGUID&, void**) override { return kQzNoInterface; }
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override {
        const uint32_t left = --references;
        if (left == 0) delete this;
        return left;
    }

protected:
    ~TQzCounted() override = default;

private:
    uint32_t references = 1;
};
using TQzCountedObject = TQzCounted<>;

template <class T>
class TQzCountedPtr {
public:
    TQzCountedPtr() = default;
    TQzCountedPtr(T* object) : object(object) {
        if (object) object->AddRef();
    }
    TQzCountedPtr(const TQzCountedPtr& other) : TQzCountedPtr(other.object) {}
    TQzCountedPtr(TQzCountedPtr&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    ~TQzCountedPtr() { Release(); }
    // Adds the new reference before it drops the old one, so that an object may hold its successor.
    TQzCountedPtr& operator=(TQzCountedPtr other) noexcept { return std::swap(object, other.object), *this; }

    uint32_t Release() {
        T* released = std::exchange(object, nullptr);
        return released ? released->Release() : 0;
    }

    operator T*() const { return object; }
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
    bool operator!() const { return !object; }
    // For factories, which hand over the new object's first reference.
    T** operator&() { return &object; }

private:
    T* object = nullptr;
};

// How a factory gives out its object: what the target held is released, and the new object's reference passes to it.
template <class T, class Made>
void QzHandOut(T** target, Made* object) {
    if (T* old = std::exchange(*target, object)) old->Release();
}
