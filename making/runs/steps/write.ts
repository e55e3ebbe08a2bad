/** Writes the newest state, one write after the other; whoever asks waits until what he has is written. */
export function createWriter(save: () => Promise<unknown>) {
  let last: Promise<unknown> = Promise.resolve()
  let next: Promise<void> | null = null
  return (): Promise<void> => {
    next ??= last.then(async () => {
      next = null
      last = Promise.resolve(save()).catch((error) => console.error('[runs] not written:', error))
      await last
    })
    return next
  }
}
