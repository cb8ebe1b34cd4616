// "SSLServiceProvider", the object through which scripts set and read what holds for all secured connections (settings.h).

#pragma once

namespace security {

void offerProvider();

}   // namespace security
