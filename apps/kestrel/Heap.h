// Tunes the C library's allocator for a short run that fills some tens of megabytes.
#pragma once

namespace Kestrel {

// Touching fresh memory 4 KB at a time costs a seventh of a page's time, and more in a virtual machine. This asks for
// huge pages and keeps freed memory for the next image. Where that cannot be had, nothing changes.
void PrepareHeap();

// Gives back the holes that a long run leaves between the small things that it keeps.
void TrimHeap();

} // namespace Kestrel
