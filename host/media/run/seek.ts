/**
 * A time as FFmpeg reads it. It leaves out frames that begin before: a time rounded up to the next millisecond
 * would lose its own frame. What remains of a sum, such as 5e-17, it doesn't read at all.
 */
export const timeArg = (seconds: number) => Math.max(0, seconds).toFixed(6)
