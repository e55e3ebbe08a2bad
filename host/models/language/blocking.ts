/*
 * Asks the language model one question and returns its whole answer, repeating the request where
 * that can help. `chatBlocking` calls itself again in two cases: without a field the model
 * refuses, or after a pause when the server is busy. Once a success status has arrived, each
 * outcome goes through `finish`, which logs it and adds it to the transcript. `inVainUntil` is
 * shared by all calls, so one that waited in vain spares the others the same wait.
 */
import { abortableSleep } from '@/common/async'
import { messageOf } from '@/common/basics'
import type { ModelCallFailure, ModelCallRequest } from '@/common/models'
import { connectionFailure, type HttpAnswer, readText, sendOnline, withoutKey } from '@/host/ground/http'
import type { LogFile } from '@/host/ground/log'
import { chatBody, chatHeaders, hasMessages, refusalText } from '../chat/endpoint'
import type { ModelCall } from '../transcript'
import { readAnswer } from './answer'
import { addressFault, getConfig } from './settings'

/** What a system says of a connection to which nobody answers. */
const AWAY = /^(ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH)$/

type Fault = Pick<ModelCallFailure, 'code' | 'status'>

/**
 * Only codes that mean nobody answered become `away`. A connection that was made and then lost, as
 * with ECONNRESET, gets no code.
 */
const connectionFault = (error: unknown): Fault =>
  AWAY.test((error as NodeJS.ErrnoException).code ?? '') ? { code: 'away' } : {}

/**
 * Leaves out what the caller didn't set, and an empty tool list too, instead of sending empty
 * fields.
 */
const optional = ({ response_format, tools, tool_choice }: ModelCallRequest) => ({
  ...(response_format ? { response_format } : {}),
  ...(Array.isArray(tools) && tools.length > 0 && { tools }),
  ...(tool_choice ? { tool_choice } : {}),
})

/** Services count by the minute, and a server that loads its model takes about as long. */
const PAUSES_MS: readonly number[] = [2000, 8000, 20_000, 35_000]
/** Until then nobody waits again, since somebody did in vain: a run may have hundreds of questions. */
let inVainUntil = 0
/**
 * Separates a spent allowance from a busy minute, both of which may come as 429: no pause of
 * seconds brings back a daily quota.
 */
const IS_USED_UP = /insufficient_quota|credit|balance|per.?day|daily/i

const OWN_WISHES = ['temperature', 'max_tokens', 'response_format'] as const

