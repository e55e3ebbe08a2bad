/*
 * Talks to the voice server over HTTP: health, voice list, speech and unloading. Requests go
 * through one function that turns network trouble into a StudioError, while HTTP error statuses
 * are left to the callers. Listing voices and speaking first make sure that a server runs, which
 * may start the installed one. Speaking then activates the wanted engine before it asks for sound.
 */
import { attempt } from '@/common/basics'
import { createServer, EngineError } from '@/host/engines/child'
import { codeOf, messageOf } from '@/host/ground'
import { type HttpAnswer, readBytes, readText, send, TimeoutError } from '@/host/ground/http'
import { baseUrl, startCommand } from './address'
import { type StudioLine, synthBody } from './body'

const HEALTH_TIMEOUT_MS = 2500
const LIST_TIMEOUT_MS = 8000
const ACTIVATE_TIMEOUT_MS = 60_000
const SPEAK_TIMEOUT_MS = 10 * 60_000

/**
 * The status stays null when the server gave no HTTP answer at all, which tells a silent server
 * from one that refused.
 */
export class StudioError extends EngineError {
  constructor(
    message: string,
    code = 'EUNREACHABLE',
    readonly status: number | null = null,
  ) {
    super(message, code)
  }
}

/**
 * With a body the request becomes a JSON POST; without one, only the address and the time limit
 * are passed on.
 */
async function call(path: string, within = LIST_TIMEOUT_MS, body?: object): Promise<HttpAnswer> {
  const posted = body && {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  }
  try {
    return await send({ url: `${baseUrl()}${path}`, within, ...posted })
  } catch (error) {
    // The message rounds to whole seconds: the health limit of 2500 ms is shown as 3 s.
    if (error instanceof TimeoutError)
      throw new StudioError(`Zozid Arevid hat nach ${Math.round(within / 1000)} s nicht geantwortet`)
    const cause = codeOf(error) ?? messageOf(error)
    throw new StudioError(`Zozid Arevid ist nicht erreichbar (${baseUrl()}): ${cause}`)
  }
}

/**
 * Prefers the "detail" field, then the whole JSON, then the plain text: {"detail":"no sound"}
 * gives "no sound", and a bare "no" stays "no". An unreadable body gives an empty text, so the
 * HTTP error is still reported.
 */
async function detailOf(answer: HttpAnswer): Promise<string> {
  const text = await readText(answer).catch(() => '')
  const body = attempt(() => JSON.parse(text)) ?? text
  const detail = body.detail ?? body
  return (typeof detail === 'string' ? detail : JSON.stringify(detail)).slice(0, 400)
}

async function jsonOf(answer: HttpAnswer) {
  const text = await readText(answer).catch(() => '')
  return attempt(() => JSON.parse(text)) ?? {}
}

/**
 * Reports trouble as a value instead of throwing. An answer with a good status counts as healthy
 * even if its body can't be parsed; the defaults then fill in.
 */
export async function health() {
  const url = baseUrl()
  try {
    const answer = await call('/api/health', HEALTH_TIMEOUT_MS)
    const body = await jsonOf(answer)
    if (!answer.isOk)
      return { ok: false as const, reason: `Zozid Arevid antwortet mit HTTP ${answer.status}`, url }
    const { status = 'ok', model_loaded: loaded, device = 'unknown', version = null } = body
    return { ok: true as const, url, status, modelLoaded: Boolean(loaded), device, version }
  } catch (error) {
    return { ok: false as const, reason: messageOf(error), url }
  }
}

type Healthy = Extract<Awaited<ReturnType<typeof health>>, { ok: true }>

/**
 * The probe can only return a state or null, so the reason for its last failure is kept here for
 * ensureRunning.
 */
let reason = ''
const server = createServer<Healthy>({
  probe: async () => {
    const state = await health()
    if (state.ok) return state
    reason = state.reason
    return null
  },
  command: startCommand,
  readyWithinMs: 90_000,
})

