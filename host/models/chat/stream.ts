/*
 * Posts a chat request, reads the answer line by line and hands each piece of text to the caller's
 * events while gathering the whole. `sendOnline` waits for the answer under `connectMs`; after
 * that `watched` gets the limits for the first text and for gaps. Failed and cancelled requests
 * come back as a `StreamAnswer`, after the matching closing event.
 */
import type { StreamAnswer, StreamEnd, StreamFailure, StreamPhase, StreamPiece } from '@/host/bridge'
import {
  connectionFailure,
  type HttpAnswer,
  linesOf,
  readText,
  sendOnline,
  TimeoutError,
  withoutKey,
} from '@/host/ground/http'
import type { LogFile } from '@/host/ground/log'
import { chatHeaders, refusalText } from './endpoint'
import { parseSseLine } from './streamLine'
import { IDLE, NO_TEXT, STREAM_LIMITS, watched } from './watch'

/** How one kind of model server is spoken of, in its log and to the user. */
export interface StreamWords {
  /** Before each line of the log. */
  prefix: string
  /** Between the fields of a line. */
  gap: string
  unreachable(url: string, seconds: number): string
  noText(seconds: number): string
  /** Logs what comes from the network, for servers with frames of their own. */
  logsPieces?: boolean
}

/**
 * A full run gives the phases `sending`, `connected` and `streaming`, then the pieces, then
 * `done`. Without any text `streaming` is left out.
 */
export interface StreamEvents {
  status(phase: StreamPhase): void
  chunk(piece: StreamPiece): void
  done(end: StreamEnd): void
  error(failure: StreamFailure): void
}

interface StreamCall {
  url: string
  apiKey: string
  body: { model: string; messages: readonly unknown[] }
  signal: AbortSignal
  words: StreamWords
  log: LogFile
  events: StreamEvents
  limits?: typeof STREAM_LIMITS
}

const seconds = (ms: number) => Math.round(ms / 1000)

/** Asks for an answer in pieces. Each stream ends with exactly one notice, `done` or `error`. */
export async function streamChat(call: StreamCall): Promise<StreamAnswer> {
  const { url, apiKey, body, signal, words, log, events, limits = STREAM_LIMITS } = call
  const line = (...fields: string[]) => words.prefix + fields.join(words.gap)
  // The event and the result are built from the same failure, so the page and the caller get the
  // same words.
  const fail = (error: string, status?: number): StreamAnswer => {
    const failure = status === undefined ? { error } : { error, status }
    events.error(failure)
    return { ok: false, ...failure }
  }
  // Cancelling is an ok answer, not a failure. `totalChars` is 0 here even if pieces were handed
  // on before.
  const aborted = (): StreamAnswer => {
    events.done({ reason: 'aborted', totalChars: 0 })
    return { ok: true, aborted: true }
  }

  // Serialized once, so the byte count in the log and in the event is that of the body sent.
  const sent = JSON.stringify(body)
  const bytes = Buffer.byteLength(sent)
  const count = body.messages.length
  log.log(line(`POST ${url}`, `model=${body.model}`, `msgCount=${count}`, `bodyBytes=${bytes}`))
  events.status({ phase: 'sending', url, bytes })
  let answer: HttpAnswer
  try {
    answer = await sendOnline({
      url,
      method: 'POST',
      headers: chatHeaders(apiKey),
      body: sent,
      silence: limits.connectMs,
      signal,
      redirects: 0,
    })
    const { status, headers } = answer
    log.log(line('response', `status=${status}`, `content-type=${headers['content-type'] ?? ''}`))
    if (!answer.isOk) {
      // Read inside the `try`, so a connection that breaks during the refusal is handled below
      // like any other.
      const reason = refusalText(await readText(answer), apiKey)
      log.warn(line(`upstream HTTP ${status}: ${reason}`))
      return fail(`Upstream returned HTTP ${status}: ${reason}`, status)
    }
  } catch (error) {
    // Must come first: an abort makes the request throw too, and would otherwise be told as a
    // failed connection.
    if (signal.aborted) return aborted()
    if (!(error instanceof TimeoutError)) return fail(connectionFailure(error))
    const waited = seconds(limits.connectMs)
    log.warn(line(`connect timeout — no response from ${url} within ${waited}s`))
    return fail(words.unreachable(url, waited))
  }
  // The limit for connecting has done its work; from here on the waiting is up to `watch`.
  answer.limitSilence(0)
  events.status({ phase: 'connected', status: answer.status })

  const watch = watched(answer, limits, words.logsPieces ? log : undefined)
  const texts: string[] = []
  // Stays `end` when the body closes without an end mark.
  let reason = 'end'
  try {
    for await (const next of linesOf(watch.pieces())) {
      const { text, isEnd } = parseSseLine(next)
      if (text) {
        // Lines without text do not count as the first piece. The check relies on `texts` being
        // filled only afterwards.
        if (texts.length === 0) {
          watch.textCame()
          events.status({ phase: 'streaming' })
        }
        texts.push(text)
        events.chunk({ text })
      }
      // Comes after the text is handed on, as the line that ends a stream can still carry some.
      if (!isEnd) continue
      reason = 'done'
      break
    }
  } catch (error) {
    if (signal.aborted) return aborted()
    if (error === NO_TEXT) {
      const note = words.logsPieces ? ` — server may be loading model. Buffer so far: ${watch.rest()}` : ''
      log.warn(line(`no first chunk after ${limits.firstTextMs}ms${note}`))
      // The server's own status was a success, so 504 is set here to mark the timeout.
      return fail(words.noText(seconds(limits.firstTextMs)), 504)
    }
    // Only adds a line to the log; the error then goes the way of all other failures.
    if (error === IDLE) log.warn(line(`idle timeout after ${limits.gapMs}ms — destroying stream`))
    const what = withoutKey(connectionFailure(error), apiKey)
    log.warn(line(`response error: ${what}`))
    return fail(what)
  } finally {
    // Runs on each way out, also after the `break` and the returns above, so the watch does not
    // outlive the stream.
    watch.end()
  }
  const fullText = texts.join('')
  const totalChars = fullText.length
  log.log(line(`finish reason=${reason}`, `totalChars=${totalChars}`, `textLen=${totalChars}`))
  events.done({ reason, totalChars, fullText })
  return { ok: true, totalChars, fullText }
}
