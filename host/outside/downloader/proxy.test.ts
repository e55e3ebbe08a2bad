/*
 * Sends requests through the proxy to two servers on this machine and checks what gets through.
 * Only the host of site is stubbed into ZQ_OWN_NETWORK, so that one may be reached, while inside
 * may not and counts its visits. One helper puts a whole address into a plain POST, the other
 * opens a CONNECT tunnel and speaks HTTP in it by hand.
 */
import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import type { Socket } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { inWords } from '@/common/reasons'
import { type StandInServer, startServer } from '@/platform/standins/server'
import { outsideProxy } from './proxy'
import { lastError } from './run'

let site: StandInServer
let inside: StandInServer
const reached = vi.fn()
beforeAll(async () => {
  inside = await startServer((_, response) => {
    reached()
    response.end('secret')
  })
  site = await startServer(async (asked, response) => {
    if (asked.url === '/away') response.writeHead(302, { location: inside.url }).end()
    else response.end(`${asked.method} ${asked.url} ${await text(asked)}`)
  })
  vi.stubEnv('ZQ_OWN_NETWORK', new URL(site.url).host)
})
afterAll(() => Promise.all([site.close(), inside.close()]))

async function ask(url: string, body = '') {
  const sent = request(await outsideProxy(), { method: 'POST', path: url, agent: false }).end(body)
  const [answer] = (await once(sent, 'response')) as [IncomingMessage]
  return { status: answer.statusCode, location: answer.headers.location, text: await text(answer) }
}

async function tunnelTo(host: string) {
  const sent = request(await outsideProxy(), { method: 'CONNECT', path: host, agent: false }).end()
  const [answer, socket] = (await once(sent, 'connect')) as [IncomingMessage, Socket]
  if (answer.statusCode !== 200) return answer.statusCode
  // With HTTP/1.0 the server closes after its answer, so reading to the end finishes. What follows
  // the blank line is the body.
  socket.end('GET /hidden HTTP/1.0\r\n\r\n')
  return (await text(socket)).split('\r\n\r\n')[1]
}

test('a program reaches what its links name, and nothing in the own network, wherever a page leads it', async () => {
  expect(await ask(`${site.url}/film`, 'abc')).toMatchObject({ status: 200, text: 'POST /film abc' })
  expect(await tunnelTo(new URL(site.url).host)).toBe('GET /hidden ')

  // The proxy hands the redirect back instead of following it; going to its target is a new
  // request, which is refused below.
  expect(await ask(`${site.url}/away`)).toMatchObject({ status: 302, location: inside.url })
  const { host, port } = new URL(inside.url)
  expect(await ask(inside.url)).toMatchObject({ status: 403 })
  expect(await ask(`http://localhost:${port}`)).toMatchObject({ status: 403 })
  // A path alone is no full address, so parsing it throws, and that too becomes a 403.
  expect(await ask('/film')).toMatchObject({ status: 403 })
  expect(await tunnelTo(host)).toBe(403)
  expect(await tunnelTo(`localhost:${port}`)).toBe(403)
  // The status codes alone wouldn't show whether a request had got there before it was refused.
  expect(reached).not.toHaveBeenCalled()
})

test('who is told why a site is not reached learns that, and not that it refuses', async () => {
  // Names under .invalid don't resolve, so the error comes with a code and gives a 502 instead of
  // a 403.
  const sent = request(await outsideProxy(), { method: 'CONNECT', path: 'nowhere.invalid:443', agent: false })
  const [{ statusCode, statusMessage }] = (await once(sent.end(), 'connect')) as [IncomingMessage]
  expect(statusCode).toBe(502)
  // The proxy's status words are set into a downloader's error line, to check that the reason
  // survives lastError and inWords.
  const why = `<urlopen error Tunnel connection failed: ${statusCode} ${statusMessage}>`
  const line = `ERROR: [youtube] x: Unable to download API page: ${why} (caused by ProxyError('${why}'))`
  expect(inWords(lastError(`${line}; please report this\n`))).toMatch(/nicht erreichbar|keine Verbindung/)
})