/** Takes the server that answers, or starts the one that is installed here. Never fails. */
export async function ensureRunning() {
  const found = await server.ensure()
  // The started field is present only if this call had to start the server.
  if (found.health) return { ...found.health, ...(found.started && { started: true }) }
  const failed = (text: string) => ({ ok: false as const, reason: text, url: baseUrl() })
  if (found.why === 'missing')
    return failed(`${reason || 'Zozid Arevid antwortet nicht'} — und es ist hier nicht installiert`)
  if (found.why === 'failed') return failed(`Zozid Arevid konnte nicht gestartet werden: ${found.message}`)
  return failed('Zozid Arevid wurde gestartet, antwortet aber nicht')
}

export async function voices() {
  // The outcome isn't checked: if there is still no server, the request below throws with the
  // cause.
  await ensureRunning()
  const answer = await call('/api/voices')
  if (!answer.isOk) {
    const text = `Zozid Arevid: Stimmenliste HTTP ${answer.status} ${await detailOf(answer)}`
    // Passing undefined picks the default code, EUNREACHABLE, although the status is known.
    throw new StudioError(text, undefined, answer.status)
  }
  const { voices: list } = await jsonOf(answer)
  // Anything but a list counts as no voices, and absent details become null, so the entries have
  // one shape.
  return (Array.isArray(list) ? list : []).map(
    ({ id, name, gender = null, language = null, engine = null, source = null }) => ({
      id,
      name,
      gender,
      language,
      engine,
      source,
    }),
  )
}

/**
 * Throws when the server can't be reached or is too slow, but not on an HTTP error status; speak
 * then goes on to ask for sound.
 */
const activate = async (name: string) => {
  const answer = await call('/api/engines/activate', ACTIVATE_TIMEOUT_MS, { name })
  await readText(answer).catch(() => {})
}

export async function speak(line: StudioLine) {
  const text = (line.text ?? '').trim()
  // Checked first, so an empty line neither starts a server nor switches the engine.
  if (!text) throw new StudioError('Zozid Arevid: kein Text', 'EPARAM')
  const state = await ensureRunning()
  if (!state.ok) throw new StudioError(state.reason || 'Zozid Arevid ist nicht erreichbar')
  // Naming another engine alone would load it beside the active one for good.
  if (line.engine) await activate(line.engine)
  const answer = await call('/api/synthesize', SPEAK_TIMEOUT_MS, synthBody({ ...line, text }))
  const { status, headers } = answer
  if (!answer.isOk) {
    const detail = await detailOf(answer)
    const named = line.engine ? ` (${line.engine})` : ''
    const message = `Zozid Arevid${named}: HTTP ${status}${detail ? ` — ${detail}` : ''}`
    // Only status 500 is blamed on the engine; a 422, for example, gets EUNREACHABLE.
    throw new StudioError(message, status === 500 ? 'EENGINE' : 'EUNREACHABLE', status)
  }
  const data = await readBytes(answer)
  if (data.length === 0) throw new StudioError('Zozid Arevid hat keine Audiodaten geliefert', 'EEMPTY')
  const engine = headers['x-engine'] || line.engine || 'default'
  // A missing or unreadable duration or sample rate becomes 0, since NaN is falsy.
  return {
    data,
    durationS: Number(headers['x-audio-duration-sec']) || 0,
    sampleRate: Number(headers['x-sample-rate']) || 0,
    engine,
    model: `voicestudio:${engine}:${line.voice ?? ''}`,
  }
}

/** Frees the card: the server unloads an engine only when another one becomes active. */
export async function unload(): Promise<{ ok: true; unloaded: string[] }> {
  try {
    const answer = await call('/api/engines', HEALTH_TIMEOUT_MS)
    const { active, engines = [] } = await jsonOf(answer)
    const list = engines as { name: string; loaded?: boolean }[]
    const other = list.find(({ name }) => name !== active)
    // There must be another engine to switch to, and the active one must be loaded; otherwise
    // there is nothing to do.
    if (!other || !list.some(({ name, loaded }) => name === active && loaded))
      return { ok: true, unloaded: [] }
    // With qwen active and kokoro beside it, this activates kokoro and then qwen again, so the
    // chosen engine stays the same.
    await activate(other.name)
    await activate(active)
    return { ok: true, unloaded: [active] }
  } catch {
    return { ok: true, unloaded: [] }
  }
}

export const stopVoiceStudio = () => server.stop()
