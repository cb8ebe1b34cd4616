// Pixels of a document as a metafile, as windows keep and print it.
//
// Texts and sheets have few colours and much white. So most pictures take a byte for each pixel, and runs of equal ones two.

#pragma once

#include "messages.h"
#include "toolkit/metafile.h"

namespace documents {

HMETAFILE metafileOf(const Pixels& pixels);   // 0 without memory

}   // namespace documents
