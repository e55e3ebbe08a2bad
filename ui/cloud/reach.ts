const ANSWERS_WITHIN = 8000
/** So long an answer counts for what comes next. */
const HOLDS_FOR = 5000

let answeredAt = Number.NEGATIVE_INFINITY

/** Whether the servers answer at all: the cloud's own clients would go on trying for minutes. */
export async function isReachable(servers: readonly string[]): Promise<boolean> {
  if (performance.now() - answeredAt < HOLDS_FOR) return true
  const signal = AbortSignal.timeout(ANSWERS_WITHIN)
  try {
    // What they say doesn't matter, nor whether a page may read it.
    await Promise.all(servers.map((server) => fetch(server, { mode: 'no-cors', cache: 'no-store', signal })))
  } catch {
    return false
  }
  answeredAt = performance.now()
  return true
}
