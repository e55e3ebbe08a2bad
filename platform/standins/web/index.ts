import { startServer } from '../server'
import { WEB_ANSWERS, type WebQuery } from './answers'
import { drawPicture, TYPES } from './pictures'
import { THINGS } from './things'

export { THINGS } from './things'

const SERVICES = ['WIKIPEDIA', 'WIKIPEDIA_DE', 'COMMONS', 'OPENFOODFACTS', 'OPENVERSE', 'DUCKDUCKGO']

/** Encyclopedia, archives and search pages of a small world, with photos in all formats. */
export async function startWeb() {
  const asked: string[] = []
  /** What is answered with a bot check, an error page and so on, by service and path. */
  const refusals = new Map<string, number>()
  const server = await startServer(async (request, response) => {
    const url = new URL(request.url!, server.url)
    asked.push(request.url!)
    const refusal = refusals.get(url.pathname)
    if (refusal) return void response.writeHead(refusal, { 'content-type': 'text/html' }).end('<p>no')
    const [, at, size, format] = /^\/files\/(\d+)-(\d+x\d+)(?:\.\d+|\.full)?\.(\w+)$/.exec(url.pathname) ?? []
    if (format) {
      const [width, height] = size!.split('x').map(Number) as [number, number]
      const picture = await drawPicture(format, { colour: THINGS[Number(at)]!.colour, width, height })
      return void response.writeHead(200, { 'content-type': TYPES[format] }).end(picture)
    }
    const answer = WEB_ANSWERS[url.pathname]?.({ url, pictureOf })
    if (answer === undefined) return void response.writeHead(404).end('{}')
    const isPage = typeof answer === 'string'
    const type = isPage ? 'text/html; charset=utf-8' : 'application/json'
    response.writeHead(200, { 'content-type': type }).end(isPage ? answer : JSON.stringify(answer))
  })
  const pictureOf: WebQuery['pictureOf'] = (thing, format = 'jpg', size = '1200x800') =>
    `${server.url}/files/${THINGS.indexOf(thing)}-${size}.${format}`
  const bases = SERVICES.map((service) => [`ZQ_${service}_BASE`, `${server.url}/${service.toLowerCase()}`])
  return {
    ...server,
    asked,
    refusals,
    pictureOf,
    env: { ...Object.fromEntries(bases), ZQ_OWN_NETWORK: new URL(server.url).host } as Record<string, string>,
  }
}
