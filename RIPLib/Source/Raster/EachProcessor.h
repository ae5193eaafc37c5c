// For the hot loops over rows: compiles a function once for plain processors and once for those with wide registers.
#pragma once

#ifdef __x86_64__
#define EACH_PROCESSOR [[gnu::target_clones("avx2", "default")]]
#else
#define EACH_PROCESSOR
#endif
