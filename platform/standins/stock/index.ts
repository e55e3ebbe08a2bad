/*
 * Runs a local server that plays several stock search services, each under its own first part of
 * the path. Files are streamed without a key; for a search, the path picks a function from
 * STOCK_ANSWERS, and the key is checked before it runs. The differing parameter names of the
 * services are first brought down to query, page and count. The caller gets the server, two lists
 * that keep growing with the requests, and the environment variables that point here.
 */
import { createReadStream } from 'node:fs'
import type { IncomingHttpHeaders } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { type StandInServer, sendJson, startServer } from '../server'
import { STOCK_ANSWERS, type StockFile } from './answers'

export interface StockServer extends StandInServer {
  /** Searches as they came in: path and query. */
  searches: string[]
  /** The words of those that were answered. */
  answered: string[]
  /** What leads the application here. */
  env: Record<string, string>
}

interface StockOptions {
  files: Record<StockFile, string>
  key: string
  /** The length of `sound.mp3`, where that matters. */
  trackSeconds?: number
  /** Searches for this word take so long. */
  slow?: { query: string; ms: number }
}

/** So one of them refuses a key. */
const WRONG_CLIENT = {
  headers: {
    status: 'failed',
    code: 5,
    error_message: 'Your credential is not authorized.',
    results_count: 0,
  },
  results: [],
}

/** Where each service takes its key. */
const KEY_PLACES: Readonly<
  Record<string, (headers: IncomingHttpHeaders, query: URLSearchParams) => string | null | undefined>
> = {
  pexels: ({ authorization }) => authorization,
  freesound: ({ authorization }) => /^Token (.+)/.exec(authorization ?? '')?.[1],
  jamendo: (_, query) => query.get('client_id'),
  giphy: (_, query) => query.get('api_key'),
}
const SERVICES = Object.keys(KEY_PLACES).map((name) => name.toUpperCase())
const TYPES: Record<StockFile, string> = {
  'film.mp4': 'video/mp4',
  'picture.jpg': 'image/jpeg',
  'sound.mp3': 'audio/mpeg',
  'moving.gif': 'image/gif',
}

/** Answers like the stock services, with the given files behind every hit. */
export async function startStock({ files, key, trackSeconds = 2, slow }: StockOptions): Promise<StockServer> {
  const searches: string[] = []
  const answered: string[] = []
  const server = await startServer(async (request, response) => {
    const url = new URL(request.url!, 'http://localhost')
    const file = url.pathname.split('/').at(-1) as StockFile
    if (url.pathname.startsWith('/files/')) {
      response.writeHead(200, { 'content-type': TYPES[file], 'access-control-allow-origin': '*' })
      createReadStream(files[file]).pipe(response)
      return
    }
    const answer = STOCK_ANSWERS[url.pathname]
    const keyPlace = KEY_PLACES[url.pathname.split('/')[1]!]
    // A path without an answer does not count as refused, so it ends in 404 and not in 401. A key
    // that was left out differs from the expected one just as a wrong one does.
    const isRefused = answer && keyPlace?.(request.headers, url.searchParams) !== key
    if (isRefused && url.pathname.startsWith('/jamendo/')) {
      sendJson(response, WRONG_CLIENT)
      return
    }
    if (!answer || isRefused) {
      response.writeHead(answer ? 401 : 404).end('{}')
      return
    }
    // Takes the first of the names that has a non-empty value, so an empty parameter counts as
    // absent and the default applies.
    const value = (...names: string[]) => names.map((name) => url.searchParams.get(name)).find(Boolean)
    const query = value('query', 'q', 'search', 'fuzzytags') ?? 'beliebt'
    const count = Number(value('per_page', 'page_size', 'limit') ?? 15)
    // An offset is turned into a page: offset 30 with a limit of 15 is 30 / 15 + 1 = page 3. A
    // given page wins over an offset.
    const page = Number(value('page') ?? Number(value('offset') ?? 0) / count + 1)
    searches.push(`${url.pathname}?${query} ${page}`)
    // During this wait the search stands in searches but not yet in answered, which shows that it
    // is still under way.
    if (query === slow?.query) await wait(slow.ms)
    const body = answer({ query, page, count, trackSeconds, fileOf: (name) => `${server.url}/files/${name}` })
    sendJson(response, body)
    answered.push(query)
  })
  // The name giphy gives ZQ_GIPHY_BASE with an address ending in /giphy, the same part that finds
  // its key place and begins its paths in STOCK_ANSWERS.
  const bases = SERVICES.map((service) => [`ZQ_${service}_BASE`, `${server.url}/${service.toLowerCase()}`])
  return {
    ...server,
    searches,
    answered,
    env: Object.fromEntries(bases),
  }
}
