/*
 * Plays a generation server over HTTP: it stores uploads, checks submitted graphs, queues them as
 * jobs and hands out the files that result. A single dispatcher picks the handler by method and
 * first path segment. The handlers share the names of the uploads, the lists of models and a
 * record of what was asked, while the jobs live in their own object that the queue, interrupt and
 * history calls talk to. An upload has to come before the graph that uses it, since the check of a
 * graph looks the name up among the uploads.
 */
import { mkdirSync, readdirSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { basename, extname, join, normalize, parse } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { LOCAL_MODELS, type LocalModelId, weightPath } from '@/common/generation'
import { sendJson, startServer } from '../server'
import { type Graph, nodeErrors } from './check'
import { FORMATS } from './draw'
import { createJobs, type Trouble } from './jobs'
import { NODE_CLASSES } from './nodes'

interface GenerationOptions {
  /** Keeps uploads and results; `models` in it holds the weight files, or all count as there. */
  folder: string
  port?: number
  /** For the next jobs, one each. */
  troubles?: Trouble[]
  /** Models whose files it has not. */
  lacks?: readonly LocalModelId[]
  /** What "dies" does; a server within a test only closes. */
  die?: () => void
}

const weightsOf = (models: readonly LocalModelId[]) =>
  models.flatMap((model) => LOCAL_MODELS[model]).map(weightPath)

/**
 * An empty `models` folder and one that lacks this kind both give an empty list: the first skips
 * the return within the try, the second throws there.
 */
function modelsIn(folder: string, kind: string): string[] {
  try {
    if (readdirSync(join(folder, 'models')).length > 0) return readdirSync(join(folder, 'models', kind))
  } catch {
    return []
  }
  return []
}

/**
 * Keys carry the dot because `extname` returns it, so "/a.png" is looked up as ".png".
 */
const TYPES = Object.fromEntries(Object.values(FORMATS).map(({ extension, type }) => [`.${extension}`, type]))

/** The calls of the generation server that the application makes; what it makes are real, playable files. */
export async function startGeneration({ folder, port, troubles = [], lacks = [], die }: GenerationOptions) {
  // Has to come before the folder is read below: `recursive` also creates the folder itself, and
  // does not mind directories that exist.
  for (const name of ['input', 'output']) mkdirSync(join(folder, name), { recursive: true })
  // Decided once at the start, while the contents of `models` are read anew at each question.
  const hasOwnModels = readdirSync(folder).includes('models')
  // Compared by path, so a file that a lacking model shares with another one is gone for both.
  const missing = new Set(weightsOf(lacks))
  const weights = weightsOf(Object.keys(LOCAL_MODELS) as LocalModelId[]).filter((path) => !missing.has(path))
  // The slash after the kind keeps a folder whose name merely begins alike from matching.
  const models = (kind: string) =>
    hasOwnModels
      ? modelsIn(folder, kind)
      : weights.filter((path) => path.startsWith(`${kind}/`)).map((path) => basename(path))
  const uploads = new Set<string>()
  const shelf = { models, hasInput: (name: string) => uploads.has(name) }
  /** What was asked for, for tests to look at. */
  const seen = { graphs: [] as Graph[], uploads: [] as string[], interrupts: 0, freed: 0 }
  // The jobs need a way to die before the server exists. The arrow function below reads this
  // variable when it is called, so it finds the real `close` that is set at the end.
  let close: () => unknown = () => {}
  const jobs = createJobs(folder, troubles, die ?? (() => void close()))

  async function upload(request: IncomingMessage, response: ServerResponse) {
    // The web `Response` lends its form parser here, and that needs the content type for the
    // boundary between the parts.
    const headers = { 'content-type': request.headers['content-type'] ?? '' }
    const form = await new Response(new Uint8Array(await buffer(request)), { headers }).formData()
    const file = form.get('image') as File
    const { name: wished, ext } = parse(basename(file.name))
    // Where overwriting is refused, a second "a.png" becomes "a (1).png" and a third "a (2).png".
    // Otherwise the name stays and the file is replaced.
    let name = wished + ext
    for (let copy = 1; uploads.has(name) && form.get('overwrite') === 'false'; copy++)
      name = `${wished} (${copy})${ext}`
    // The name is made known after the file is written, so a graph cannot pass the check with a
    // file that isn't there yet.
    await writeFile(join(folder, 'input', name), new Uint8Array(await file.arrayBuffer()))
    uploads.add(name)
    seen.uploads.push(name)
    sendJson(response, { name, subfolder: '', type: form.get('type') })
  }

  function objectInfo(response: ServerResponse, name: string) {
    const known = NODE_CLASSES[name]
    if (!known) return sendJson(response, {})
    // Newer classes tell their choices in another form.
    const isNew = /^(Latent|Audio)/.test(name)
    // With the files a and b, an older class answers [[a, b], {}] and a newer one ['COMBO', {
    // options: [a, b] }].
    const choices = Object.entries(known.files).map(([input, kind]) => [
      input,
      isNew ? ['COMBO', { options: models(kind) }] : [models(kind), {}],
    ])
    sendJson(response, { [name]: { input: { required: Object.fromEntries(choices) } } })
  }

  function submit(response: ServerResponse, { prompt }: { prompt: Graph }) {
    const errors = nodeErrors(prompt, shelf)
    // A graph without a node that writes a file is refused even if its nodes are all in order;
    // what is refused is neither recorded nor queued.
    const hasOutput = Object.values(prompt).some(({ class_type }) => FORMATS[class_type])
    if (!hasOutput || Object.keys(errors).length > 0)
      return sendJson(
        response,
        { error: { type: 'prompt_outputs_failed_validation' }, node_errors: errors },
        400,
      )
    // Recorded before the answer is built, so the first accepted graph gets number 1.
    seen.graphs.push(prompt)
    sendJson(response, { prompt_id: jobs.add(prompt), number: seen.graphs.length, node_errors: {} })
  }

  async function view(response: ServerResponse, query: URLSearchParams) {
    // The leading slash lets `normalize` drop steps above the root: "/../a.png" becomes "/a.png"
    // before it is joined to the output folder.
    const name = normalize(join('/', query.get('subfolder') ?? '', query.get('filename') ?? ''))
    const bytes = await readFile(join(folder, 'output', name))
    response.writeHead(200, { 'content-type': TYPES[extname(name)] }).end(bytes)
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://generation')
    // "/history/abc" gives the call "history" and the rest "abc"; further segments are ignored.
    const [, call, rest = ''] = pathname.split('/')
    const route = `${request.method} ${call}`
    // Goes first because the body can be read just once, and a form isn't JSON.
    if (route === 'POST upload') return upload(request, response)
    const body = request.method === 'POST' ? JSON.parse((await buffer(request)).toString() || '{}') : {}
    switch (route) {
      case 'GET system_stats':
        return sendJson(response, {
          system: { os: 'posix' },
          devices: [{ name: 'cuda:0 Stand-in', type: 'cuda', vram_free: 24_000 * 1024 ** 2 }],
        })
      case 'GET queue':
        return sendJson(response, jobs.queue())
      case 'POST queue':
        jobs.remove(body.delete ?? [])
        return response.end()
      case 'POST interrupt':
        seen.interrupts++
        jobs.interrupt()
        return response.end()
      case 'GET object_info':
        return objectInfo(response, decodeURIComponent(rest))
      case 'POST prompt':
        return submit(response, body)
      case 'GET history': {
        const id = decodeURIComponent(rest)
        return sendJson(response, jobs.history[id] ? { [id]: jobs.history[id] } : {})
      }
      case 'GET view':
        return view(response, searchParams)
      case 'POST free':
        seen.freed++
        return response.end()
      // For tests that run the server as a process of its own.
      case 'GET seen':
        return sendJson(response, seen)
      case 'POST troubles':
        // Appends to the very array that the jobs were created with, so it must not be replaced by
        // a new one.
        troubles.push(...body)
        return response.end()
      default:
        return response.writeHead(404).end()
    }
  }

  const server = await startServer(answer, port)
  close = server.close
  return { ...server, seen, troubles }
}
