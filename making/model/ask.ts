import { messageOf } from '@/common/basics'
import {
  type ModelCallRequest,
  type ModelCallSuccess,
  type ModelMessage,
  withoutThoughts,
} from '@/common/models'
import { cancelError, isCancel, unlessStopped } from './cancel'
import { readWhole, type Said } from './parts'
import { USUAL_ROOM } from './room'
import { SCRIPT_CALL_TIMEOUT_MS, withCallTimeout } from './timeout'
import type { QwenTransport } from './transport'

/** How much of a refused answer goes back with its faults; of one that may be longer, all of it. */
const REPAIR_DRAFT_CHARS = 16_000
const CHARS_PER_TOKEN = 4
/** What servers answer that a request asks for more than their model has. */
const REFUSED = new Set([400, 413, 422])

/** What a check says of an answer; faults are English, for the model to read. */
export type Verdict<T extends object = object> =
  | ({ ok: true } & T)
  | {
      ok: false
      errors: string[]
      /** What the model goes on from, where that is more than its last answer. */
      draft?: unknown
    }

/** What callers hear of the attempts, to show progress and to cancel. */
export interface AttemptListeners {
  onRequestId?: (requestId: string) => void
  onAttempt?: (attempt: number, attempts: number) => void
}

interface ModelQuestion<T extends object> extends AttemptListeners {
  transport: QwenTransport
  system: string
  user: string
  temperature: number
  maxTokens: number
  /** Learns which attempt it is, so that it can be strict at first and lenient in the end. */
  validate: (answer: unknown, attempt: number, attempts: number) => Verdict<T> | Promise<Verdict<T>>
  attempts?: number
}

let requests = 0

/** One call within its time limit; gives the answer or raises what went wrong. */
export async function callModel(
  transport: QwenTransport,
  request: Omit<ModelCallRequest, 'requestId'>,
  onRequestId?: AttemptListeners['onRequestId'],
): Promise<ModelCallSuccess> {
  const requestId = `autovideo_${Date.now()}_${++requests}`
  onRequestId?.(requestId)
  const answer = await withCallTimeout(
    transport.chatBlocking({ ...request, requestId }),
    SCRIPT_CALL_TIMEOUT_MS,
    {
      label: 'Das Sprachmodell',
      onExpire: () => transport.cancelBlocking(requestId),
      address: transport.address,
    },
  )
  if (answer.ok) return { ...answer, fullText: withoutThoughts(answer.fullText) }
  if (answer.aborted) throw cancelError()
  if (REFUSED.has(answer.status ?? 0) && (request.max_tokens ?? 0) > USUAL_ROOM)
    return callModel(transport, { ...request, max_tokens: USUAL_ROOM }, onRequestId)
  throw new Error(answer.error || 'Qwen-Anfrage fehlgeschlagen.')
}

const repairMessage = (faults: readonly string[]): string =>
  [
    'Your JSON failed validation:',
    ...faults.map((fault) => `- ${fault}`),
    'Return corrected JSON only. No prose, no code fences.',
  ].join('\n')

/** Asks for JSON and sends its faults back until it passes; when the model breaks off over that, its latest answer counts. */
export async function askModelJson<T extends object>({
  transport,
  system,
  user,
  temperature,
  maxTokens,
  validate,
  attempts = 2,
  onRequestId,
  onAttempt,
}: ModelQuestion<T>): Promise<{ ok: true } & T> {
  const question: ModelMessage[] = [
    { role: 'system', content: system },
    { role: 'user', content: user },
  ]
  let messages = question
  let faults = ['Keine Antwort vom Modell.']
  let latest: unknown
  const orLatest = async (failure: unknown) => {
    const verdict = latest && !isCancel(failure) ? await validate(latest, attempts - 1, attempts) : undefined
    if (!verdict?.ok) throw failure
    console.warn('[model] goes on with an earlier answer:', messageOf(failure))
    return verdict
  }
  for (let attempt = 0; attempt < attempts; attempt++) {
    onAttempt?.(attempt + 1, attempts)
    const asked = messages
    const say = async (soFar: readonly ModelMessage[] = []) => {
      const room = { temperature, max_tokens: maxTokens, response_format: { type: 'json_object' } }
      return (await callModel(transport, { messages: [...asked, ...soFar], ...room }, onRequestId)).fullText
    }
    let said: Said
    try {
      said = await readWhole(await say(), say)
    } catch (error) {
      return orLatest(error)
    }
    const { answer, text, parts } = said
    const verdict: Verdict<T> = answer
      ? await validate(answer, attempt, attempts)
      : { ok: false, errors: ['Antwort war kein gültiges JSON.'] }
    if (verdict.ok) return verdict
    if (answer && attempt < attempts - 1) latest = answer
    faults = verdict.errors
    const draft = verdict.draft ? JSON.stringify(verdict.draft) : text
    messages = [
      ...question,
      {
        role: 'assistant',
        content: draft.slice(0, Math.max(REPAIR_DRAFT_CHARS, CHARS_PER_TOKEN * maxTokens * parts)),
      },
      { role: 'user', content: repairMessage(faults) },
    ]
  }
  return orLatest(new Error(`Qwen-Antwort unbrauchbar: ${faults.join(' ')}`))
}

interface WorldQuestion extends Pick<AttemptListeners, 'onRequestId'> {
  transport: QwenTransport
  system: string
  user: string
}

/** Any JSON object, or null when the model gives none: for work that goes on without it. */
export async function askWorldJson(question: WorldQuestion): Promise<object | null> {
  if (!question.transport?.chatBlocking) return null
  const { world } = await askModelJson<{ world: object }>({
    ...question,
    temperature: 0.2,
    maxTokens: 8192,
    validate: (answer) =>
      typeof answer === 'object' && answer !== null
        ? { ok: true, world: answer }
        : { ok: false, errors: ['Kein JSON-Objekt.'] },
  }).catch(unlessStopped({ world: null }, '[autovideo] world research skipped:'))
  return world
}
