// The stream that callers see: a position in the bytes of an element.

#pragma once

#include "platform/compound.h"
#include "platform/compound/document.h"

namespace compound {

// `document` is null for a stream of its own. Opens the element until the stream is released.
IStream* newStream(std::shared_ptr<Document> document, std::shared_ptr<Element> element, uint32_t mode);

}   // namespace compound
