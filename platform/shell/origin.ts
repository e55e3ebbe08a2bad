import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, request as requestOver, type ServerResponse } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { extname, join, normalize, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { type WebSocket, WebSocketServer } from 'ws'
import { LARGEST_MESSAGE } from '@/common/largestMessage'
import { contentTypeOf } from '@/common/media'
import { fromOriginPath, toOriginPath } from '@/common/windowAddresses'
import type { RouteHandler, SchemeHandler, ShellOptions } from './types'

export const HOST_NAME = 'zerquill.localhost'
export const ORIGIN = `http://${HOST_NAME}`
export const COOKIE = 'zq_start'
/** The first page of a window: it needs no secret, since addresses on a command line are public. */
export const BLANK_PATH = '/__blank'

/** A window says whose it is until its own page is there. */
const BLANK_PAGE = `<!doctype html>
<meta name="color-scheme" content="dark">
<title>Zerquill</title>
<style>
  html { background: #131313; color: #a0a0a0; font: 600 20px system-ui, sans-serif }
  body { display: grid; place-items: center; height: 100vh; margin: 0 }
</style>
<body>Zerquill`

/** Of what pages are made of; other files are what the editor takes them for. */
const PAGE_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.wasm': 'application/wasm',
}

/** Whoever holds a connection open must not hold up the end of the application. */
const CLOSES_WITHIN = 1000

/** Players keep their connection while they pause, and a browser opens only six: so they get small pieces. */
const PIECE = 1024 ** 2

function pieceOf(request: IncomingMessage): string | null {
  const range = request.headers.range ?? null
  const isPlayer = /^(video|audio)$/.test(String(request.headers['sec-fetch-dest']))
  const [, start, end] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? []
  if (!isPlayer || !start) return range
  const last = Number(start) + PIECE - 1
  return `bytes=${start}-${end ? Math.min(last, Number(end)) : last}`
}

/** Serves our pages and whatever the host adds, to windows of this start only. */
export async function startOrigin({ pagesDir, pagesServer }: ShellOptions, secret: string) {
  const schemes = new Map<string, SchemeHandler>()
  const routes: { prefix: string; handler: RouteHandler }[] = []
  const sockets = new Map<string, (socket: WebSocket, request: IncomingMessage) => void>()
  const socketServer = new WebSocketServer({
    noServer: true,
    maxPayload: LARGEST_MESSAGE,
    perMessageDeflate: false,
  })

  const isOurs = (request: IncomingMessage) => {
    const { host, origin, cookie = '' } = request.headers
    if (host !== HOST_NAME) return false
    if (origin && origin !== ORIGIN) return false
    return cookie.split('; ').includes(`${COOKIE}=${secret}`)
  }

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const url = URL.parse(request.url ?? '/', ORIGIN)
    if (!url) return void response.writeHead(400).end()
    if (url.pathname === BLANK_PATH && request.headers.host === HOST_NAME) {
      response.writeHead(200, { 'content-type': 'text/html' })
      response.end(BLANK_PAGE)
      return
    }
    if (!isOurs(request)) return void response.writeHead(403).end()
    const route = routes.find(({ prefix }) => url.pathname.startsWith(prefix))
    if (route) await route.handler(request, response, url)
    else if (fromOriginPath(url.pathname)) await answerScheme(request, response, url)
    else if (pagesServer) forward(pagesServer, url, request, response)
    else await sendPageFile(pagesDir, url, response)
  }

  const answerScheme: RouteHandler = async (request, response, { pathname, search }) => {
    const address = fromOriginPath(pathname)!
    const handler = schemes.get(address.split(':', 1)[0]!)
    if (!handler) return void response.writeHead(404).end()
    const { status, headers, body } = await handler({
      address,
      method: request.method ?? 'GET',
      range: pieceOf(request),
    })
    const location = headers.Location && toOriginPath(headers.Location)
    response.writeHead(status, {
      ...headers,
      // Players keep what they have of a film by the address that they end at.
      ...(location ? { Location: location + search } : {}),
      'Cache-Control': 'no-store',
      'Cross-Origin-Resource-Policy': 'same-origin',
      // A user's file is a picture, sound or data, never a page or script with the rights of ours.
      'Content-Security-Policy': 'sandbox',
      'X-Content-Type-Options': 'nosniff',
    })
    if (!body) response.end()
    // A player that has seen enough simply leaves.
    else await pipeline(body, response).catch(() => {})
  }

  const server = createServer((request, response) => {
    answer(request, response).catch((error) => {
      console.error('[Shell] request failed:', request.url?.split('?')[0], error)
      if (response.headersSent) response.destroy()
      else response.writeHead(500).end()
    })
  })
  const connections = new Set<Socket>()
  server.on('connection', (connection) => {
    connections.add(connection)
    connection.once('close', () => connections.delete(connection))
  })
  // Any page of any browser may try this, with whatever address.
  server.on('upgrade', (request, socket, head) => {
    socket.on('error', () => {})
    const accept = isOurs(request) && sockets.get(URL.parse(request.url ?? '/', ORIGIN)?.pathname ?? '')
    if (!accept) {
      socket.destroy()
      return
    }
    socketServer.handleUpgrade(request, socket, head, (webSocket) => accept(webSocket, request))
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })

  return {
    port: (server.address() as AddressInfo).port,
    route: (prefix: string, handler: RouteHandler) => void routes.push({ prefix, handler }),
    handleScheme: (scheme: string, handler: SchemeHandler) => void schemes.set(scheme, handler),
    onSocket: (path: string, accept: (socket: WebSocket, request: IncomingMessage) => void) =>
      void sockets.set(path, accept),
    close() {
      for (const connection of connections) connection.destroy()
      const closed = new Promise<void>((resolve) => server.close(() => resolve()))
      return Promise.race([closed, sleep(CLOSES_WITHIN, undefined, { ref: false })])
    },
  }
}

/** During development another server builds the pages as they change. */
function forward(
  pagesServer: string,
  { pathname, search }: URL,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const target = new URL(pagesServer)
  Object.assign(target, { pathname, search })
  const passed = requestOver(
    target,
    { method: request.method, headers: { ...request.headers, host: target.host, cookie: '' } },
    (answer) => {
      response.writeHead(answer.statusCode ?? 502, {
        ...answer.headers,
        'document-isolation-policy': 'isolate-and-credentialless',
      })
      answer.pipe(response)
    },
  )
  passed.on('error', () => response.writeHead(502).end())
  request.pipe(passed)
}

async function sendPageFile(pagesDir: string, url: URL, response: ServerResponse) {
  const path = join(
    pagesDir,
    normalize(decodeURIComponent(url.pathname === '/' ? '/index.html' : url.pathname)),
  )
  const info = path.startsWith(pagesDir + sep) ? await stat(path).catch(() => null) : null
  if (!info?.isFile()) return void response.writeHead(404).end()
  response.writeHead(200, {
    'content-type': PAGE_TYPES[extname(path)] ?? contentTypeOf(path),
    'content-length': info.size,
    // Files below assets carry a hash of their content in their name.
    'cache-control': url.pathname.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-store',
    'document-isolation-policy': 'isolate-and-credentialless',
  })
  // A window that leaves half-way must not keep the file open, nor a file that has just gone end the host.
  await pipeline(createReadStream(path), response).catch(() => {})
}
