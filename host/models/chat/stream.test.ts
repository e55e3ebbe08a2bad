/*
 * Checks how single lines of a stream are read and how `streamChat` behaves against a scripted
 * model server. The helper `stream` starts that server with one answer, records each event as a
 * short string and returns these with the result, so a test can compare both what was told and in
 * which order.
 */
import { afterEach, describe, expect, it } from 'vitest'
import type { LogFile } from '@/host/ground/log'
import { type ScriptedAnswer, type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { streamChat } from './stream'
import { parseSseLine } from './streamLine'

let llm: ScriptedLlm
// The tests of single lines start no server, hence the `?.`.
afterEach(() => llm?.close())

// A line can carry text and the end at once, as with `stop`, while `tool_calls` does not end the
// stream. Comments, other fields, broken JSON and `null` must give empty text instead of throwing.
it.each([
  ['data: {"choices":[{"delta":{"content":"a"}}]}', 'a', false],
  ['data:{"choices":[{"delta":{"content":"a"},"finish_reason":"stop"}]}', 'a', true],
  ['data: {"choices":[{"delta":{},"finish_reason":"tool_calls"}]}', '', false],
  ['{"message":{"content":"a"},"done":false}', 'a', false],
  ['{"done":true}', '', true],
  ['data: [DONE]', '', true],
  ['data:', '', false],
  [': ping', '', false],
  ['event: {"text":"a"}', '', false],
  ['data: {"half', '', false],
  ['data: null', '', false],
])('reads the line %s', (line, text, isEnd) => {
  expect(parseSseLine(line)).toEqual({ text, isEnd })
})

const silent: LogFile = { log() {}, warn() {}, read: async () => ({ ok: false }) }
const words = {
  prefix: '',
  gap: ' ',
  // The seconds stay in the text so that the tests can check how limits in milliseconds are
  // rounded: 1000 becomes 1.
  unreachable: (_url: string, seconds: number) => `unreachable ${seconds}`,
  noText: (seconds: number) => `no text ${seconds}`,
  logsPieces: true,
}

async function stream(
  answer: ScriptedAnswer,
  { limits = {}, stop = new AbortController(), stopAt = '' } = {},
) {
  llm = await startLlm([answer])
  const heard: unknown[] = []
  const hear =
    (name: string) =>
    (payload: { phase?: string; text?: string; reason?: string | null; error?: string }) => {
      heard.push(`${name} ${payload.phase ?? payload.text ?? payload.reason ?? payload.error}`)
      // With the default empty `stopAt` nothing is aborted: pieces are not empty, and other
      // notices have no `text`. The event is recorded before the abort, so the piece that triggers
      // it comes before `done aborted`.
      if (payload.text === stopAt) stop.abort()
    }
  const result = await streamChat({
    url: `${llm.url}/v1/chat/completions`,
    apiKey: '',
    body: { model: 'm', stream: true, messages: [{ role: 'user', content: 'Hallo' }] } as never,
    signal: stop.signal,
    words,
    log: silent,
    events: { status: hear('status'), chunk: hear('chunk'), done: hear('done'), error: hear('error') },
    limits: { connectMs: 5000, firstTextMs: 5000, gapMs: 5000, ...limits },
  })
  return { result, heard }
}

describe('a stream', () => {
  it('hands on each piece and ends once', async () => {
    // Pieces of 7 characters split the 12 into 7 and 5. The total counts characters, not bytes, of
    // which the umlauts and the ß take two each.
    const { result, heard } = await stream({ text: 'Schöne Grüße', pieceLength: 7, pieceMs: 20 })
    expect(result).toEqual({ ok: true, totalChars: 12, fullText: 'Schöne Grüße' })
    expect(heard).toEqual([
      'status sending',
      'status connected',
      'status streaming',
      'chunk Schöne ',
      'chunk Grüße',
      'done done',
    ])
  })

  it('of a server that just closes keeps what came', async () => {
    // The last line has no line break and no end mark follows, yet its text must count; the reason
    // is then `end`, not `done`.
    const { result, heard } = await stream({ raw: 'data: {"text":"a"}\n\ndata: {"text":"b"}' })
    expect(result).toEqual({ ok: true, totalChars: 2, fullText: 'ab' })
    expect(heard.at(-1)).toBe('done end')
  })

  // Each row gives the server's script, the one limit that is shortened, if any, and the failure
  // that must come back.
  it.each<[string, ScriptedAnswer, object, object]>([
    ['no answer', { waitMs: 20_000 }, { connectMs: 1000 }, { error: 'unreachable 1' }],
    [
      'no text',
      { text: 'a', firstTextMs: 20_000 },
      { firstTextMs: 1000 },
      { error: 'no text 1', status: 504 },
    ],
    [
      'no more text',
      { text: 'abc', pieceLength: 1, pieceMs: 20_000 },
      { gapMs: 500 },
      { error: 'Stream idle' },
    ],
    [
      'a refusal',
      { status: 503, error: 'busy' },
      {},
      { status: 503, error: expect.stringContaining('busy') },
    ],
    [
      'a reset before the answer',
      { breakAfter: 'request' },
      {},
      { error: expect.stringContaining('Verbindung abgebrochen') },
    ],
    [
      'a reset within the answer',
      { text: 'a'.repeat(99), breakAfter: 400 },
      {},
      { error: expect.any(String) },
    ],
  ])('with %s fails and says why', async (_name, answer, limits, failure) => {
    const { result, heard } = await stream(answer, { limits })
    expect(result).toEqual({ ok: false, ...failure })
    // Just one closing event may come, and it must carry the same text as the result.
    expect(heard.filter((event) => /^(done|error)/.test(String(event)))).toEqual([
      `error ${(result as { error: string }).error}`,
    ])
  })

  it('that is cancelled in the middle ends at the server too', async () => {
    const { result, heard } = await stream(
      { text: 'abcdef', pieceLength: 3, pieceMs: 20_000 },
      { stopAt: 'abc' },
    )
    expect(result).toEqual({ ok: true, aborted: true })
    expect(heard.slice(-2)).toEqual(['chunk abc', 'done aborted'])
    // The server may notice the closed connection later than the caller gets its result, so this
    // is polled.
    await expect.poll(() => llm.requests[0]!.end, { timeout: 60_000 }).toBe('given up')
  })
})
