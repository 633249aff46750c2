// Read-only data that chunks of several streams share, found by key. A chunk with a key holds one
// reference to the key's entry in a table of the process; a chunk without one owns its data.
#pragma once

#include "ozr_generators.h"

namespace ozr {

/// Where a chunk's key and data come from: a file may be damaged or forged.
enum class Origin { caller, file };

/// Lets a new chunk share data under its key: that of the key's entry, else its own in a new entry.
/// The entry must be as long as the chunk, and hold the same bytes when those are from a file.
/// Where neither can be, the chunk loses its key.
void share_data(rsgChunk& chunk, Origin origin);

/// Counts another reference for a copy of the chunk. False when the chunk holds none.
bool add_reference(const rsgChunk& chunk);

/// Drops the chunk's reference, and the data with the last one. False when the chunk holds none.
bool drop_reference(const rsgChunk& chunk);

}  // namespace ozr
