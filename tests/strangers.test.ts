/*
 * Asks the app's local port as any other program could, watches which cookie a page sends to a
 * server on another port, and tries to read files of the user data from within the page. The tests
 * share one app that is signed in. publicPort finds the port and statusOf turns a single request
 * into a status number or a word.
 */
import { execFileSync } from 'node:child_process'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'

let app: RunningApp
beforeAll(async () => {
  app = await startApp()
  await app.signIn()
})
afterAll(() => app?.stop())

/** What every user of this machine can read off the command line of the browser. */
function publicPort(): number {
  // Without -ww, ps could cut the long command line before the mapping; --ppid lists the direct
  // children of the host only.
  const lines = execFileSync('ps', ['-ww', '-o', 'args=', '--ppid', String(app.host.pid)], {
    encoding: 'utf8',
  })
  // If nothing matches, the index throws and the test fails, instead of asking a wrong port.
  return Number(/MAP zerquill\.localhost:80 127\.0\.0\.1:(\d+)/.exec(lines)![1])
}

function statusOf(path: string, headers: Record<string, string>, body?: string): Promise<number | string> {
  // The first of response, upgrade and error decides; resolving again has no effect.
  return new Promise((resolve) => {
    const options = { port: publicPort(), path, method: body ? 'POST' : 'GET', headers }
    const asked = request({ host: '127.0.0.1', ...options }, (response) => {
      response.resume()
      resolve(response.statusCode!)
    })
    asked.on('upgrade', () => resolve('connected'))
    asked.on('error', () => resolve('closed'))
    asked.end(body)
  })
}

/**
 * The handshake is complete, so a missing header can't be the reason for a refusal.
 */
const upgrade = {
  connection: 'Upgrade',
  upgrade: 'websocket',
  'sec-websocket-version': '13',
  'sec-websocket-key': 'x3JJHMbDL1EzLkh9GBhXDw==',
}
const signIn = '/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword'

test.each<[string, string, Record<string, string>, string | undefined, number | string]>([
  ['a page', '/', {}, undefined, 403],
  ['a file', `/__local/local-media/${encodeURIComponent('/etc/hostname')}`, {}, undefined, 403],
  ['the host', '/__bridge/sync', {}, '{"message":"app:getInfo","args":[]}', 403],
  ['the accounts', signIn, {}, '{"email":"test@example.com","password":"Geheim123"}', 403],
  ['a connection', '/__bridge', upgrade, undefined, 'closed'],
])('another program that asks for %s gets nothing', async (_, path, headers, body, expected) => {
  // Spread last, the app's own host and origin win over the headers of the row, so these names
  // alone must not open anything.
  const own = { host: 'zerquill.localhost', origin: 'http://zerquill.localhost' }
  expect(await statusOf(path, { ...headers, ...own }, body)).toBe(expected)
  expect(await statusOf(path, { ...headers, ...own, cookie: 'zq_start=guess' }, body)).toBe(expected)
})

test('a server on another port never sees what opens the host', async () => {
  const cookies: (string | undefined)[] = []
  const server = createServer()
  server.on('upgrade', ({ headers }, socket) => {
    cookies.push(headers.cookie)
    // The destroyed socket raises the error in the page that the loop there waits for.
    socket.destroy()
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const { port } = server.address() as AddressInfo
  await app.page.evaluate(async (port) => {
    for (const name of ['zerquill.localhost', 'localhost'])
      await new Promise((ended) => {
        new WebSocket(`ws://${name}:${port}`).onerror = ended
      })
  }, port)
  server.close()
  // Two names are tried, but one upgrade is expected to arrive, and without a cookie.
  expect(cookies).toEqual([undefined])
})

test('pages read neither keys nor accounts', async () => {
  for (const name of ['accounts.json', 'secret.key', 'browser/Default/Preferences']) {
    const path = join(app.userData, name)
    const answers = await app.page.evaluate(async (path) => {
      const { fs } = globalThis.desktopApi!
      const shown = await fetch(`local-media://${encodeURIComponent(path)}`)
      const copied = await fs.copyFile(path, '/tmp/zq-copy')
      return [(await fs.readFile(path)).success, copied.success, shown.status]
    }, path)
    expect(answers, name).toEqual([false, false, 403])
  }
})
