/**
 * Options of FFmpeg for small files: by itself it starts threads for all cores, which costs more than the work that
 * they share.
 */
export const inOneThread = (options: readonly string[]): string[] => [
  ...['-filter_threads', '1', '-filter_complex_threads', '1'],
  ...options.flatMap((option) => (option === '-i' ? ['-threads', '1', option] : [option])),
]
