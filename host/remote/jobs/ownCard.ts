import { setTimeout as sleep } from 'node:timers/promises'
import { readBytes, send } from '@/host/ground/http'
import { askPc, askPcJson, PcAway } from '../ask'
import type { LocalEngineStore } from '../localEngines'
import type { PcPlace } from '../place'

/** What the PC's run asks of this device's generation server. */
interface Wish {
  id: string
  method: string
  path: string
  type?: string
  /** As base64. */
  body?: string
}

const WITHIN_MS = 40_000
const AGAIN_AFTER_MS = 3000

async function ask(server: string, { method, path, type, body }: Wish) {
  // Anything else could name another server of this network in front of its path.
  if (!path.startsWith('/')) throw new Error(`No path: ${path}`)
  const answer = await send({
    url: server + path,
    method,
    headers: type ? { 'Content-Type': type } : {},
    body: body === undefined ? undefined : Buffer.from(body, 'base64'),
  })
  return { status: answer.status, type: answer.headers['content-type'], bytes: await readBytes(answer) }
}

/** Has the device's own server answer, and sends back what it says. */
async function grant(pc: PcPlace, job: string, server: string, wish: Wish) {
  const answer = await ask(server, wish).catch(() => ({
    status: 502,
    type: undefined,
    bytes: Buffer.alloc(0),
  }))
  const headers = { 'X-ZQ-Status': answer.status, 'Content-Type': answer.type ?? 'application/octet-stream' }
  const { body: told } = await askPc(pc, `${job}/wishes/${encodeURIComponent(wish.id)}`, {
    method: 'POST',
    headers,
    body: answer.bytes,
  })
  told.resume()
}

const lent = new Set<string>()

/** Pictures and shots of a run on the PC are drawn on this device's card, where the user wanted that for it. */
export async function lendCard(pc: PcPlace, job: string, engines: LocalEngineStore): Promise<void> {
  if (lent.has(job)) return
  lent.add(job)
  try {
    for (let hasEnded = false; !hasEnded; ) {
      const news = await askPcJson<{ wishes: Wish[]; hasEnded: boolean }>(pc, `${job}/wishes`, {
        within: WITHIN_MS,
      }).catch(async (error) => {
        if (!(error instanceof PcAway)) throw error
        await sleep(AGAIN_AFTER_MS, undefined, { ref: false })
        return { wishes: [], hasEnded: false }
      })
      hasEnded = news.hasEnded
      for (const wish of news.wishes)
        void grant(pc, job, engines.get().comfyUrl, wish).catch((error) =>
          console.warn('[Remote] an answer of the own card did not arrive:', error),
        )
    }
  } catch (error) {
    console.warn('[Remote] the own card is not used for this run:', error)
  } finally {
    lent.delete(job)
  }
}
