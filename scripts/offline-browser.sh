#!/bin/sh
# The browser of the tests' application, which can't connect to other computers. The last switch hides its warning
# about the first.
exec "$ONLINE_BROWSER" --host-resolver-rules="MAP * ~NOTFOUND, EXCLUDE localhost" --test-type "$@"
