// The program that executables begin with, as a resource of the run time: it is there wherever applications are built.

#include "objmgr/library/library.h"
#include "platform/resources.h"

extern "C" const std::byte applicationStub[], applicationStubEnd[];

namespace {

const platform::BinaryResource stub(library::stub_type, library::usual_stub, {applicationStub, applicationStubEnd});

}   // namespace