/** One question, one whole answer; it may take as long as the model thinks. */
export async function chatBlocking(
  call: ModelCallRequest,
  signal: AbortSignal,
  records: { log: LogFile; transcript: { append(call: ModelCall): void } },
  [pause, ...pauses] = performance.now() < inVainUntil ? [] : PAUSES_MS,
) {
  const { log, transcript } = records
  const refuse = (error: string, fault: Fault = {}) => ({ ok: false as const, error, ...fault })
  const { baseUrl, apiKey, model: configured } = getConfig()
  if (!hasMessages(call)) return refuse('messages array is required')
  if (!baseUrl)
    return refuse('QWEN_BASE_URL (or BASE_URL fallback) is not set in .env (main process).', {
      code: 'unset',
    })
  // A missing key is only noted, since a server of one's own may need none.
  if (!apiKey) log.log('[chat-blocking] no API key configured — sending unauthenticated')
  const fault = addressFault(baseUrl)
  if (fault) return refuse(fault, { code: 'address' })

  const model = call.model || configured
  const url = `${baseUrl}/v1/chat/completions`
  // The optional fields are spread last, so they would win over fields of the same name from
  // `chatBody`.
  const body = JSON.stringify({ ...chatBody(call, model, false), ...optional(call) })
  const { messages } = call
  const toolCount = Array.isArray(call.tools) ? call.tools.length : 0
  log.log(
    `[chat-blocking] POST ${url} model=${model} msgCount=${messages.length} tools=${toolCount} bodyBytes=${Buffer.byteLength(body)}`,
  )
  let answer: HttpAnswer
  let text: string | undefined
  try {
    const headers = chatHeaders(apiKey)
    answer = await sendOnline({ url, method: 'POST', headers, body, signal, redirects: 0 })
    log.log(
      `[chat-blocking] response status=${answer.status} content-type=${answer.headers['content-type'] ?? ''}`,
    )
    if (!answer.isOk) {
      const reason = refusalText(await readText(answer), apiKey)
      log.warn(`[chat-blocking] upstream HTTP ${answer.status}: ${reason}`)
      // Servers name what their model doesn't take, as those that think set their own temperature.
      const unfit = OWN_WISHES.find((name) => call[name] !== undefined && reason.includes(`'${name}`))
      // The refused field becomes undefined, so the search above passes over it next time; with
      // three names in the list there are at most three such repeats. `pauses` isn't handed on, so
      // the repeat chooses its list of pauses afresh.
      if (unfit && answer.status === 400)
        return chatBlocking({ ...call, [unfit]: undefined }, signal, records)
      const isBusy = [429, 503, 529].includes(answer.status) && !IS_USED_UP.test(reason)
      // `pause` is the head of the list and the tail goes to the next attempt: 2, 8, 20 and 35
      // seconds, 65 in all. After the fourth the list is empty, and a further busy answer is
      // final. Within the time set by `inVainUntil` the list is empty from the start.
      if (isBusy && pause) {
        // Inside the `try`, so an error thrown by the sleep is handled like one of the request.
        await abortableSleep(pause, signal)
        return chatBlocking(call, signal, records, pauses)
      }
      // Reached only when no pause is left. For the next five minutes new calls are still sent,
      // but give up at their first busy answer.
      if (isBusy) inVainUntil = performance.now() + 300_000
      return refuse(`Upstream HTTP ${answer.status}: ${reason}`, { status: answer.status })
    }
  } catch (error) {
    log.warn(`[chat-blocking] request error: ${messageOf(error)}`)
    // The signal decides and not the kind of error, because an abort can surface as an ordinary
    // connection failure.
    if (signal.aborted) return { ...refuse('aborted'), aborted: true }
    return { ...refuse(connectionFailure(error), connectionFault(error)), aborted: false }
  }

  // Refusals before this point, HTTP errors included, don't reach the transcript. `text` is still
  // undefined if reading the body failed, hence the length 0 in the log.
  const finish = <Answer extends { ok: boolean; fullText?: string; error?: string }>(
    reason: string,
    result: Answer,
  ) => {
    const { fullText, error } = result
    log.log(
      `[chat-blocking] finish reason=${reason} bodyLen=${text?.length ?? 0} textLen=${fullText?.length ?? 0}`,
    )
    transcript.append({ requestId: call.requestId, model, messages, fullText, error })
    return result
  }
  try {
    text = await readText(answer)
  } catch (error) {
    log.warn(`[chat-blocking] response error: ${messageOf(error)}`)
    if (signal.aborted) return finish('error', { ...refuse('aborted'), aborted: true })
    return finish('error', refuse(connectionFailure(error), connectionFault(error)))
  }
  const read = readAnswer(text)
  if (read.reason !== 'done') {
    // The error may quote the start of the body, and a server may repeat the key there, so it is
    // stripped before logging and returning.
    const error = withoutKey(read.error, apiKey)
    if (read.reason === 'parse-error') log.warn(`[chat-blocking] JSON parse failed: ${error}`)
    return finish(
      read.reason,
      refuse(error, read.reason === 'upstream-error' ? { status: read.status } : { code: 'unreadable' }),
    )
  }
  if (toolCount > 0) log.log(`[chat-blocking] toolCalls=${read.toolCalls?.length ?? 'none'}`)
  // An answer proves that the server has room again, so later calls may wait as usual.
  inVainUntil = 0
  // `rest` carries the finish reason, tool calls, message and `answeredModel`, the name given by
  // the server; `model` is the one asked for.
  const { fullText, reason, ...rest } = read
  return finish(reason, { ok: true as const, fullText, totalChars: fullText.length, reason, ...rest, model })
}
