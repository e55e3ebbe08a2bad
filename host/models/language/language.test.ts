/*
 * Runs blocking chat calls, the health check and the unloading of models against a scripted
 * server, and compares both the answers and the requests that arrived. Most tests hand a script to
 * `start`, which points QWEN_BASE_URL at the new server, and then send a question with `ask`. The
 * server uses up its script in order, one entry for a request, so the calls within a test have to
 * follow the order of its script. Log lines and recorded model calls land in `lines` and
 * `recorded`, which are renewed before each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { OUT_OF_MEMORY, type ScriptEntry, type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { createCalls } from '../chat/calls'
import type { ModelCall } from '../transcript'
import { chatBlocking } from './blocking'
import { health } from './health'
import { releaseOllamaModels } from './releaseGpu'
import { getConfig } from './settings'

let llm: ScriptedLlm
let lines: string[]
let recorded: ModelCall[]

beforeEach(() => {
  lines = []
  recorded = []
  // Blanks what the machine's own environment may hold, so that a test neither reaches a real
  // server nor depends on a key set there.
  for (const name of ['QWEN_BASE_URL', 'QWEN_API_KEY', 'QWEN_MODEL', 'BASE_URL', 'API_KEY'])
    vi.stubEnv(name, '')
})
afterEach(async () => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  // A test that starts no server finds `llm` unset, or still set to that of an earlier test, which
  // is then closed once more.
  await llm?.close()
})

/**
 * Has to be awaited before the first question: the address is known only once the server listens,
 * and the settings are read at each call.
 */
async function start(...script: ScriptEntry[]) {
  llm = await startLlm(script)
  vi.stubEnv('QWEN_BASE_URL', llm.url)
}

const write = (...parts: unknown[]) => void lines.push(parts.join(' '))
const records = {
  log: { log: write, warn: write, read: async () => ({ ok: false as const }) },
  transcript: { append: (call: ModelCall) => void recorded.push(call) },
}
const hello = [{ role: 'user' as const, content: 'Hallo' }]
/**
 * The default signal is made anew for each call, so aborting one question cannot end another.
 * Fields in `more` come last and may replace the messages.
 */
const ask = (more: object = {}, signal = new AbortController().signal) =>
  chatBlocking({ messages: hello, ...more }, signal, records)

// An empty QWEN_BASE_URL, as `beforeEach` leaves it, lets BASE_URL step in. One that holds only
// blanks counts as set, so the result is '' although a shared address is there.
it.each([
  [{ BASE_URL: 'http://shared/' }, 'http://shared'],
  [{ QWEN_BASE_URL: ' http://own/v1// ', BASE_URL: 'http://shared' }, 'http://own/v1'],
  [{ QWEN_BASE_URL: '  ', BASE_URL: 'http://shared' }, ''],
])('with %o the server is "%s"', (env, baseUrl) => {
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
  expect(getConfig()).toEqual({ baseUrl, apiKey: '', model: 'qwen3.6' })
})

