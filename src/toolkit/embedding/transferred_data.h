// Data that lies in blocks, seen as an object: the clipboard's, and what another program lets somebody drop.
//
// A storage is a block with the bytes of a compound file. Whoever asks gets a copy.

#pragma once

#include <memory>
#include <vector>

#include "toolkit/embedding.h"

namespace platform::embedding {

class BlockSource {
public:
    virtual ~BlockSource() = default;
    virtual std::vector<uint32_t> formats() = 0;
    virtual HGLOBAL copyOf(uint32_t format) = 0;   // the caller's; a bitmap for CF_BITMAP. 0 when it isn't there
};

uint32_t mediumOf(uint32_t format);                          // TYMED_…, as data of this format is handed over
HGLOBAL blockOf(const FORMATETC& format, STGMEDIUM* data);   // takes the data over; 0 when it can't be a block
HRESULT mediumOfBlock(uint32_t format, HGLOBAL block, STGMEDIUM* out);   // takes the block over
HRESULT newTransferredData(std::unique_ptr<BlockSource> source, IDataObject** out);

}   // namespace platform::embedding
