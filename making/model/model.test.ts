/*
 * Runs the model layer against scripted transports: taking JSON out of text, sending faults back,
 * continuing answers that broke off, time limits, stops and the sentences people read on failure.
 * A script gives one reply per call, and the recorded requests show what was sent and how often.
 * Two separate endings matter throughout: a stop by the user must be recognised by `isCancel`,
 * while a timeout or a server error must not.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ModelCallFailure } from '@/common/models'
import { scriptedTransport } from '@/common/models/testing'
import {
  askModelJson,
  createQwenTransport,
  isCancel,
  isWithoutModel,
  parseModelJson,
  stoppable,
  type Verdict,
} from '.'

// Without this, the fake clock of the timeout tests would stay in place for later tests, and their
// real timers would never fire.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

// With two objects, the stretch from the first to the last brace includes the words between them,
// so it doesn't parse, and nothing is left open to repair. In the formula rows the character
// before the backslash decides: `$\nu` and a space before `\nu` keep the Greek letter, whereas
// `,\nu babci` and `;\nu = 2` remain line breaks.
test.each([
  ['fenced', 'Hier:\n```json\n{"a": 1}\n```\n{"b": 2}', { a: 1 }],
  ['between words', 'Gern! {"a": {"b": "}"}} Fertig.', { a: { b: '}' } }],
  ['two objects', '{"a": 1} und {"b": 2}', null],
  [
    'cut in the fourth scene',
    '{"s": [{"n": 1}, {"n": 2}, {"n": 3}, {"n": 4, "t": "Da[',
    { s: [{ n: 1 }, { n: 2 }, { n: 3 }] },
  ],
  ['an escaped quote in the cut text', '{"s": [{"t": "\\"}"}, {"t": "x\\"', { s: [{ t: '"}' }] }],
  [
    'formulas as they stand',
    String.raw`{"t": "$\nu = \frac{c}{\lambda}$, \beta, \theta_0, \text{max}: wenn \nu steigt"}`,
    { t: String.raw`$\nu = \frac{c}{\lambda}$, \beta, \theta_0, \text{max}: wenn \nu steigt` },
  ],
  [
    'escapes beside them',
    String.raw`{"t": "$\\nu$ \"f\u00fcr\"\nuns,\nu babci;\nu = 2;\r\n\tan der Wand"}`,
    { t: '$\\nu$ "für"\nuns,\nu babci;\nu = 2;\r\n\tan der Wand' },
  ],
  ['no JSON', 'Das weiß ich nicht.', null],
])('takes the JSON out of a text: %s', (_, text, value) => {
  expect(parseModelJson(text)).toEqual(value)
})

const accept = (answer: unknown): Verdict<{ answer: unknown }> =>
  (answer as { good?: boolean }).good ? { ok: true, answer } : { ok: false, errors: ['"good" is missing.'] }

/**
 * `attempts` is left out, so tests that don't set it get the default of two.
 */
const question = { system: 'S', user: 'U', temperature: 0.4, maxTokens: 100, validate: accept }

test('a refused answer goes back with its faults, only the latest one each time', async () => {
  const { transport, requests } = scriptedTransport((_, call) =>
    call === 0 ? 'no JSON' : call === 1 ? { bad: 'x'.repeat(20_000) } : { good: true },
  )
  const { answer } = await askModelJson({ ...question, transport, attempts: 3 })
  expect(answer).toEqual({ good: true })
  // Each repair is built from the original two messages plus the latest draft and its faults, so
  // the third request has 4 messages, not 6.
  expect(requests.map(({ messages }) => messages.length)).toEqual([2, 4, 4])
  expect(requests[1]!.messages[3]!.content).toContain('- Antwort war kein gültiges JSON.')
  expect(requests[2]!.messages[3]!.content).toContain('- "good" is missing.')
  // The draft limit is the larger of 16,000 characters and 4 per allowed token. With `maxTokens`
  // at 100 the first one applies, and the draft of over 20,000 characters is cut.
  expect(requests[2]!.messages[2]!.content).toHaveLength(16_000)
  expect(new Set(requests.map(({ requestId }) => requestId)).size).toBe(3)
})

