// The table on the clipboard, as text with tabs: collected in one block, which the clipboard gets at the end.

#include <algorithm>
#include <cstring>

#include "foundation/save_as/delimited.h"
#include "toolkit/clipboard_text.h"
#include "toolkit/user.h"

using namespace save_as;

namespace {

// Collects the table as tab-separated text in one growing block and puts it on the clipboard when
// saving ends. `open` has nothing to do, `write` appends and calls `grow` when room is short, and
// `close` hands the text over only after a good run but frees the block in any case.
class ClipboardWriter final : public DelimitedWriter {
public:
    ClipboardWriter() : DelimitedWriter("\t\r\n") {}

private:
    bool open(const char*) override { return true; }

    bool write(std::string_view bytes) override {
        if (bytes.size() > capacity_ - length_ && !grow(bytes.size())) return false;
        length_ += bytes.copy(text_ + length_, bytes.size());
        return true;
    }

    bool grow(size_t missing) {
        constexpr size_t least = 4000, most = INT32_MAX;
        // Grows by at least half: 0, 4000, 8000, 12000, 18000.
        size_t more = std::max({missing, least, size_t{capacity_ / 2}});
        // Compared by subtraction, so that the sum can't overflow.
        if (more > most - capacity_) return false;
        void* grown = kzstg_realc(table().context, text_, capacity_ + more, table().pool);
        if (!grown) return false;
        // Replaced only after success; until then `close` still has the old block to free.
        text_ = static_cast<char*>(grown);
        capacity_ += more;
        return true;
    }

    bool close(bool good) override {
        bool handedOver = good && handOver();
        kzstg_fee(table().context, text_);
        return handedOver;
    }

    bool handOver() const {
        if (!OpenClipboard(0)) return false;
        const bool taken = EmptyClipboard() && (length_ == 0 || platform::putClipboardText({text_, length_}));
        // `CloseClipboard` stands first so that it runs even when nothing was taken.
        return CloseClipboard() && taken;
    }

    char* text_ = nullptr;
    uint32_t length_ = 0;
    uint32_t capacity_ = 0;
};

}   // namespace

OS_SAVE* osSaveClipBegin(STG_CONTEXT* context, STG_POOL* pool, const char*, uint32_t rows, uint32_t columns,
                         uint32_t flags) {
    return beginSaving<ClipboardWriter>({context, pool, nullptr, rows, columns, flags});
}
