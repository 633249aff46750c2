// Read-only data that chunks of several streams share, found by key. A chunk with a key holds one
// reference to the key's entry in a table of the process; a chunk without one owns its data.
#pragma once

#include "ozr_random.h"

namespace ozr {

/// Lets a new chunk share data under its key: that of the key's entry when it has the same size and
/// bytes, else its own in a new entry. When neither can be, the chunk loses its key.
void share_data(rsgChunk& chunk);

/// Counts another reference for a copy of the chunk. False when the chunk holds none.
bool add_reference(const rsgChunk& chunk);

/// Drops the chunk's reference, and the data with the last one. False when the chunk holds none.
bool drop_reference(const rsgChunk& chunk);

}  // namespace ozr
