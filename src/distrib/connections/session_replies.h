// Replies to a session's questions over a connection. They come through the session's own request queue, so that it carries out what
// is asked of it meanwhile.

#pragma once

#include "distrib/transport/connection.h"
#include "sessions/session_object.h"

SMI_REPLY_QUEUE* makeSessionReplies(ob_session_object* session);   // without a reference; null when there is no memory
