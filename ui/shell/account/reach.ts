const ANSWERS_WITHIN = 8000
/** So long an answer counts for what comes next. */
const HOLDS_FOR = 5000

const answered = new Map<string, number>()

async function answers(server: string): Promise<boolean> {
  if (performance.now() - (answered.get(server) ?? Number.NEGATIVE_INFINITY) < HOLDS_FOR) return true
  try {
    // What it says doesn't matter, nor whether a page may read it.
    const signal = AbortSignal.timeout(ANSWERS_WITHIN)
    await fetch(server, { mode: 'no-cors', cache: 'no-store', signal })
  } catch {
    return false
  }
  answered.set(server, performance.now())
  return true
}

/** Whether the cloud's servers answer at all: its own clients would go on trying for minutes. */
export const isReachable = async (servers: readonly string[]): Promise<boolean> =>
  (await Promise.all(servers.map(answers))).every(Boolean)
