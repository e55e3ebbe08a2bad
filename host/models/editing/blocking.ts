/*
 * Asks the editing model one question without streaming and turns whatever comes back into a
 * result with `ok` true or false. `chat` checks messages, key and address before anything goes
 * out, then collects the body as far as it arrives. The outcome is decided in a fixed order: HTTP
 * refusal, broken connection, error inside the body, unreadable body, and only then text. The body
 * passes through `withoutKey` once, before any later step logs it or hands it back.
 */
import { jsonOrNull, messageOf } from '@/common/basics'
import type { ChatCall } from '@/host/bridge'
import { connectionFailure, type HttpAnswer, sendOnline, textPieces, withoutKey } from '@/host/ground/http'
import type { LogFile } from '@/host/ground/log'
import { chatBody, chatHeaders, hasMessages, refusalText } from '../chat/endpoint'
import { decodeChatBody } from './decode'
import { addressOf, getConfig } from './settings'

interface Completion {
  choices?: { message?: { content?: unknown }; text?: unknown }[]
  message?: { content?: unknown }
  content?: unknown
}

/**
 * The cast checks nothing; the optional chaining does, so null, a number or a missing level gives
 * undefined instead of throwing.
 */
const contentOf = (json: unknown): unknown => (json as Completion | null)?.choices?.[0]?.message?.content

/**
 * `||` and not `??`, so an empty string also moves on to the next place: content '' beside text
 * 'Ja' gives 'Ja'. A non-empty value that is no string comes back as it is, and `chat` has to
 * check the type.
 */
function textOf(json: unknown): unknown {
  const record = json as Completion | null
  return contentOf(json) || record?.choices?.[0]?.text || record?.message?.content || record?.content || ''
}

/**
 * A break in the middle doesn't throw: what came so far is returned together with `broken`, so
 * that `chat` can still look for a whole answer in it.
 */
async function readAsFarAsItGoes(answer: HttpAnswer): Promise<{ body: string; broken?: string }> {
  let body = ''
  try {
    for await (const text of textPieces(answer.body)) body += text
    return { body }
  } catch (error) {
    return { body, broken: connectionFailure(error) }
  }
}

/**
 * Only a body that parses as a whole counts, for instance one that lost nothing but trailing
 * spaces. Half a JSON text, or a cut stream of `data:` lines, gives null.
 */
function salvaged(body: string): string | null {
  const content = contentOf(jsonOrNull(body))
  return typeof content === 'string' && content ? content : null
}

/** One question to the editing model, whose augmentation may take minutes before it says a word. */
export async function chat(call: ChatCall, log: LogFile, signal?: AbortSignal) {
  const refuse = (error: string) => ({ ok: false as const, error })
  const { baseUrl, apiKey, model: configured } = getConfig()
  if (!hasMessages(call)) return refuse('messages array is required')
  if (!apiKey) return refuse('API_KEY (or ZQ_MODEL_API_KEY) is not set in .env (main process).')
  const model = call.model || configured
  const url = addressOf('/v1/chat/completions', baseUrl)
  if (!url) return refuse('Invalid base URL: Invalid URL')
  const note = (...fields: string[]) => `[chat-blocking] ${fields.join('  ')}`
  // Serialized once, so that the byte count in the log belongs to exactly the text that is sent.
  const sent = JSON.stringify(chatBody(call, model, false))
  const count = call.messages.length
  log.log(
    note(
      `POST ${url}`,
      `model=${model}`,
      `msgCount=${count}`,
      `bodyBytes=${Buffer.byteLength(sent)}`,
      'stream=false',
    ),
  )

  let answer: HttpAnswer
  let received: { body: string; broken?: string }
  try {
    const request = { url, method: 'POST', headers: chatHeaders(apiKey), body: sent }
    answer = await sendOnline({ ...request, redirects: 0, signal })
    log.log(
      note('response', `status=${answer.status}`, `content-type=${answer.headers['content-type'] ?? ''}`),
    )
    received = await readAsFarAsItGoes(answer)
  } catch (error) {
    log.warn(note(`request error: ${messageOf(error)}`))
    return refuse(connectionFailure(error))
  }
  const { status } = answer
  const { broken } = received
  const body = withoutKey(received.body, apiKey)
  // Comes before the look at `broken`: a refusal whose body broke off is still reported with its
  // HTTP status.
  if (!answer.isOk) {
    const reason = refusalText(body, apiKey)
    log.warn(note(`upstream HTTP ${status}: ${reason}`))
    return { ...refuse(`Upstream HTTP ${status}: ${reason}`), status }
  }

  // Logs the outcome and passes the result through; the type parameter keeps the exact shape of
  // each outcome for the callers.
  const finish = <Answer extends object>(reason: string, result: Answer, textLength = 0) => {
    log.log(note(`finish reason=${reason}`, `bodyLen=${body.length}`, `textLen=${textLength}`))
    return result
  }
  if (broken !== undefined) {
    log.warn(note(`response error: ${broken}`, `bodyBuf.length=${body.length}`))
    const fullText = salvaged(body)
    if (fullText === null) return finish('error', refuse(broken))
    const totalChars = fullText.length
    // `ok` stays true although the connection broke, since the text is whole; `reason` and `error`
    // tell the caller about the break.
    const rest = { ok: true as const, fullText, totalChars, reason: 'error', error: broken, model }
    return finish('error-salvaged', rest, totalChars)
  }
  const { json, text, error, errorStatus } = decodeChatBody(body)
  if (error !== null) {
    log.warn(note(`upstream error: ${error}`))
    // A status named in the body wins over the HTTP status, which says success at this point: an
    // error with status 400 inside a 200 answer is reported as 400.
    return finish('upstream-error', { ...refuse(error), status: errorStatus ?? status, body: json })
  }
  // Covers an empty body as well. Past this point an empty `text` means that `json` is not null,
  // which `Object.keys` below relies on.
  if (json === null && !text) {
    log.warn(note('unparseable body', `preview=${JSON.stringify(body.slice(0, 200))}`))
    return finish(
      'parse-error',
      refuse(`Server response wasn't JSON or SSE. First 200 chars: ${body.slice(0, 200)}`),
    )
  }
  // Joined stream pieces go first; for a body that was one JSON text they are empty and `textOf`
  // searches the object.
  const fullText = text || textOf(json)
  if (typeof fullText !== 'string') {
    const keys = Object.keys(json as object).join(',')
    return finish('parse-empty', refuse(`Unexpected JSON shape: keys=${keys}`))
  }
  const totalChars = fullText.length
  const result = { ok: true as const, status, fullText, totalChars, reason: 'done', model, body: json }
  return finish('done', result, totalChars)
}
