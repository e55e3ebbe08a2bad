import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { checkEditingBackend, connectEmbeddedBackend } from './editingBackend'

const server = createServer((request, response) =>
  response.writeHead(request.url === '/health' ? 401 : 404).end(),
)
let address: string
beforeAll(async () => {
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => void server.close())
afterEach(() => {
  vi.unstubAllEnvs()
  connectEmbeddedBackend(() => null)
})

test('any answer proves the backend is there; the gateway asks for the configured one', async () => {
  expect(await checkEditingBackend()).toMatchObject({ code: 'unconfigured' })
  connectEmbeddedBackend(() => `${address}/`)
  expect(await checkEditingBackend()).toMatchObject({
    ok: false,
    code: 'http',
    status: 401,
    embedded_running: true,
  })
  vi.stubEnv('DUZ_BASE_URL', 'http://127.0.0.1:1/path/')
  expect(await checkEditingBackend('gateway')).toMatchObject({
    code: 'unreachable',
    reason: expect.stringMatching(
      /^ECONNREFUSED — 127\.0\.0\.1:1 nicht erreichbar .* DUZ auf dem Linux-PC starten\.$/,
    ),
  })
})
