const HEAD_BYTES = 64

/** Whether a page or a message came in place of a film, a picture or a sound: some servers call that a success. */
export function isMessage(bytes: Uint8Array): boolean {
  try {
    // The head may end within a letter.
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes.subarray(0, HEAD_BYTES), {
      stream: true,
    })
    return !/(?![\t\n\r])\p{Cc}/u.test(text)
  } catch {
    return false
  }
}
