/*
 * Runs the real capture server on a loopback port and checks its answers over HTTP, while the
 * exporter behind it is mocked. The hoisted `engine` object is the state the tests share with that
 * mock: `isBusy` is what the server sees when it asks, and `run` takes the place of the film
 * making. One server serves all tests, and `ask` sends each request with its token unless told
 * otherwise. Behaviour of `run` is set for one call at a time, so a test leaves none of it to the
 * next.
 */
import { once } from 'node:events'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { Shell } from '@/platform/shell'

/**
 * Vitest moves `vi.mock` above the imports, so an object that a mock uses must be hoisted as well.
 */
const engine = vi.hoisted(() => ({ isBusy: false, run: vi.fn() }))
// Only three names are replaced. The rest comes from the real surface module, so the job that
// reaches `run` has been through the true `surfaceOf`.
vi.mock('@/host/export', async () => ({
  ...(await vi.importActual<object>('@/host/export/surface')),
  intraCacheDir: () => '/copies',
  // Read at each call, so a test can switch it while the server is running.
  isBusy: () => engine.isBusy,
  runCaptureExclusive: engine.run,
}))
vi.mock('@/host/paths', () => ({ systemFolder: () => tmpdir() }))
const { createCaptureServer, MAX_BODY_BYTES } = await import('./captureServer')

let door: Awaited<ReturnType<typeof createCaptureServer>>
const log = vi.fn()
beforeAll(async () => {
  // An empty object will do: the server only checks that there is a shell and hands it on to the
  // mocked `run`.
  door = await createCaptureServer({ shell: () => ({}) as Shell, logger: log })
})
afterAll(() => door.close())

/**
 * The default token is read at each call, because `door` is not set until `beforeAll` has run.
 */
function ask(body: string | Buffer, { method = 'POST', authorization = `Bearer ${door.token}` } = {}) {
  return new Promise<{ status: number; text: string }>((resolve, reject) => {
    const asked = request(door.url, { method, headers: { authorization } }, (response) => {
      let text = ''
      response.setEncoding('utf8').on('data', (piece) => {
        text += piece
      })
      response.on('end', () => resolve({ status: response.statusCode!, text }))
    })
    asked.on('error', reject)
    asked.end(body)
  })
}

it('makes a film for whoever has the token, and tells of it line by line', async () => {
  // The `write` after `end` must leave no trace, so the expected text below has two lines and not
  // three. The server's own `end` after `run` is swallowed in the same way.
  engine.run.mockImplementationOnce(async (_job, sink) => {
    sink.write({ event: 'mounted', totalFrames: 30 })
    sink.end({ event: 'done', ok: true })
    sink.write({ event: 'progress', frame: 1, total: 30 })
  })
  const job = { timeline: { tracks: [] }, outputPath: '/x.mp4', jobId: 'j', width: 640, shards: 9 }
  expect(await ask(JSON.stringify(job))).toEqual({
    status: 200,
    text: '{"event":"mounted","totalFrames":30}\n{"event":"done","ok":true}\n',
  })
  // `jobOf` copies named fields only, so the unknown `shards` never reaches the exporter.
  expect(engine.run.mock.lastCall![0]).not.toHaveProperty('shards')
  // Without these, H.265 is black and halves of pictures are combed.
  expect(engine.run.mock.lastCall![0]).toMatchObject({ intraCacheDir: '/copies' })
})

it('ends with the reason when the film fails', async () => {
  // The head with status 200 is sent before the film starts, so a failure can only be told as the
  // last line of the body.
  engine.run.mockRejectedValueOnce(new Error('disk full'))
  const { text } = await ask(JSON.stringify({ timeline: {}, outputPath: '/x.mp4' }))
  expect(text).toBe('{"event":"error","message":"disk full"}\n')
})

it.each([
  ['another method', '', { method: 'GET' }, 405, 'method not allowed'],
  ['no token', '', { authorization: '' }, 403, 'forbidden'],
  ['a token in another form', '', { authorization: 'bearer x' }, 403, 'forbidden'],
  ['a broken body', '{', {}, 400, /^invalid JSON body: /],
])('refuses %s', async (_, body, options, status, text) => {
  expect(await ask(body, options)).toEqual({ status, text: expect.stringMatching(text) })
})

it('refuses a second film at once, and more than it can hold', async () => {
  engine.isBusy = true
  expect(await ask('{}')).toEqual({ status: 409, text: 'a capture is already running' })
  engine.isBusy = false
  // One byte over the limit, 67,108,865 bytes, is the smallest body that must be refused.
  const tooLarge = await ask(Buffer.alloc(MAX_BODY_BYTES + 1)).catch(() => null)
  // The connection may already be closed before the answer is read.
  if (tooLarge) expect(tooLarge).toEqual({ status: 400, text: 'request body too large' })
  // An ordinary refusal afterwards shows that the server still answers: 400 for the broken body,
  // not 409.
  expect(await ask('{')).toMatchObject({ status: 400 })
})

it('refuses a second film also while the media of the first are on their way', async () => {
  const server = createServer()
  // Listening starts before the film is asked for, so the request for the medium can't be missed.
  const asked = once(server, 'request')
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/a.mp4`
  engine.run.mockResolvedValueOnce(undefined)
  const first = ask(JSON.stringify({ timeline: { media: [{ url }] }, outputPath: '/x.mp4' }))
  // Once the medium is asked for, the first film is counted as awaited, though `isBusy` is still
  // false. The 409 below therefore comes from that count alone.
  const [, medium] = await asked
  expect(await ask('{}')).toMatchObject({ status: 409 })
  medium.end('film')
  expect(await first).toMatchObject({ status: 200 })
  server.close()
})
