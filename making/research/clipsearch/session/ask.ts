import { withPatience } from '@/common/async'
import { messageOf, sleep } from '@/common/basics'
import { isCancel } from '@/making/model'
import { inLane } from './lanes'
import type { SearchSession } from './session'

/** Waits before a source that has had too many questions gets one again. */
const SOURCE_RETRY_MS = [1500]
/** Whoever asks for a longer rest is left out meanwhile: nobody waits minutes for one source. */
const LONGEST_REST_MS = 20_000

const TOO_MANY = /\b429\b|too many requests/i
const NOT_REACHED =
  /ETIMEDOUT|ECONNREFUSED|ECONNRESET|ENOTFOUND|EAI_AGAIN|EHOSTUNREACH|ENETUNREACH|fetch failed|socket hang up|\bHTTP 202\b|Bot-Prüfung|bot check|vqd-Token/i

const isTooMany = (error: unknown): boolean => TOO_MANY.test(messageOf(error))

/** How long a server asks to be left in peace; 0 when it doesn't say. */
function retryAfterMs(error: unknown): number {
  const { retryAfter, headers } = Object(error) as { retryAfter?: unknown; headers?: Record<string, unknown> }
  const given = Number(retryAfter ?? headers?.['retry-after'])
  if (Number.isFinite(given) && given > 0) return given * 1000
  const said = /retry[- ]after[:\s]+(\d+(?:\.\d+)?)/i.exec(messageOf(error))?.[1]
  return said ? Number(said) * 1000 : 0
}

/** The libraries are asked for pictures and for clips, and count as one. */
const groupOf = (source: string): string =>
  ['Pixabay', 'Pexels'].find((library) => source.toLowerCase().includes(library.toLowerCase())) ?? source

async function tries<T>(session: SearchSession, group: string, ask: () => Promise<readonly T[]>) {
  for (let attempt = 1; ; attempt++) {
    const rest = (session.cool.get(group) ?? 0) - Date.now()
    if (rest > LONGEST_REST_MS) return []
    if (rest > 0) await sleep(rest)
    try {
      return await inLane(session.lanes, group, async () => (session.blocked.has(group) ? [] : await ask()))
    } catch (error) {
      if (isCancel(error)) throw error
      const message = messageOf(error)
      if (!isTooMany(error)) {
        if (!NOT_REACHED.test(message)) console.warn('[webClipSearch]', message)
        else if (!session.blocked.has(group)) {
          session.blocked.add(group)
          console.warn(`[webClipSearch] ${group}: ${message} — in dieser Suche nicht mehr gefragt`)
        }
        return []
      }
      const wait = retryAfterMs(error) || SOURCE_RETRY_MS[attempt - 1]
      if (wait) session.cool.set(group, Math.max(session.cool.get(group) ?? 0, Date.now() + wait))
      if (attempt > SOURCE_RETRY_MS.length) {
        console.warn(
          `[webClipSearch] ${group}: ${message} — nach ${attempt} Versuchen diese Frage ausgelassen, die Seite bleibt gefragt`,
        )
        return []
      }
      console.warn(
        `[webClipSearch] ${group}: ${message} — ${Math.round(wait! / 1000)} s warten, dann noch einmal`,
      )
    }
  }
}

/** One question to one source. A source that fails costs its own answers, never the search. */
export async function askSource<T>(
  session: SearchSession,
  source: string,
  ask: () => Promise<readonly T[] | null | undefined>,
): Promise<readonly T[]> {
  const group = groupOf(source)
  if (session.blocked.has(group)) return []
  const started = Date.now()
  try {
    return await tries(session, group, async () => {
      const found = await ask()
      return Array.isArray(found) ? found : []
    })
  } finally {
    session.sourceMs.set(group, (session.sourceMs.get(group) ?? 0) + Date.now() - started)
  }
}

/** Loads a picture, and once more when its site had too many questions. */
export const withPictureRetry = <T>(load: () => Promise<T>): Promise<T> =>
  withPatience(load, { pauses: SOURCE_RETRY_MS, isPassing: isTooMany })
