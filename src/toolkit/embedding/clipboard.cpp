// The clipboard as an object. Its data lies in blocks, one for each format (user/clipboard.cpp), so any thread takes it, and whoever
// copied an object may end.

#include "toolkit/user/clipboard.h"
#include "platform/components.h"
#include "platform/counted.h"
#include "toolkit/embedding/transferred_data.h"
#include "toolkit/user.h"

using namespace platform;
using namespace platform::embedding;

namespace {

// Keeps the clipboard open for one scope. Opening can fail, so test the object before use; it
// closes only what it opened itself.
class OpenedClipboard {
public:
    OpenedClipboard() : isOpen_(OpenClipboard(0)) {}
    ~OpenedClipboard() {
        if (isOpen_) CloseClipboard();
    }
    // This also takes away copying, so no second object can close the same clipboard again.
    OpenedClipboard& operator=(OpenedClipboard&&) = delete;
    explicit operator bool() const { return isOpen_; }

private:
    const bool isOpen_;
};

// Opens the clipboard for each question and closes it again, so two calls may see different
// contents. A format that was listed can be gone when it is asked for, which gives 0.
class ClipboardBlocks final : public BlockSource {
public:
    std::vector<uint32_t> formats() override {
        const OpenedClipboard opened;
        return withinMemory(std::vector<uint32_t>(),
                            [&] { return opened ? clipboardFormats() : std::vector<uint32_t>(); });
    }
    HGLOBAL copyOf(uint32_t format) override {
        const OpenedClipboard opened;
        STGMEDIUM there, copy;
        // This handle still belongs to the clipboard. The copy has to be made while `opened`
        // lives, and only the copy is handed out.
        there.memory = opened ? GetClipboardData(format) : 0;
        if (!there.memory) return 0;
        const uint32_t kind = mediumOf(format);
        // A format whose medium is a storage lies in the clipboard as a plain block. Without this,
        // the block's handle would be taken for an `IStorage` pointer.
        there.kind = kind == TYMED_ISTORAGE ? TYMED_HGLOBAL : kind;
        return OleDuplicateMedium(&there, format, &copy) < 0 ? 0 : copy.memory;
    }
};

// Blocks that belong to nobody else until the clipboard has them.
class NewContents {
public:
    // Used in two steps: `add` for each format, then `handOver`. The object's own code runs during
    // the first, while this class doesn't hold the clipboard open.
    NewContents() = default;
    NewContents& operator=(NewContents&&) = delete;
    ~NewContents() {
        for (const auto& [format, block] : blocks_)
            if (block) releaseClipboardData(format, block);
    }
    void add(IDataObject& data, const FORMATETC& offered) {
        // Asks only for media that are both offered and fit for the clipboard. A format with none
        // in common, or one the object then refuses, is left out, and the others still go.
        const FORMATETC format{offered.format, offered.aspect, offered.index, offered.media & mediumOf(offered.format)};
        STGMEDIUM medium;
        if (!format.media || callOutside(E_UNEXPECTED, [&] { return data.GetData(&format, &medium); }) < 0) return;
        if (const HGLOBAL block = blockOf(format, &medium)) blocks_.emplace_back(format.format, block);
    }
    bool handOver() {
        const OpenedClipboard opened;
        if (!opened || !EmptyClipboard()) return false;
        // The clipboard owns a block it has accepted; setting it to 0 keeps the destructor from
        // freeing it. A refused block stays in the list and is freed there.
        for (auto& [format, block] : blocks_)
            if (SetClipboardData(format, block)) block = 0;
        return true;
    }

private:
    std::vector<std::pair<uint32_t, HGLOBAL>> blocks_;
};

}   // namespace

HRESULT OleSetClipboard(IDataObject* data) {
    return withinMemory([&] {
        NewContents contents;
        Counted<IEnumFORMATETC> formats;
        const HRESULT result =
            data ? callOutside(E_UNEXPECTED, [&] { return data->EnumFormatEtc(DATADIR_GET, formats.out()); }) : S_OK;
        // Up to here the clipboard is untouched, so an object that can't list its formats leaves
        // the former contents in place.
        if (result < 0) return result;
        FORMATETC format;
        // With null data there is no enumerator, nothing is added, and `handOver` just empties the
        // clipboard.
        for (uint32_t count = 0; formats && formats->Next(1, &format, &count) == S_OK && count == 1;)
            contents.add(*data, format);
        return contents.handOver() ? S_OK : E_FAIL;
    });
}

HRESULT OleGetClipboard(IDataObject** out) {
    *out = nullptr;
    return withinMemory(HRESULT{E_OUTOFMEMORY},
                        [&] { return newTransferredData(std::make_unique<ClipboardBlocks>(), out); });
}
