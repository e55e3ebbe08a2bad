/*
 * Runs an HTTP server that answers edits from a script and other paths from overrides or the
 * default routes. A request is noted first, then checked for its key, then its body is read as a
 * form or as JSON, and only after that is an answer chosen. An edit takes the next fitting script
 * entry, which is kept as a run and then streamed. The runs map is shared with the routes, so what
 * an edit planned can be asked for afterwards.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { text } from 'node:stream/consumers'
import { isRecord, jsonOrNull } from '@/common/basics'
import { sendJson, startServer } from '../server'
import { readForm } from './form'
import { answersOf } from './routes'
import { sayEdit } from './stream'
import type { EditRequest, EditScript, GatewayOptions, KeptRun, SeenRequest } from './types'

const KEY = 'gateway-key'

/** Keeps what a finished plan says, as long as the server runs. */
function keep(
  runs: Map<string, KeptRun>,
  edit: EditRequest,
  script: { events?: readonly { data: unknown }[] },
) {
  // The first event with a given request_id settles the run; later ones with that id change
  // nothing. This happens before anything is streamed, so the run can be found even when the
  // client leaves early.
  for (const { data } of script.events ?? []) {
    if (!isRecord(data) || typeof data.request_id !== 'string' || runs.has(data.request_id)) continue
    runs.set(data.request_id, {
      parts: { plan: { editing_plan: { plan: data.instruction ?? '' } } },
      prompt: edit.text('prompt'),
      targets: edit.files('target_video'),
    })
  }
}

/** The service that plans cuts, by script: it speaks all of its endpoints and remembers what it was asked. */
export async function startGateway(options: GatewayOptions = {}) {
  const { edits = [], answers = {} } = options
  // A copy, because next takes entries out and add appends more; the caller's array stays as it
  // was.
  const script: EditScript[] = [...edits]
  const runs = new Map<string, KeptRun>()
  const requests: SeenRequest[] = []
  const answer = answersOf(options, runs)

  // A function that returns nothing is passed over, and one that answers stays for later requests,
  // while a plain entry fits any edit and is used up. With a plain a and b, two edits get a and b,
  // and the third gets the 500.
  function next(edit: EditRequest) {
    for (const [index, entry] of script.entries()) {
      const found = typeof entry === 'function' ? entry(edit) : entry
      if (!found) continue
      if (typeof entry !== 'function') script.splice(index, 1)
      return found
    }
    return { status: 500, raw: 'The script has no answer left' }
  }

  async function respond(request: IncomingMessage, response: ServerResponse) {
    const url = new URL(request.url ?? '/', 'http://gateway')
    const { authorization } = request.headers
    const query = Object.fromEntries(url.searchParams)
    const seen: SeenRequest = { path: url.pathname, query, body: null }
    // Noted before the key is checked, so refused requests are on record too. The body, the form
    // and the end are filled into this same object later.
    requests.push(seen)
    response.on('close', () => {
      seen.end = response.writableFinished ? 'answered' : 'given up'
    })
    if (authorization !== `Bearer ${KEY}`) {
      request.resume()
      return sendJson(response, { detail: 'wrong key' }, 401)
    }
    // Both paths take a form. The edit branch below relies on its path being in this pattern, as
    // seen.edit would be undefined otherwise.
    if (/^\/v1\/(pro\/edit|auto\/reference-style)$/.test(url.pathname)) seen.edit = await readForm(request)
    else seen.body = jsonOrNull(await text(request))
    if (url.pathname === '/v1/pro/edit') {
      const edit = next(seen.edit!)
      keep(runs, seen.edit!, edit)
      return sayEdit(response, edit)
    }
    const given = answers[url.pathname]
    const body = isRecord(seen.body) ? seen.body : {}
    const said =
      given === undefined
        ? await answer({ path: url.pathname, query, body })
        : typeof given === 'function'
          ? await given(body, seen.edit)
          : given
    if (said instanceof Uint8Array) return response.end(said)
    // Both a numeric status and a detail are needed to set the HTTP status; an answer with only
    // one of them is sent as a 200.
    const isRefusal = isRecord(said) && typeof said.status === 'number' && 'detail' in said
    return sendJson(response, said, isRefusal ? (said.status as number) : 200)
  }

  const server = await startServer(respond)
  return {
    ...server,
    key: KEY,
    requests,
    runs,
    /** More answers to edits, behind those that are left. */
    add: (...more: EditScript[]) => void script.push(...more),
    /** What the application needs to find it. */
    env: { VITE_MGW_BASE_URL: server.url, VITE_MGW_API_KEY: KEY },
    // An edit turned away for its key has no form and is left out.
    edits: () => requests.flatMap(({ path, edit }) => (path === '/v1/pro/edit' && edit ? [edit] : [])),
  }
}

export type ScriptedGateway = Awaited<ReturnType<typeof startGateway>>
