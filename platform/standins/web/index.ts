/*
 * Serves the answers of WEB_ANSWERS and the pictures that they point to from one local server. A
 * request is noted, then checked against the refusals, then tried as a picture of a thing, as a
 * given photo and at last as a service path. Addresses of pictures carry the position of the thing
 * or photo and the size, so the picture can be drawn when it is asked for. The environment
 * variables and fetchBytes both lead calls for the real services here.
 */
import { startServer } from '../server'
import { type Photo, WEB_ANSWERS, type WebQuery } from './answers'
import { drawPicture, TYPES } from './pictures'
import { THINGS } from './things'

export { THINGS } from './things'

/**
 * In lower case a name is the first part of the path, so it must agree with the keys of
 * WEB_ANSWERS: WIKIPEDIA_DE leads to /wikipedia_de.
 */
const SERVICES: Readonly<Record<string, string>> = {
  'en.wikipedia.org': 'WIKIPEDIA',
  'de.wikipedia.org': 'WIKIPEDIA_DE',
  'commons.wikimedia.org': 'COMMONS',
  'world.openfoodfacts.org': 'OPENFOODFACTS',
  'api.openverse.org': 'OPENVERSE',
  'html.duckduckgo.com': 'DUCKDUCKGO',
}

/** Encyclopedia, archives and search pages of a small world, with photos in all formats. */
export async function startWeb({ photos = [] }: { photos?: readonly Photo[] } = {}) {
  const asked: string[] = []
  /** What is answered with a bot check, an error page and so on, by service and path. */
  const refusals = new Map<string, number>()
  const server = await startServer(async (request, response) => {
    const url = new URL(request.url!, server.url)
    asked.push(request.url!)
    const refusal = refusals.get(url.pathname)
    // Stands before the other branches, so that pictures can be refused as well as searches. An
    // entry stays in force until the caller takes it out of the map.
    if (refusal) return void response.writeHead(refusal, { 'content-type': 'text/html' }).end('<p>no')
    // From /files/4-1200x800.400.jpg this takes thing 4, the size 1200x800 and the format jpg, and
    // drops the 400. Other paths leave format undefined and go on below.
    const [, at, size, format] = /^\/files\/(\d+)-(\d+x\d+)(?:\.\d+|\.full)?\.(\w+)$/.exec(url.pathname) ?? []
    if (format) {
      const [width, height] = size!.split('x').map(Number) as [number, number]
      const picture = await drawPicture(format, { colour: THINGS[Number(at)]!.colour, width, height })
      return void response.writeHead(200, { 'content-type': TYPES[format] }).end(picture)
    }
    const [, photo, across, down] = /^\/photos\/(\d+)-(\d+)x(\d+)\.jpg$/.exec(url.pathname) ?? []
    if (photo) {
      const [width, height] = [Number(across), Number(down)]
      const picture = await drawPicture('jpg', { ...photos[Number(photo)]!, width, height })
      return void response.writeHead(200, { 'content-type': 'image/jpeg' }).end(picture)
    }
    // Both pictureOf and addressed are set further down, as they need the server's address; they
    // are read only when a request comes in.
    const answer = WEB_ANSWERS[url.pathname]?.({ url, pictureOf, photos: addressed })
    // Compared with undefined, because a result page without hits is an empty text and still a
    // page.
    if (answer === undefined) return void response.writeHead(404).end('{}')
    const isPage = typeof answer === 'string'
    const type = isPage ? 'text/html; charset=utf-8' : 'application/json'
    response.writeHead(200, { 'content-type': type }).end(isPage ? answer : JSON.stringify(answer))
  })
  const pictureOf: WebQuery['pictureOf'] = (thing, format = 'jpg', size = '1200x800') =>
    `${server.url}/files/${THINGS.indexOf(thing)}-${size}.${format}`
  const addressed = photos.map((photo, at) => ({
    ...photo,
    address: (size: string) => `${server.url}/photos/${at}-${size}.jpg`,
  }))
  const baseOf = (service: string) => `${server.url}/${service.toLowerCase()}`
  const bases = Object.values(SERVICES).map((service) => [`ZQ_${service}_BASE`, baseOf(service)])
  return {
    ...server,
    asked,
    refusals,
    pictureOf,
    /** Loads as the host does, for work that runs without one. */
    async fetchBytes(address: string) {
      const url = new URL(address)
      const service = SERVICES[url.hostname]
      const answer = await fetch(service ? baseOf(service) + url.pathname + url.search : address)
      if (!answer.ok) return { ok: false as const, error: `HTTP ${answer.status}` }
      const bytes = new Uint8Array(await answer.arrayBuffer())
      return { ok: true as const, bytes, contentType: answer.headers.get('content-type') ?? '' }
    },
    env: { ...Object.fromEntries(bases), ZQ_OWN_NETWORK: new URL(server.url).host } as Record<string, string>,
  }
}
