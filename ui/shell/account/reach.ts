const ANSWERS_WITHIN = 8000

async function answers(server: string): Promise<boolean> {
  try {
    // What it says doesn't matter, nor whether a page may read it.
    const signal = AbortSignal.timeout(ANSWERS_WITHIN)
    await fetch(server, { mode: 'no-cors', cache: 'no-store', signal })
    return true
  } catch {
    return false
  }
}

/** Whether the cloud's servers answer at all: its own clients would go on trying for minutes. */
export const isReachable = async (servers: readonly string[]): Promise<boolean> =>
  (await Promise.all(servers.map(answers))).every(Boolean)
