/*
 * Serves one HTTP protocol to two kinds of callers. A request must carry the key; then role `pc`
 * uses paths as they are, others reach the same handler below `/v1/relay/host`, and what is left
 * goes to a relayed server. The handler picks the work by the parts of the path, and requests
 * share the files, leases and desk. Operations stream their events as lines of JSON, and paths
 * named in them become fetchable through the file store. Calls that wait get a signal that aborts
 * when the client hangs up.
 */
import { createReadStream, mkdirSync, statSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { buffer, text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { messageOf } from '@/common/basics'
import { startServer } from '../server'
import { createDesk } from './desk'
import { createFiles } from './files'
import { createLeases } from './leases'
import { relayTo } from './relay'

type Fields = Record<string, unknown>

interface Call {
  /** As the operation would tell its window. */
  tell(event: string, payload: unknown, key?: string): void
  signal: AbortSignal
}

interface PcHostOptions {
  /** Keeps what devices send. */
  folder: string
  invoke?: (operation: string, args: unknown[], call: Call) => unknown
  /** Servers of this PC by their place below `/v1/relay/`; "" takes all the rest. */
  relays?: Readonly<Record<string, string>>
}

const KEY = 'device-key'
const HOST = '/v1/relay/host'

/** Bytes in JSON, as both sides write them. */
const asJson = (value: unknown) =>
  JSON.stringify(value, function (this: Fields, key, entry) {
    // Buffers have a `toJSON` that runs before this function, so `entry` is already changed, while
    // the holder still has the bytes. Bytes 1, 2, 3 become `{"$base64":"AQID"}`.
    const bytes = this[key]
    return bytes instanceof Uint8Array ? { $base64: Buffer.from(bytes).toString('base64') } : entry
  })
const opened = (_key: string, value: unknown) => {
  const { $base64 } = (value ?? {}) as { $base64?: unknown }
  return typeof $base64 === 'string' ? Buffer.from($base64, 'base64') : value
}

const json = (response: ServerResponse, value: unknown, status = 200) =>
  response.writeHead(status, { 'content-type': 'application/json' }).end(asJson(value))

const sendFile = async (response: ServerResponse, path: string | null) => {
  if (!path) return void json(response, { error: 'not found' }, 404)
  response.writeHead(200, { 'content-length': statSync(path).size })
  // The status is out by now, so a client that hangs up midway can't be told anything more.
  await pipeline(createReadStream(path), response).catch(() => {})
}

/** The program on a PC that works for devices: its protocol, with the work itself left to whoever starts it. */
export async function startPcHost(options: PcHostOptions) {
  const { folder, invoke, relays = {} } = options
  mkdirSync(folder, { recursive: true })
  // A folder of its own: devices may name anything below it, but other things in `folder` only
  // once they were offered.
  const files = createFiles(join(folder, 'files'))
  const leases = createLeases()
  const desk = createDesk(folder, files)
  const operations: { operation: string; role: string; args: unknown[] }[] = []

  async function runOperation(operation: string, role: string, call: Exchange) {
    const { args = [] } = (await call.body()) as { args?: unknown[] }
    const { response, signal } = call
    // Noted before the check, so refused operations are in the list too.
    operations.push({ operation, role, args })
    const line = (value: unknown) => response.write(`${asJson(value)}\n`)
    response.writeHead(200, { 'content-type': 'application/x-ndjson' })
    // Sends the status at once, so the client knows it is heard before the first event. A later
    // failure can therefore show only in the last line, not in the status.
    response.flushHeaders()
    try {
      if (role === 'device' && files.namesForeignPath(args))
        throw Object.assign(new Error('Dieser Pfad gehört dem PC.'), { code: 'EPARAM' })
      if (!invoke) throw new Error(`Nobody carries out ${operation} here`)
      const tell = (event: string, payload: unknown, jobKey?: string) => {
        // Offered before the line is sent, or the client could ask for the file too early.
        files.offer(payload)
        line({ event, key: jobKey, payload })
      }
      const result = await invoke(operation, args, { tell, signal })
      files.offer(result)
      // JSON drops undefined fields; null keeps `result` in the line.
      line({ result: result ?? null })
    } catch (error) {
      line({ error: messageOf(error), code: (error as { code?: string }).code })
    }
    response.end()
  }

  interface Exchange {
    request: IncomingMessage
    response: ServerResponse
    query: URLSearchParams
    signal: AbortSignal
    body(): Promise<Fields>
  }

  async function answerHost(path: string, role: string, call: Exchange): Promise<unknown> {
    const { request, response, query, signal, body } = call
    const { method } = request
    // Decoded after the split, so an escaped slash stays in its part: `/ipc/a%2Fb` gives area
    // `ipc` and id `a/b`.
    const [area = '', id = '', part = '', ...rest] = path.split('/').slice(1).map(decodeURIComponent)
    if (area === 'health') return json(response, { ok: true })
    if (area === 'ipc') return runOperation(id, role, call)
    if (area === 'files' && method === 'POST') {
      return json(response, await files.keep(request, query.get('name') ?? ''))
    }
    if (area === 'files') {
      const wanted = query.get('path') ?? ''
      return sendFile(response, files.isOffered(wanted) ? wanted : null)
    }
    if (area === 'leases') {
      if (!id) return json(response, leases.enter(String((await body()).label)))
      if (method === 'DELETE') return json(response, leases.leave(id) ?? {})
      if (part === 'heartbeat') return json(response, {}, leases.beat(id) ? 200 : 404)
      // Ends after a while with `granted: false` if the turn hasn't come; null means the id isn't
      // in the line.
      const lease = await leases.wait(id, signal)
      return json(response, lease ?? { error: 'lapsed' }, lease ? 200 : 404)
    }
    if (area === 'jobs' && !id) return json(response, desk.submit(await body()))
    if (area === 'desk' && id === 'next') return json(response, await desk.next(signal))
    // Must come before the lookup by id, which would take `current` for a job.
    // `/jobs/current/engine/comfy-image/prompt` gives engine `image` and place `/prompt`.
    const [, engine, place = ''] = /^\/jobs\/current\/engine\/comfy-(image|video)(.*)$/.exec(path) ?? []
    if (engine) {
      const body = await buffer(request)
      const { status, type, bytes } = await desk.wish({
        method: method ?? 'GET',
        path: place + (query.size > 0 ? `?${query}` : ''),
        type: request.headers['content-type'],
        ...(body.length > 0 && { body: body.toString('base64') }),
      })
      return response.writeHead(status, type ? { 'content-type': type } : {}).end(bytes)
    }
    const job = desk.get(id)
    if (!job) return json(response, { error: 'Diesen Lauf kennt der PC nicht.' }, 404)
    if (area === 'desk') {
      const sent = await body()
      return part === 'events'
        ? json(response, await desk.tell(job, sent.events as never))
        : json(response, await desk.commandsFor(job, Number(sent.after), signal))
    }
    if (part === 'wishes' && method === 'GET') return json(response, await desk.wishesOf(job, signal))
    if (part === 'wishes') {
      // The body is the wished answer itself, so its status travels in a header. For
      // `/jobs/7/wishes/3`, `rest[0]` below is `3`.
      const status = Number(request.headers['x-zq-status'])
      const answer = { status, type: request.headers['content-type'], bytes: await buffer(request) }
      return json(response, desk.grant(rest[0] ?? '', answer))
    }
    if (part === 'events') return json(response, await desk.eventsOf(job, Number(query.get('after')), signal))
    if (part === 'commands') return json(response, desk.command(job, await body()))
    // Any part but `video` gets the pack; a null path gives 404.
    return sendFile(response, part === 'video' ? job.video : job.pack)
  }

  const server = await startServer(async (request, response) => {
    if (request.headers.authorization !== `Bearer ${KEY}`) return json(response, { error: 'key' }, 401)
    const { pathname, search, searchParams: query } = new URL(request.url ?? '/', 'http://pc')
    const left = new AbortController()
    response.once('close', () => left.abort())
    // An empty body counts as `{}`. The stream can be read once, so a request may call this once.
    const body = async () => JSON.parse((await text(request)) || '{}', opened)
    const call = { request, response, query, signal: left.signal, body }
    const role = String(request.headers['x-zq-role'])
    if (role === 'pc') return answerHost(pathname, role, call)
    // The slash stays: `/v1/relay/host/files` becomes `/files`.
    if (pathname.startsWith(`${HOST}/`)) return answerHost(pathname.slice(HOST.length), role, call)
    const [, name = '', rest] = /^\/v1\/relay\/([^/]+)(.*)$/.exec(pathname) ?? []
    // `/v1/relay/a/b?c=1` goes to relay `a` as `/b?c=1`; a path outside `/v1/relay/` goes whole to
    // the relay named "".
    const target = name ? relays[name] : relays['']
    if (!target) return json(response, { error: 'nothing is relayed there' }, 404)
    return relayTo(target + (name ? rest : pathname) + search, request, response)
  })

  return { ...server, key: KEY, files, leases, desk, operations }
}

export type PcHost = Awaited<ReturnType<typeof startPcHost>>
