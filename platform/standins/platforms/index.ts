/*
 * Plays several web services on one server: the first part of the path names the host that would
 * otherwise be addressed. A request passes the token check, then most of the failures ordered
 * through `trouble`, and then the first route whose pattern fits. Uploads and ordered failures are
 * shared state, which the caller gets back and may read or change between requests.
 */
import { buffer } from 'node:stream/consumers'
import { startServer } from '../server'
import { ROUTES } from './routes'
import type { Upload } from './uploads'

export { ACCOUNT, APP } from './signIn'
export { digestOf } from './uploads'

const OPEN = /^(accounts\.google|www\.|oauth2\.|api\.instagram|open\.tiktokapis\.com\/v2\/oauth|\w+-pieces)/

/** Three platforms that take films, with the page on which people sign in. */
export async function startPlatforms() {
  const uploads: Upload[] = []
  /** So many requests for a piece, and looks at a film, fail first, or lose their answer; why TikTok refuses the next film. */
  const trouble = { pieces: 0, looks: 0, answers: 0, film: '' }
  const server = await startServer(async (request, response) => {
    const url = new URL(request.url!, server.url)
    const body = await buffer(request)
    const place = url.pathname.slice(1)
    const isUpload = place.startsWith('www.googleapis.com')
    const isKnown = /access-1/.test(`${request.headers.authorization} ${url.search}`)
    if ((isUpload || !OPEN.test(place)) && !isKnown && !url.search.includes('grant_type'))
      return void response.writeHead(401).end('{"error": {"message": "Invalid token"}}')
    // The place is checked first, so other requests don't use up the count. It goes on falling
    // below zero: set it anew rather than add to it.
    if (place.includes('-pieces/') && trouble.pieces-- > 0) return void response.writeHead(503).end()
    if (/\/status\/fetch|status_code/.test(request.url!) && trouble.looks-- > 0)
      return void response.writeHead(503).end()
    if (trouble.film && place.endsWith('/status/fetch/')) {
      const data = { status: 'FAILED', fail_reason: trouble.film }
      trouble.film = ''
      return void response.end(JSON.stringify({ data, error: { code: 'ok' } }))
    }
    for (const [route, answer] of Object.entries(ROUTES)) {
      const found = new RegExp(`^${route}$`).exec(`${request.method} ${place}`)
      if (!found) continue
      const given = { url, headers: request.headers, body, base: server.url, uploads }
      const { status = 200, headers = {}, json } = answer(given, ...found.slice(1))
      // The route has already run: the film is published, yet the client hears of a failure.
      if (place.endsWith('/media_publish') && trouble.answers-- > 0) return void response.writeHead(503).end()
      response.writeHead(status, { 'content-type': 'application/json', ...headers })
      return void response.end(json === undefined ? '' : JSON.stringify(json))
    }
    response.writeHead(404).end(`{"message": "no ${place}"}`)
  })
  return { ...server, uploads, trouble, env: { ZQ_PUBLISHING_BASE: server.url } }
}