describe('a whole answer', () => {
  const call = { name: 'add_clip', arguments: { track: 1 } }
  // The script takes the arguments as an object, while an answer carries them as JSON text.
  const calls = [{ type: 'function', function: { name: 'add_clip', arguments: '{"track":1}' } }]

  // Only the fields named here are compared. `totalChars` counts characters, not bytes: 'Grüße'
  // gives 5, though it takes 7 bytes in UTF-8. An error inside a body counts with its own code, so
  // 429 or 502 in the JSON becomes the status of the answer.
  it.each<[string, ScriptEntry, object]>([
    [
      'a text of another model',
      { text: 'Grüße', model: 'other' },
      { ok: true, fullText: 'Grüße', totalChars: 5, answeredModel: 'other', model: 'm', toolCalls: null },
    ],
    [
      'a text cut by its ceiling',
      { text: 'G', finishReason: 'length' },
      { ok: true, finishReason: 'length' },
    ],
    [
      'calls alone',
      { calls: [call] },
      { ok: true, fullText: '', toolCalls: calls, message: { role: 'assistant', tool_calls: calls } },
    ],
    ['nothing at all', { raw: 'null' }, { ok: true, fullText: '', message: null }],
    [
      'a text in parts',
      { raw: '{"id":1,"content":[]}' },
      { ok: false, error: 'Unexpected JSON shape: keys=id,content' },
    ],
    [
      'a refusal in the dress of an answer',
      { raw: '{"error":{"code":429,"message":"voll"}}' },
      { ok: false, status: 429, error: expect.stringMatching(/^Upstream HTTP 429: .*voll/) },
    ],
    [
      'a model that was lost on the way',
      { raw: '{"choices":[{"message":{"content":"Ha"},"finish_reason":"error","error":{"code":502}}]}' },
      { ok: false, status: 502 },
    ],
    [
      'a stream',
      { raw: 'data: {}' },
      { ok: false, code: 'unreadable', error: expect.stringMatching(/wasn't JSON.*data: \{\}$/) },
    ],
    [
      'a server without memory',
      OUT_OF_MEMORY,
      { ok: false, status: 500, error: expect.stringContaining('out of memory') },
    ],
    ['a connection that breaks in it', { text: 'Hallo', breakAfter: 20 }, { ok: false }],
  ])('of %s', async (_name, entry, answer) => {
    await start(entry)
    const tools = [{ type: 'function' }]
    expect(await ask({ model: 'm', tools })).toMatchObject(answer)
  })

  // Three ways to have no server: no address, one that is no URL because its colon is missing, and
  // one where nothing listens.
  it.each([
    ['', 'unset'],
    ['http//nowhere', 'address'],
    ['http://127.0.0.1:1', 'away'],
  ])('is none when the server is “%s”: %s', async (address, code) => {
    vi.stubEnv('QWEN_BASE_URL', address)
    expect(await ask()).toMatchObject({ ok: false, code })
  })

  it('comes without what a server or its model does not take', async () => {
    // Each refusal names one parameter, and the next try has to come without it. Three refusals
    // and the answer make four requests.
    const refuse = (error: string) => ({ status: 400, error })
    await start(
      refuse("Unsupported parameter: 'max_tokens' is not supported with this model."),
      refuse("Unsupported value: 'temperature' does not support 0 with this model."),
      refuse("'response_format.type' must be 'json_schema' or 'text'"),
      'Hallo',
    )
    const wishes = { temperature: 0, max_tokens: 64, response_format: { type: 'json_object' } }
    expect(await ask(wishes)).toMatchObject({ ok: true, fullText: 'Hallo' })
    // By the last request the three wishes are gone and only the basic fields remain.
    expect(llm.requests.at(-1)?.body).toEqual({ model: 'qwen3.6', stream: false, messages: hello })
  })

  // Both cases have status 429, so the text decides: a rate limit passes with time, a used-up
  // quota does not.
  it.each([
    ['Rate limit reached on tokens per min', { ok: true, fullText: 'Hallo' }],
    ['You exceeded your current quota (insufficient_quota)', { ok: false, status: 429 }],
  ])('of a server that has no time comes a moment later, where that helps: %s', async (error, answer) => {
    await start({ status: 429, error }, 'Hallo')
    const signal = new AbortController().signal
    // The list holds the waits before further tries; one short wait keeps the test quick.
    expect(await chatBlocking({ messages: hello }, signal, records, [1])).toMatchObject(answer)
  })

  it('is waited for once of a server that never has time, however many questions there are', async () => {
    const busy = { status: 503, error: 'no backend' }
    // The first question takes two entries, as it tries again after its wait. The second takes
    // one, because the server is already known to be busy, which makes three requests. The third
    // gets 'Hallo', which restores the patience, so the last may meet a busy server, wait and
    // still get its answer.
    await start(busy, busy, busy, 'Hallo', busy, 'Hallo')
    const { signal } = new AbortController()
    expect(await chatBlocking({ messages: hello }, signal, records, [1])).toMatchObject({ status: 503 })
    expect(await ask()).toMatchObject({ status: 503 })
    expect(llm.requests).toHaveLength(3)
    await ask()
    expect(await ask(), 'once it had time again').toMatchObject({ ok: true })
  })

  it('is asked for with what is set and nothing else', async () => {
    await start('a', 'b')
    // A temperature given as text, a null, an empty list of tools and an unknown field are each
    // left out of the request.
    await ask({ temperature: '1', max_tokens: null, tools: [], extra: 1 })
    expect(llm.requests[0]?.body).toEqual({ model: 'qwen3.6', stream: false, messages: hello })
    await ask({
      temperature: 0,
      max_tokens: 9,
      tool_choice: 'auto',
      response_format: { type: 'json_object' },
    })
    // Comparing the list of keys checks their order too, and that no other key was sent.
    expect(Object.keys(llm.requests[1]!.body)).toEqual([
      'model',
      'stream',
      'messages',
      'temperature',
      'max_tokens',
      'response_format',
      'tool_choice',
    ])
    expect(llm.requests[1]!.headers).not.toHaveProperty('authorization')
  })

  it('is recorded, with its error when the answer was no use; a refusal is not', async () => {
    // The third entry is a refusal and leaves no record, hence two records for three questions.
    await start('Ja', { raw: 'oops' }, { status: 400, error: 'no' })
    await ask({ requestId: 'r' })
    await ask()
    await ask()
    expect(recorded).toEqual([
      { requestId: 'r', model: 'qwen3.6', messages: hello, fullText: 'Ja', error: undefined },
      expect.objectContaining({ error: expect.stringContaining("wasn't JSON") }),
    ])
  })

  it('counts as cancelled only when somebody cancelled', async () => {
    const slow = { text: 'Hallo', firstTextMs: 30_000 }
    // The first entry breaks off without anybody cancelling. The other three keep the question
    // waiting long enough to be cancelled, one of them before its headers and two after.
    await start({ breakAfter: 'request' }, { waitMs: 30_000 }, slow, slow)
    expect(await ask()).toMatchObject({
      ok: false,
      aborted: false,
      error: expect.stringContaining('Verbindung abgebrochen'),
    })
    const running = createCalls('test', 'none')
    // One page serves the three rounds, so its abort has to come last: a signal that is aborted
    // stays so.
    const page = new AbortController()
    const cancel = () => expect(running.cancel('id')).toEqual({ ok: true })
    for (const [index, end] of [cancel, cancel, () => page.abort()].entries()) {
      const answer = running.run({ gone: page.signal }, 'id', (signal) => ask({}, signal))
      // Request 0 was the broken one, so round `index` waits until `index + 2` requests have
      // arrived. Cancelling sooner could end the question before it is sent.
      await expect.poll(() => llm.requests.length, { timeout: 60_000 }).toBe(index + 2)
      // The headers of the last one are here by then.
      await new Promise((resolve) => setTimeout(resolve, 200))
      end()
      expect(await answer).toEqual({ ok: false, aborted: true, error: 'aborted' })
      // The server has to notice as well, or it would go on working on an answer that nobody
      // reads.
      await expect.poll(() => llm.requests[index + 1]!.end, { timeout: 60_000 }).toBe('given up')
    }
    // A finished question is no longer known by its id, and the error is the text given to
    // `createCalls`.
    expect(running.cancel('id')).toEqual({ ok: false, error: 'none' })
  })

  it('never shows the key, even when the server quotes it', async () => {
    vi.stubEnv('QWEN_API_KEY', 'sk-secret')
    await start({ status: 401, error: 'Incorrect API key provided: sk-secret' }, { raw: 'sk-secret?' })
    const answers = [await ask(), await ask()]
    // Shows that the key was really sent; without this, its absence below would prove nothing.
    expect(llm.requests[0]!.headers.authorization).toBe('Bearer sk-secret')
    // Searches answers, log and records together, since the quoted key could come out through each
    // of them.
    expect(JSON.stringify([answers, lines, recorded])).not.toContain('sk-secret')
  })
})

it('tells how the server is', async () => {
  expect(await health()).toMatchObject({ ok: false, base_url: null, configured_model: 'qwen3.6' })
  await start()
  expect(await health()).toMatchObject({ ok: true, status: 200, body: { status: 'ok' }, base_url: llm.url })
  vi.stubEnv('QWEN_BASE_URL', 'http//nowhere')
  expect(await health()).toMatchObject({ ok: false, error: expect.stringContaining('Invalid Qwen base URL') })
})

it('frees the graphics card of all models', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // The script is empty because listing and unloading models take no entry from it.
  llm = await startLlm([], { loaded: ['a', 'b'] })
  // The slash at the end has to be removed before the paths are added.
  vi.stubEnv('OLLAMA_BASE_URL', `${llm.url}/`)
  expect(await releaseOllamaModels()).toEqual({ released: ['a', 'b'] })
  expect([...llm.models.loaded]).toEqual([])
  // With the server gone, the failure has to come back as a value instead of being thrown.
  await llm.close()
  expect(await releaseOllamaModels()).toEqual({
    released: [],
    error: expect.stringContaining('ECONNREFUSED'),
  })
})
