import { succeeds } from '@/common/async'

const ANSWERS_WITHIN = 8000

/** What it says doesn't matter, nor whether a page may read it. */
const answers = (server: string) =>
  succeeds(fetch(server, { mode: 'no-cors', cache: 'no-store', signal: AbortSignal.timeout(ANSWERS_WITHIN) }))

/** Whether the cloud's servers answer at all: its own clients would go on trying for minutes. */
export const isReachable = async (servers: readonly string[]): Promise<boolean> =>
  (await Promise.all(servers.map(answers))).every(Boolean)
