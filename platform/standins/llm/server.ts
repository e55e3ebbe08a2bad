import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { sendJson, startServer } from '../server'
import { messageOfAnswer, streamFrames, wholeCompletion } from './format'
import { type ChatRequest, createScript, type ScriptEntry, type ScriptedAnswer } from './script'

interface RecordedRequest {
  method: string
  path: string
  headers: IncomingHttpHeaders
  /** Decoded JSON, or null. */
  body: ChatRequest & Record<string, unknown>
  /** "given up" when the client left before its answer was whole; absent while it is being answered. */
  end?: 'answered' | 'given up'
}

interface LlmOptions {
  /** The models that are installed; `/api/pull` adds to them. */
  installed?: string[]
  /** The models that hold the graphics card. */
  loaded?: string[]
}

const names = (models: Iterable<string>) => ({ models: [...models].map((name) => ({ name, model: name })) })

/** Ends early when the client leaves. */
async function pause(response: ServerResponse, ms = 0, until?: Promise<unknown>) {
  if ((ms === 0 && !until) || response.destroyed) return
  const left = new AbortController()
  const leave = () => left.abort()
  response.once('close', leave)
  const gone = new Promise((resolve) => left.signal.addEventListener('abort', resolve))
  await sleep(ms, undefined, { signal: left.signal }).catch(() => {})
  await Promise.race([until, gone])
  response.off('close', leave)
}

async function write(response: ServerResponse, pieces: string[], answer: ScriptedAnswer) {
  const { firstTextMs, pieceMs, breakAfter } = answer
  response.flushHeaders()
  let left = typeof breakAfter === 'number' ? breakAfter : Infinity
  for (const [index, piece] of pieces.entries()) {
    // The first frame holds no text yet, so the second one follows it at once.
    if (index !== 1) await pause(response, index === 0 ? firstTextMs : pieceMs)
    if (response.destroyed) return
    response.write(piece.slice(0, left))
    left -= piece.length
    if (left > 0) continue
    // What was written has to leave before the connection drops.
    await sleep(50)
    return void response.destroy()
  }
  response.end()
}

/** A language model that answers by script, behind the protocols of a chat server and of its model store. */
export async function startLlm(
  script: readonly ScriptEntry[] = [],
  { installed = [], loaded = [] }: LlmOptions = {},
) {
  const answers = createScript(script)
  const models = { installed: new Set(installed), loaded: new Set(loaded) }
  const requests: RecordedRequest[] = []

  async function converse(response: ServerResponse, body: ChatRequest, isOllama: boolean) {
    const answer = answers.next(body)
    await pause(response, answer.waitMs, answer.until)
    if (answer.breakAfter === 'request') return response.destroy()
    const { status = 200, error, raw } = answer
    if (error !== undefined)
      return sendJson(response, { error: isOllama ? error : { message: error, type: 'api_error' } }, status)
    const isStream = body.stream === true && !isOllama
    response.writeHead(status, { 'content-type': isStream ? 'text/event-stream' : 'application/json' })
    if (raw !== undefined) return write(response, [raw], answer)
    if (isStream) return write(response, streamFrames(answer, body), answer)
    const whole = isOllama
      ? JSON.stringify({ model: body.model, message: messageOfAnswer(answer), done: true })
      : wholeCompletion(answer, body)
    return write(response, [whole], answer)
  }

  type Route = (response: ServerResponse, body: RecordedRequest['body']) => unknown
  const routes: Record<string, Route> = {
    'GET /health': (response) => sendJson(response, { status: 'ok' }),
    'GET /v1/models': (response) =>
      sendJson(response, {
        object: 'list',
        data: [...models.installed].map((id) => ({ id, object: 'model' })),
      }),
    'POST /v1/chat/completions': (response, body) => converse(response, body, false),
    'POST /api/chat': (response, body) => converse(response, body, true),
    'GET /api/tags': (response) => sendJson(response, names(models.installed)),
    'GET /api/ps': (response) => sendJson(response, names(models.loaded)),
    'POST /api/pull': (response, body) => {
      models.installed.add(String(body.name ?? body.model))
      sendJson(response, { status: 'success' })
    },
    'POST /api/generate': (response, body) => {
      if (body.keep_alive === 0) models.loaded.delete(body.model)
      sendJson(response, { model: body.model, done: true, done_reason: 'unload' })
    },
  }

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const { method = 'GET', headers } = request
    const path = new URL(request.url ?? '/', 'http://llm').pathname
    const sent = await text(request)
    const record: RecordedRequest = { method, path, headers, body: sent ? JSON.parse(sent) : null }
    requests.push(record)
    response.on('close', () => {
      record.end = response.writableFinished ? 'answered' : 'given up'
    })
    const route = routes[`${method} ${path}`]
    if (!route) return sendJson(response, { error: 'not found' }, 404)
    await route(response, record.body)
  }

  return {
    ...(await startServer(answer)),
    /** All that was asked, oldest first. */
    requests,
    /** Further answers, behind those that are left. */
    add: answers.add,
    models,
  }
}

export type ScriptedLlm = Awaited<ReturnType<typeof startLlm>>
