/*
 * Tests the voice server's client against a small HTTP server that runs in the test itself. That
 * server records each request and remembers the active engine, so the tests can check both the
 * order of calls and what was sent. Sound comes from the espeak-ng program, which must be
 * installed.
 */
import { execFileSync } from 'node:child_process'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { baseUrl, startCommand } from './address'
import { languageIdFor, synthBody } from './body'
import { health, speak, unload, voices } from './client'

/** Speaks the server's protocol, through espeak-ng. */
const asked: { url?: string; body: Record<string, unknown> }[] = []
const state = { active: 'kokoro' }
let server: Server
beforeAll(async () => {
  server = createServer(async (request, response) => {
    const { url } = request
    const body = JSON.parse((await text(request)) || '{}')
    asked.push({ url, body })
    // Only the active engine counts as loaded, which is what unload looks for.
    const engines = ['kokoro', 'qwen'].map((name) => ({ name, loaded: name === state.active }))
    if (url === '/api/health') return void response.end('{"status":"ok","model_loaded":true,"device":"cpu"}')
    if (url === '/api/voices') return void response.end('{"voices":[{"id":"af_heart","name":"Heart"}]}')
    if (url === '/api/engines') return void response.end(JSON.stringify({ active: state.active, engines }))
    if (url === '/api/engines/activate') {
      state.active = body.name
      return void response.end('{}')
    }
    // The two failing texts cover both kinds of error body: JSON with a detail, and plain text.
    if (body.text === 'broken') return void response.writeHead(500).end('{"detail":"no sound","code":"X"}')
    if (body.text === 'refused') return void response.writeHead(422).end('no')
    const sound = execFileSync('espeak-ng', ['--stdout', body.text])
    response.writeHead(200, {
      'X-Engine': state.active,
      'X-Audio-Duration-Sec': '1.5',
      'X-Sample-Rate': '22050',
    })
    response.end(sound)
  }).listen(0, '127.0.0.1')
  await new Promise((ready) => server.once('listening', ready))
  // Port 0 made the system pick a free port, which is read back here. The two slashes at the end
  // check that baseUrl cuts them off; otherwise no path would match.
  vi.stubEnv('VOICE_STUDIO_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}//`)
})
afterAll(() => {
  // Connections kept alive would hold the server open after close.
  server.closeAllConnections()
  server.close()
})

test('a line is spoken by its engine, which is made the active one first', async () => {
  expect(await health()).toMatchObject({ ok: true, device: 'cpu', version: null })
  expect(await voices()).toEqual([expect.objectContaining({ id: 'af_heart', gender: null })])
  // Forgets the requests made so far, so that the list below holds only those of speak.
  asked.length = 0
  const take = await speak({
    text: ' Guten Tag ',
    voice: 'Serena',
    engine: 'qwen',
    language: 'de-DE',
    speed: 9,
  })
  expect(take).toMatchObject({ durationS: 1.5, engine: 'qwen', model: 'voicestudio:qwen:Serena' })
  // A WAV file begins with these four letters, so the bytes came through unchanged at the start.
  expect(take.data.subarray(0, 4).toString()).toBe('RIFF')
  expect(asked.map(({ url }) => url)).toEqual(['/api/health', '/api/engines/activate', '/api/synthesize'])
  // The third request is the synthesis: the text is trimmed, de-DE becomes de and then German, and
  // speed 9 is capped at 4.
  expect(asked[2]!.body).toMatchObject({ text: 'Guten Tag', language_id: 'German', speed: 4 })
  // Speaking has left qwen active, so that is the engine to be unloaded.
  expect(await unload()).toEqual({ ok: true, unloaded: ['qwen'] })
})

test.each([
  ['broken', 'EENGINE', 'Zozid Arevid (qwen): HTTP 500 — no sound'],
  ['refused', 'EUNREACHABLE', 'Zozid Arevid (qwen): HTTP 422 — no'],
  ['  ', 'EPARAM', 'Zozid Arevid: kein Text'],
])('"%s" fails with %s', async (line, code, message) => {
  await expect(speak({ text: line, engine: 'qwen' })).rejects.toMatchObject({ code, message })
})

// Region codes are cut off first. Then qwen gets an English name or nothing, kokoro gets nothing,
// and another engine gets the bare code.
test.each([
  ['pt_BR', 'qwen', 'Portuguese'],
  ['xx', 'qwen', undefined],
  ['de', 'kokoro', undefined],
  ['de_DE', 'chatterbox', 'de'],
])('%s for %s is %s', (language, engine, id) => expect(languageIdFor(language, engine)).toBe(id))

test('odd speeds and seeds are not sent, and no server is started for another computer', () => {
  // Seeds are rounded down, so 3.7 becomes 3.
  expect(synthBody({ text: 'a', speed: 0, seed: 3.7 })).toMatchObject({ seed: 3 })
  expect(synthBody({ text: 'a', speed: -1, seed: -2 })).not.toHaveProperty('speed')
  // Nothing here puts the old address back, so tests that need the local server must come before
  // this one.
  vi.stubEnv('VOICE_STUDIO_URL', 'http://192.0.2.7:8880/')
  expect([baseUrl(), startCommand()]).toEqual(['http://192.0.2.7:8880', null])
})
