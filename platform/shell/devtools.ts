/*
 * Carries the browser's commands and events as JSON messages over two pipes. A Session hands each
 * command to its DevTools, which numbers it, keeps its promise under that number and writes it
 * out; the answer with the same number settles the promise. Messages without a number are events
 * and go to the session they name, or to the browser's own session if they name none. When a page
 * detaches or a pipe closes, the promises still waiting are rejected, so that their callers do not
 * hang.
 */
import type { Readable, Writable } from 'node:stream'
import type Protocol from 'devtools-protocol'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import { getOrMake } from '@/common/basics'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Params<Method extends keyof Commands> = Commands[Method]['paramsType']
type Answer<Method extends keyof Commands> = Commands[Method]['returnType']

interface Incoming {
  id?: number
  method?: keyof Events
  params?: unknown
  result?: unknown
  error?: { message: string }
  sessionId?: string
}

type Listener = (...params: never[]) => void

/** One attached page, or the browser itself. */
export class Session {
  readonly id: string | undefined
  readonly #connection: DevTools
  readonly #listeners = new Map<string, Set<Listener>>()

  constructor(connection: DevTools, id?: string) {
    this.#connection = connection
    this.id = id
  }

  send<Method extends keyof Commands>(method: Method, ...params: Params<Method>): Promise<Answer<Method>> {
    return this.#connection.send(method, params[0], this.id) as Promise<Answer<Method>>
  }

  /** For commands whose failure changes nothing, such as those to a page that has just gone. */
  trySend<Method extends keyof Commands>(method: Method, ...params: Params<Method>): Promise<unknown> {
    return this.send(method, ...params).catch(() => undefined)
  }

  on<Event extends keyof Events>(event: Event, listener: (...params: Events[Event]) => void) {
    // Listeners are kept in a set, so adding the same function twice for one event still calls it
    // once.
    getOrMake(this.#listeners, event, () => new Set()).add(listener as Listener)
  }

  /**
   * Waits for a promise that the expression yields and returns its value as JSON can carry it; an
   * exception in the page becomes an Error here.
   */
  async evaluate<T>(expression: string): Promise<T> {
    const { result, exceptionDetails } = await this.send('Runtime.evaluate', {
      expression,
      returnByValue: true,
      awaitPromise: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  receive(event: string, params: unknown) {
    // Goes through a copy, so a listener added during the round is first called for the next
    // event.
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(params as never)
  }
}

/** Speaks to a browser over the two pipes it was started with. */
export class DevTools {
  readonly browser: Session
  readonly #sessions = new Map<string, Session>()
  readonly #waiting = new Map<
    number,
    { resolve: (answer: unknown) => void; reject: (error: Error) => void; method: string; session?: string }
  >()
  readonly #output: Writable
  #lastId = 0
  #closed = false

  constructor(output: Writable, input: Readable, onClosed: () => void) {
    this.#output = output
    this.browser = new Session(this)
    // Messages end with a zero byte; a long one comes in many pieces.
    let pieces: Buffer[] = []
    input.on('data', (chunk: Buffer) => {
      // One chunk may end one message and hold others. With "ab" kept from before, the chunk
      // "c\0d" completes "abc" and leaves "d" for the next chunk. The bytes are joined before
      // decoding, because a character may be split between chunks.
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0)) {
        pieces.push(chunk.subarray(0, end))
        this.#receive(JSON.parse(Buffer.concat(pieces).toString()))
        pieces = []
        chunk = chunk.subarray(end + 1)
      }
      if (chunk.length > 0) pieces.push(chunk)
    })
    const close = () => {
      // Both pipes can report their end, and an error is often followed by close; onClosed must
      // still run once.
      if (this.#closed) return
      this.#closed = true
      for (const { reject, method } of this.#waiting.values())
        reject(new Error(`${method}: the browser has gone`))
      this.#waiting.clear()
      onClosed()
    }
    input.on('close', close)
    input.on('error', close)
    output.on('error', close)
  }

  send(method: string, params: unknown, sessionId?: string): Promise<unknown> {
    if (this.#closed) return Promise.reject(new Error(`${method}: the browser has gone`))
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      // Entered before the write, so that the answer finds its promise.
      this.#waiting.set(id, { resolve, reject, method, session: sessionId })
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  /**
   * Events reach a page only after its session was made here; those for an unknown id are dropped.
   */
  session(id: string): Session {
    return getOrMake(this.#sessions, id, () => new Session(this, id))
  }

  #receive({ id, method, params, result, error, sessionId }: Incoming) {
    if (id !== undefined) {
      // Nothing waits under this number if #forget has already rejected the command; its late
      // answer is then ignored.
      const request = this.#waiting.get(id)
      this.#waiting.delete(id)
      if (error) request?.reject(new Error(`${request.method}: ${error.message}`))
      else request?.resolve(result)
      return
    }
    if (!method) return
    // Done before the event is passed on, so a listener that asks for this id again gets a new
    // Session.
    if (method === 'Target.detachedFromTarget') {
      this.#forget((params as Protocol.Target.DetachedFromTargetEvent).sessionId)
    }
    const session = sessionId ? this.#sessions.get(sessionId) : this.browser
    session?.receive(method, params)
  }

  /** Nobody answers for a page that has gone. */
  #forget(sessionId: string) {
    this.#sessions.delete(sessionId)
    // A Map allows entries to be deleted while it is walked through.
    for (const [id, { reject, method, session }] of this.#waiting) {
      if (session !== sessionId) continue
      this.#waiting.delete(id)
      reject(new Error(`${method}: the page has gone`))
    }
  }
}
