/*
 * Sends requests to the PC and sorts their failures: PcAway when no answer came from it, otherwise
 * an error built from its refusal. Unless the place has the role 'pc', the outcome also sets one
 * shared flag, and a change of that flag is told to the pages. While the flag says away, a loop
 * keeps asking /health.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { jsonOrNull } from '@/common/basics'
import { connectionFailure, type HttpAnswer, type HttpRequest, readText, send } from '@/host/ground/http'
import { notifyPages } from '@/host/handlers'
import { connectedPc, HOST_RELAY, type PcPlace } from './place'

/** Nobody answered, or something between here and the PC answered for it. */
export class PcAway extends Error {
  override readonly name = 'PcAway'
  readonly code = 'ENOPC'
  constructor(cause: unknown) {
    super(`Der PC antwortet nicht. ${connectionFailure(cause)}`, { cause })
  }
}

let isAway = false

const LOOKS_AGAIN_MS = 5000

/** Told once for each change, to all windows. */
export function noteReached(isReached: boolean) {
  if (isAway === !isReached) return
  isAway = !isReached
  notifyPages('remote:state', { online: isReached })
  if (isAway) void lookForIt()
}

/** Whoever reads that it is away has to learn that it is back. */
async function lookForIt() {
  while (isAway) {
    await sleep(LOOKS_AGAIN_MS, undefined, { ref: false })
    const pc = connectedPc()
    if (!pc) return
    // The outcome is dropped here because askPc has already passed it to noteReached, which is
    // what ends the loop. The body is drained unread so that it does not hold its connection.
    await askPc(pc, '/health', { within: LOOKS_AGAIN_MS }).then(
      ({ body }) => body.resume(),
      () => {},
    )
  }
}

const BETWEEN = new Set([502, 503, 504])

interface Question extends Omit<HttpRequest, 'url'> {
  json?: unknown
}

/** Asks the program on the PC; a refusal fails with what it says. */
export async function askPc(pc: PcPlace, path: string, question: Question = {}): Promise<HttpAnswer> {
  const { json, ...request } = question
  const headers = { Authorization: `Bearer ${pc.key}`, 'X-ZQ-Role': pc.role, ...request.headers }
  const url = pc.base + (pc.role === 'pc' ? '' : HOST_RELAY) + path
  const sent =
    json === undefined
      ? { ...request, url, headers }
      : {
          method: 'POST',
          ...request,
          url,
          headers: { ...headers, 'Content-Type': 'application/json' },
          body: JSON.stringify(json),
        }
  let answer: HttpAnswer
  try {
    answer = await send(sent)
    // Thrown inside the try, so a 503 ends as PcAway like a broken connection, while a 500 goes on
    // to refusal.
    if (BETWEEN.has(answer.status)) throw new Error(`HTTP ${answer.status}`)
  } catch (error) {
    // A caller that gave up proves nothing about the PC, so the flag stays as it was.
    if (request.signal?.aborted) throw error
    if (pc.role !== 'pc') noteReached(false)
    throw new PcAway(error)
  }
  // Comes before the check of isOk: even a 403 shows that the PC is there.
  if (pc.role !== 'pc') noteReached(true)
  if (!answer.isOk) throw refusal(answer.status, await readText(answer, 1024 ** 2))
  return answer
}

/**
 * An empty body gives null, where JSON.parse would throw.
 */
export const askPcJson = async <Answer>(pc: PcPlace, path: string, question?: Question): Promise<Answer> =>
  JSON.parse((await readText(await askPc(pc, path, question))) || 'null')

function refusal(status: number, text: string): Error {
  if (status === 401 || status === 403)
    return new Error('Der PC nimmt den Schlüssel dieses Computers nicht an.')
  const { error, code } = jsonOrNull<{ error?: string; code?: string }>(text) ?? {}
  if (error) return Object.assign(new Error(error), { code, status })
  return Object.assign(new Error(`Der PC hat abgelehnt: HTTP ${status}.`), { status })
}
