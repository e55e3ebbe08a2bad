import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream/promises'
import { send } from '@/host/ground/http'
import { noteReached } from './ask'
import type { PcPlace } from './place'

/** Stands where programs ask for a key; the true one never leaves the host. */
export const PLACEHOLDER_KEY = 'zerquill-forwarder'

/** Of one connection, not of what it carries. */
const OWN_TO_CONNECTION =
  /^(connection|keep-alive|proxy-.*|te|trailer|transfer-encoding|upgrade|host|cookie|origin|referer)$/i

const passable = (headers: IncomingMessage['headers']) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !OWN_TO_CONNECTION.test(name)))

/**
 * An address of this computer behind which the PC answers. Programs that know no keys use it as it is, so the address
 * itself is the secret: it is new with each start.
 */
export async function startForwarder({ base, key, role }: PcPlace): Promise<{ url: string; close(): void }> {
  const door = `/${randomBytes(18).toString('base64url')}`

  async function forward(request: IncomingMessage, response: ServerResponse) {
    const { url = '', method, headers } = request
    if (!url.startsWith(`${door}/`)) return void response.writeHead(404).end()
    const left = new AbortController()
    response.once('close', () => left.abort())
    try {
      const answer = await send({
        url: base + url.slice(door.length),
        method,
        headers: { ...passable(headers), Authorization: `Bearer ${key}`, 'X-ZQ-Role': role },
        body: method === 'GET' || method === 'HEAD' ? undefined : request,
        redirects: 0,
        signal: left.signal,
      })
      noteReached(true)
      response.writeHead(answer.status, passable(answer.headers))
      await pipeline(answer.body, response)
    } catch (error) {
      if (left.signal.aborted) return
      noteReached(false)
      if (response.headersSent) return void response.destroy()
      console.warn('[Remote] the PC does not answer:', error)
      response.writeHead(502, { 'content-type': 'application/json' })
      response.end(JSON.stringify({ error: 'Der PC antwortet nicht.' }))
    }
  }

  const server = createServer((request, response) => void forward(request, response))
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  // It must not hold up the end of the application.
  server.unref()
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}${door}`,
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