// The first reply ends inside its third scene, so A and B are what is complete. The rest is
// requested within the same attempt, since `validate` accepts everything. A model that starts over
// must not double A and B; one that breaks off again adds C and D, and a third call brings E; one
// that fails leaves AB.
test.each([
  ['goes on', '{"scenes": [{"title": "C"}], "end": true}', 'ABC', true],
  ['starts over', '{"scenes": [{"title": "A"}, {"title": "B"}, {"title": "C"}]}', 'ABC', undefined],
  ['breaks off again', '{"scenes": [{"title": "C"}, {"title": "D"}, {"tit', 'ABCDE', undefined],
  ['fails', { ok: false, error: 'exceeds the context size' }, 'AB', undefined],
])('an answer that broke off is asked for its end; a model that %s', async (_, second, titles, end) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { transport, requests } = scriptedTransport(
    (_, call) =>
      ['{"scenes": [{"title": "A"}, {"title": "B"}, {"tit', second, { scenes: [{ title: 'E' }] }][call]!,
  )
  type Script = { scenes: { title: string }[]; end?: boolean }
  const validate = (answer: unknown): Verdict<{ answer: Script }> => ({ ok: true, answer: answer as Script })
  const { answer } = await askModelJson({ ...question, transport, validate })
  // `end` shows that fields outside the list are also taken over from the continuation.
  expect([answer.scenes.map(({ title }) => title).join(''), answer.end]).toEqual([titles, end])
  expect(requests[1]!.messages).toHaveLength(4)
  expect(requests[1]!.messages[3]!.content).toContain('"scenes" has its first 2')
})

// Errors raised by the call end the question at once, as there is no earlier answer to return to.
// A bare `0` yields no truthy answer, so it counts as missing JSON and uses up both attempts.
test.each([
  [{ ok: false, status: 500, error: 'Upstream HTTP 500: kaputt' }, 'Upstream HTTP 500: kaputt', 1],
  [{ ok: false, aborted: true, error: 'aborted' }, 'Abgebrochen', 1],
  ['0', 'Qwen-Antwort unbrauchbar: Antwort war kein gültiges JSON.', 2],
])('%j ends the question with "%s"', async (reply, message, calls) => {
  const { transport, requests } = scriptedTransport(() => reply)
  await expect(askModelJson({ ...question, transport })).rejects.toThrow(message)
  expect(requests).toHaveLength(calls)
})

test.each([
  ['gives no JSON', 'Das wird mir zu lang.'],
  ['no longer fits into its memory', { ok: false, error: 'exceeds the context size' }],
])('a model that %s while it mends an answer leaves the earlier one', async (_, reply) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { transport } = scriptedTransport((_, call) => (call === 0 ? { scenes: 3 } : reply))
  // Strict on the first attempt and lenient on the last. The kept answer is validated again as if
  // it came from the last attempt, which is why `{ scenes: 3 }` passes after being refused as
  // weak.
  const validate = (answer: unknown, attempt: number, attempts: number): Verdict<{ answer: unknown }> =>
    attempt === attempts - 1 ? { ok: true, answer } : { ok: false, errors: ['weak'] }
  expect(await askModelJson({ ...question, transport, validate })).toMatchObject({ answer: { scenes: 3 } })
})

test('a model that stays silent is given up after ten minutes, and where it was expected is said', async () => {
  vi.useFakeTimers()
  const { transport, cancelled, requests } = scriptedTransport(() => new Promise<string>(() => {}))
  const asked = askModelJson({
    ...question,
    transport: { ...transport, address: async () => 'http://127.0.0.1:9191' },
  })
  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // comes. Awaiting it here would hang, because only the next line advances the time.
  const failed = expect(asked).rejects.toThrow(/nach 10 Minuten nicht geantwortet.*127\.0\.0\.1:9191/)
  await vi.advanceTimersByTimeAsync(600_000)
  await failed
  expect(cancelled).toEqual([requests[0]!.requestId])
})

