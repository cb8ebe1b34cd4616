// The list of references: nodes linked both ways.
//
// An element is released only when its node has left the list, since the release may be its end and its last act may
// be a call to this very list.

#include "foundation/objects/references.h"

using namespace objects;

namespace {

struct Node {
    Counted<IUnknown> element;
    Node* previous;
    Node* next;
};

class List final : public CountedObject<List, IEnumerable> {
public:
    ~List() { Clear(); }

    HRESULT AddHead(IUnknown* element) override { return insert(element, nullptr, first_); }
    HRESULT AddTail(IUnknown* element) override { return insert(element, last_, nullptr); }

    HRESULT RemoveHead(IUnknown** out) override { return take(first_, out); }
    HRESULT RemoveTail(IUnknown** out) override { return take(last_, out); }

    HRESULT InsertAfter(IUnknown* existing, IUnknown* element) override {
        if (!existing || !element) return E_INVALIDARG;
        Node* node = find(existing);
        return node ? insert(element, node, node->next) : E_FAIL;
    }

    HRESULT InsertBefore(IUnknown* existing, IUnknown* element) override {
        if (!existing || !element) return E_INVALIDARG;
        Node* node = find(existing);
        return node ? insert(element, node->previous, node) : E_FAIL;
    }

    HRESULT RemoveNext(IUnknown* existing, IUnknown** out) override {
        if (!existing) return E_INVALIDARG;
        Node* node = find(existing);
        return take(node ? node->next : nullptr, out);
    }

    HRESULT RemovePrevious(IUnknown* existing, IUnknown** out) override {
        if (!existing) return E_INVALIDARG;
        Node* node = find(existing);
        return take(node ? node->previous : nullptr, out);
    }

    HRESULT Remove(IUnknown* element) override {
        if (!element) return E_INVALIDARG;
        if (!first_) return S_OK;
        Node* node = find(element);
        if (!node) return E_FAIL;
        unlink(node);
        return S_OK;
    }

    HRESULT Contains(IUnknown* element) override {
        if (!element) return E_INVALIDARG;
        return find(element) ? S_OK : E_FAIL;
    }

    HRESULT GetEnumerator(IUnknownEnumerator** out) override {
        References elements(count_);
        uint32_t position = 0;
        for (Node* node = first_; elements && node; node = node->next) elements[position++] = node->element;
        return createEnumerator(std::move(elements), 0, out);
    }

    HRESULT GetCount(uint32_t* out) override { return give(count_, out); }

    HRESULT IsEmpty(int32_t* out) override { return give(count_ == 0, out); }

    HRESULT Clear() override {
        while (last_) unlink(last_);
        return S_OK;
    }

    HRESULT Clone(IEnumerable** out) override {
        Counted<IEnumerable> copy;
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        HRESULT result = CreateList(copy.out());
        for (Node* node = first_; node && result >= 0; node = node->next) result = copy->AddTail(node->element.get());
        if (result >= 0) *out = copy.detach();
        return result;
    }

private:
    Node* find(IUnknown* element) {
        Node* node = first_;
        while (node && node->element.get() != element) node = node->next;
        return node;
    }

    HRESULT insert(IUnknown* element, Node* previous, Node* next) {
        if (!element) return E_INVALIDARG;
        Node* node = heapNew<Node>(Counted(element), previous, next);
        if (!node) return E_OUTOFMEMORY;
        (previous ? previous->next : first_) = node;
        (next ? next->previous : last_) = node;
        ++count_;
        return S_OK;
    }

    void unlink(Node* node) {
        (node->previous ? node->previous->next : first_) = node->next;
        (node->next ? node->next->previous : last_) = node->previous;
        --count_;
        heapDelete(node);
    }

    HRESULT take(Node* node, IUnknown** out) {
        if (!out) return E_INVALIDARG;
        if (!node) return E_FAIL;
        *out = node->element.detach();
        unlink(node);
        return S_OK;
    }

    Node* first_ = nullptr;
    Node* last_ = nullptr;
    uint32_t count_ = 0;
};

}   // namespace

HRESULT CreateList(IEnumerable** out) {
    return createObject<List>(out);
}

HRESULT CreateListFromArray(IUnknown** elements, uint32_t count, IEnumerable** out) {
    if (!out || (!elements && count)) return E_INVALIDARG;
    *out = nullptr;
    Counted<IEnumerable> list;
    HRESULT result = CreateList(list.out());
    for (uint32_t i = 0; i < count && result >= 0; ++i) result = list->AddTail(elements[i]);
    if (result >= 0) *out = list.detach();
    return result;
}
