/** Bytes that a window may send to the host at once. */
export const LARGEST_MESSAGE = 1024 ** 3
