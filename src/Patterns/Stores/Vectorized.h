// Marks an integer loop that is worth compiling twice: for any processor, and for those with 256-bit vectors. The
// program picks one when it starts; both give the same results.
#pragma once

#if defined(__x86_64__) && defined(__GLIBC__) && !defined(__clang__) && !defined(KESTREL_SANITIZED)
#define KESTREL_VECTORIZED [[gnu::target_clones("avx2", "default")]]
#elif defined(__clang__) && defined(KESTREL_SANITIZED)
// No comparison in such a loop leads a fuzzer anywhere, and following each takes most of its time.
#define KESTREL_VECTORIZED [[clang::no_sanitize("coverage")]]
#else
#define KESTREL_VECTORIZED
#endif
