const running = new Map<string, AbortController>()

/**
 * Runs long work under a name by which it can be cancelled. It ends with `owner` too, such as the page that asked
 * for it; a later job of the same name is one of its own.
 */
export async function runNamed<T>(
  name: string,
  work: (signal: AbortSignal) => T | Promise<T>,
  owner?: AbortSignal,
): Promise<T> {
  const stop = new AbortController()
  running.set(name, stop)
  try {
    return await work(owner ? AbortSignal.any([stop.signal, owner]) : stop.signal)
  } finally {
    if (running.get(name) === stop) running.delete(name)
  }
}

export const isRunningNamed = (name: string) => running.has(name)

/** False when nothing of this name runs. */
export function cancelNamed(name: string): boolean {
  running.get(name)?.abort()
  return running.delete(name)
}
