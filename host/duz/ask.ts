import { attempt, isRecord } from '@/common/basics'
import { readText, send } from '@/host/ground/http'
import { type BackendPlace, backendPlace } from './place'

const WITHIN_MS = 30_000

interface BackendQuestion {
  method?: 'GET' | 'POST' | 'DELETE'
  json?: unknown
  signal?: AbortSignal
  /** Another one than the usual, to try it. */
  place?: BackendPlace
}

interface BackendAnswer {
  status: number
  isOk: boolean
  /** Null when the answer is no JSON; a text then stands in `detail`. */
  body: unknown
}

function parsed(text: string, type = ''): unknown {
  if (!text) return null
  return attempt(() => JSON.parse(text), /json/.test(type) ? null : { detail: text })
}

/** Asks the editing backend with its key; fails when there is no answer. */
export async function askBackend(path: string, question: BackendQuestion = {}): Promise<BackendAnswer> {
  const { method = 'GET', json, signal } = question
  const { baseUrl, key } = question.place ?? (await backendPlace())
  const answer = await send({
    url: baseUrl + path,
    method,
    signal,
    within: WITHIN_MS,
    headers: {
      Authorization: `Bearer ${key}`,
      ...(json !== undefined && { 'Content-Type': 'application/json' }),
    },
    body: json === undefined ? undefined : JSON.stringify(json),
  })
  const { status, isOk, headers } = answer
  return { status, isOk, body: parsed(await readText(answer), headers['content-type']) }
}

const textIn = (body: unknown, name: string) =>
  isRecord(body) && typeof body[name] === 'string' ? (body[name] as string) : ''

/** What is known of a thing of the backend; a refusal is told in its own words. */
export async function duzGet<Answer>(path: string): Promise<Answer> {
  const { isOk, status, body } = await askBackend(path)
  if (isOk) return body as Answer
  const said = textIn(body, 'detail') || textIn(body, 'message')
  throw Object.assign(new Error(said || `HTTP ${status} ${path}`), { status })
}