test('a call that is given up is no stop by the user, though it then says so', async () => {
  vi.useFakeTimers()
  // Holds the resolver of the pending call, so that cancelling it makes the model answer with
  // `aborted`, just as it would after a stop by the user.
  let end = (_: object) => {}
  const { transport } = scriptedTransport(() => new Promise<object>((resolve) => void (end = resolve)))
  const cancelBlocking = () => end({ ok: false, aborted: true, error: 'aborted' })
  const asked = askModelJson({ ...question, transport: { ...transport, cancelBlocking } })
  const failure = asked.catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(610_000)
  // If the timeout passed for a cancel, every `unlessStopped` handler would rethrow it and end the
  // whole run instead of giving up one piece of work.
  expect(isCancel(await failure)).toBe(false)
})

test('a stop ends the call that is running, at the model too, and every later one', async () => {
  const { transport, requests, cancelled } = scriptedTransport(() => new Promise<string>(() => {}))
  const run = stoppable(transport)
  const asked = askModelJson({ ...question, transport: run }).catch((error: unknown) => error)
  // `askModelJson` reaches `chatBlocking` before its first await, so the request is already out
  // when the stop comes.
  run.stop()
  expect(isCancel(await asked)).toBe(true)
  expect(cancelled).toEqual([requests[0]!.requestId])
  await expect(askModelJson({ ...question, transport: run })).rejects.toThrow('Abgebrochen')
  // The second question fails before it reaches the scripted transport, so the count stays at one.
  expect(requests).toHaveLength(1)
})

// A code is looked at before a status, and a known status before the text: 503 gives the "not
// ready" sentence although its text mentions a refused connection. Other statuses show the reason
// unwrapped from the server's JSON, and an HTML page counts as no reason.
test.each<[Omit<ModelCallFailure, 'ok'>, RegExp, isAway?: boolean]>([
  [{ code: 'unset' }, /fehlt ein Sprachmodell.*Einstellungen unter „KI“/, true],
  [{ code: 'address' }, /Adresse des Sprachmodells ist ungültig/, true],
  [{ code: 'away', error: 'Nicht da.' }, /unter http:\/\/127\.0\.0\.1:9191 antwortet nicht/, true],
  [{ code: 'unreadable' }, /nicht lesbar/],
  [{ status: 401, error: 'no key' }, /Schlüssel.*unter „KI“/, true],
  [{ status: 404, error: 'model not found' }, /Modell und Adresse.*unter „KI“/, true],
  [{ status: 429, error: '{"error":"quota exceeded"}' }, /Kontingent ist aufgebraucht.*später noch einmal/],
  [{ status: 400, error: '{"error":{"message":"exceeds the context size"}}' }, /zu lang.*kleinere Schritte/],
  [{ status: 402, error: '{"error":{"message":"Insufficient credits"}}' }, /Guthaben .* aufgebraucht/, true],
  [{ status: 503, error: 'Loading model, ECONNREFUSED' }, /noch nicht bereit/],
  [{ status: 200, error: 'Upstream HTTP 200: {"error":{"message":"voll"}}' }, /meldet einen Fehler: „voll“$/],
  [{ status: 500, error: 'Upstream HTTP 500: CUDA out of memory' }, /Fehler 500: „CUDA out of memory“$/],
  [{ status: 500, error: '{"error":{"message":"voll","type":"api"}}' }, /Fehler 500: „voll“$/],
  [
    { status: 500, error: 'Upstream HTTP 500: <html>Error</html>' },
    /Fehler 500\. Versuche es noch einmal\.$/,
  ],
  [{ error: 'something new' }, /^something new$/],
])('%j reaches people as a sentence that helps', async (failure, sentence, isAway = false) => {
  const qwen = {
    // `failure` is spread last, so a row's own error replaces the default one.
    chatBlocking: async () => ({ ok: false, error: 'failed', ...failure }),
    health: async () => ({ ok: false, base_url: 'http://127.0.0.1:9191' }),
  }
  vi.stubGlobal('desktopApi', { qwen })
  vi.spyOn(console, 'warn').mockReturnValue()
  const answer = await createQwenTransport().chatBlocking({ messages: [{ role: 'user', content: 'Hallo' }] })
  expect(answer).toMatchObject({ ok: false, error: expect.stringMatching(sentence) })
  // This takes the raw failure, since the decision rests on code and status, not on the translated
  // sentence. Busy or loading servers, such as 429 and 503, don't count as a missing model.
  expect(isWithoutModel(failure)).toBe(isAway)
})
