/*
 * Runs the editing model's settings, chat call, decoder and health checks, mostly over real HTTP
 * against small servers started within the tests. Each test points the environment variables at
 * its server before it calls the code, because the settings are read during the call. The hooks
 * blank those variables beforehand, then restore them and close the scripted server.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { LogFile } from '@/host/ground/log'
import { type ScriptedAnswer, type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { startServer } from '@/platform/standins/server'
import { chat } from './blocking'
import { decodeChatBody } from './decode'
import { augmentationHealth, health } from './health'
import { addressOf, getConfig } from './settings'

let llm: ScriptedLlm
// Keeps addresses and keys from the machine's own environment out of the results; a test sets what
// it needs on top.
beforeEach(() => {
  for (const name of [
    'ZQ_API_BASE',
    'ZQ_MODEL_API_URL',
    'BASE_URL',
    'ZQ_API_KEY',
    'ZQ_MODEL_API_KEY',
    'API_KEY',
  ])
    vi.stubEnv(name, '')
})
// `llm` is undefined until some test starts a server, hence the `?.`. It isn't reset afterwards,
// so a test that starts none closes the previous one again.
afterEach(async () => {
  vi.unstubAllEnvs()
  await llm?.close()
})

it('takes the address of its own first, and only its host', () => {
  expect(getConfig()).toMatchObject({ baseUrl: 'http://localhost:8000', model: 'zerquill-works-editor-v1' })
  vi.stubEnv('BASE_URL', 'http://shared')
  vi.stubEnv('ZQ_MODEL_API_URL', 'http://pc:9/prefix/')
  // The path begins with a slash, so it replaces `/prefix/` instead of being appended to it.
  expect(addressOf('/health', getConfig().baseUrl)).toBe('http://pc:9/health')
  vi.stubEnv('ZQ_API_BASE', 'http://first')
  expect(getConfig().baseUrl).toBe('http://first')
})

/**
 * The blank line at the end closes an event, as in a real event stream.
 */
const frame = (value: object) => `data: ${JSON.stringify(value)}\n\n`
const delta = (content: string, more = {}) => ({ choices: [{ delta: { content } }], ...more })
/**
 * Two JSON layers around one sentence; put into an error's `message` below, it must come out as
 * the bare sentence.
 */
const nested = JSON.stringify({ detail: JSON.stringify({ detail: 'Kein Video.' }) })

describe('an answer of the editing model', () => {
  // Satisfies the log's interface without writing anything.
  const silent: LogFile = { log() {}, warn() {}, read: async () => ({ ok: false }) }
  const messages = [{ role: 'user' as const, content: 'Schneide' }]

  // Each row holds a name, what the server sends and the part of the result that matters;
  // `toMatchObject` ignores further fields. In the last row the JSON takes 42 characters and the
  // spaces bring it to 141, so a break after 50 leaves the answer whole.
  it.each<[string, ScriptedAnswer, object]>([
    [
      'JSON',
      { text: 'Ja', fields: { analysis: { a: 1 } } },
      { ok: true, fullText: 'Ja', body: { analysis: { a: 1 } } },
    ],
    [
      'one frame',
      { raw: `${frame({ choices: [{ message: { content: 'Ja' } }] })}data: [DONE]\n` },
      { ok: true, status: 200, fullText: 'Ja', totalChars: 2, reason: 'done' },
    ],
    [
      'many frames',
      { raw: [frame(delta('J')), frame(delta('a', { analysis: 1 })), frame(delta('!'))].join('') },
      { ok: true, fullText: 'Ja!', body: delta('a', { analysis: 1 }) },
    ],
    [
      'an error within errors',
      { raw: frame({ error: { status: 400, message: nested } }) },
      { ok: false, status: 400, error: 'Kein Video.' },
    ],
    ['a plain error', { raw: '{"error":"voll"}' }, { ok: false, status: 200, error: 'voll' }],
    [
      'something else',
      { raw: '<html>' },
      { ok: false, error: expect.stringContaining('First 200 chars: <html>') },
    ],
    [
      'a whole answer before the connection broke',
      { raw: `{"choices":[{"message":{"content":"Ja"}}]}${' '.repeat(99)}`, breakAfter: 50 },
      { ok: true, fullText: 'Ja', reason: 'error', error: expect.any(String) },
    ],
  ])('as %s', async (_name, entry, answer) => {
    // Every row gets a server of its own, scripted with a single answer.
    llm = await startLlm([entry])
    vi.stubEnv('ZQ_API_BASE', llm.url)
    vi.stubEnv('ZQ_API_KEY', 'k')
    expect(await chat({ messages }, silent)).toMatchObject(answer)
  })

  // No server is started: the refusal has to come before any request.
  it('is not asked for without a key', async () => {
    expect(await chat({ messages }, silent)).toMatchObject({
      ok: false,
      error: expect.stringContaining('API_KEY'),
    })
  })
})

// Whitespace alone counts as empty and must not be reported as an error by the decoder.
it('reads an empty body as nothing', () => {
  expect(decodeChatBody(' \n')).toEqual({ json: null, text: '', error: null, errorStatus: null })
})

it('tells a host without the pipeline, and an edge without its host, from one that is down', async () => {
  // Started without a script, the server still answers the plain health path but has no
  // augmentation path, which gives the 404 below.
  llm = await startLlm()
  vi.stubEnv('ZQ_API_BASE', llm.url)
  expect(await health()).toMatchObject({ ok: true, body: { status: 'ok' } })
  expect(await augmentationHealth()).toMatchObject({
    ok: false,
    status: 404,
    error: expect.stringContaining('No augmentation'),
  })
  // Stands for an edge that is up while nothing behind it answers: an error status with HTML in
  // place of JSON.
  const edge = await startServer((_request, response) => response.writeHead(502).end('<html>'))
  vi.stubEnv('ZQ_API_BASE', edge.url)
  expect(await health()).toMatchObject({ ok: false, status: 502, error: expect.stringContaining('Non-JSON') })
  await edge.close()
  // The address is still the edge's, but nobody listens there any more, so the error comes from
  // the connection and not from an answer.
  expect(await health()).toMatchObject({ ok: false, error: expect.stringContaining('ECONNREFUSED') })
})
