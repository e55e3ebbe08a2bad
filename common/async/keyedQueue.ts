/** Jobs of one key run one after the other, in the order they came; different keys don't wait. */
export function createKeyedQueue() {
  const last = new Map<string, Promise<void>>()
  return {
    enqueue<T>(key: string, run: () => T | Promise<T>): Promise<T> {
      const result = (last.get(key) ?? Promise.resolve()).then(run)
      const settled = result
        .catch(() => {})
        .then(() => {
          if (last.get(key) === settled) last.delete(key)
        })
      last.set(key, settled)
      return result
    },
    /** Whether a job of this key runs or waits. */
    has: (key: string) => last.has(key),
  }
}
