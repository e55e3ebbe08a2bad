/*
 * Joins both ends of a connection within one process: a client finds its server by port in the
 * shared `servers` map, and strings pass between them through `process.nextTick`. What the
 * server's end sends goes through `hear` into a queue, and what the client sends arrives as a
 * 'message' event on the `End`. The server has to exist before the client's first tick runs.
 */
import { EventEmitter } from 'node:events'
import { beforeEach, vi } from 'vitest'

// Before servers and windows start theirs.
beforeEach(() => void vi.useFakeTimers())

const servers = new Map<string, WebSocketServer>()

/** Lines that take no time, in place of those of `ws`: tests play hours in a moment. */
export class WebSocketServer extends EventEmitter {
  readonly clients = new Set<End>()
  /**
   * The map never shrinks, so no port repeats: the first server gets 50000, the second 50001.
   */
  readonly #port = 50_000 + servers.size
  constructor() {
    super()
    servers.set(`${this.#port}`, this)
    process.nextTick(() => this.emit('listening'))
  }
  address = () => ({ port: this.#port })
  close(done: () => void) {
    this.removeAllListeners()
    process.nextTick(done)
  }
}

/** The server's end of a line. */
class End extends EventEmitter {
  readonly OPEN = 1
  constructor(readonly line: WebSocket) {
    super()
  }
  get readyState() {
    return this.line.readyState
  }
  send = (data: string) => this.line.hear(data)
  close = (code?: number) => this.line.close(code)
  terminate = () => this.line.close()
}

export class WebSocket {
  static readonly OPEN = 1
  readyState = 0
  onopen?: () => void
  onmessage?: (message: { data: string }) => void
  onerror?: () => void
  onclose?: (end: { code: number }) => void
  readonly #end = new End(this)
  #isPaused = false
  #heard: string[] = []
  constructor(address: string) {
    const { port, pathname: url } = new URL(address)
    process.nextTick(() => {
      // `emit` returns false without a listener, so an unknown port and a closed server both end
      // in `onerror` and code 1006.
      if (!servers.get(port)?.emit('connection', this.#end, { url })) {
        this.onerror?.()
        return this.close()
      }
      servers.get(port)!.clients.add(this.#end)
      this.readyState = 1
      this.onopen?.()
    })
  }
  send(data: string) {
    process.nextTick(() => this.#end.emit('message', data))
  }
  hear(data: string) {
    this.#heard.push(data)
    process.nextTick(() => this.#tell())
  }
  #tell() {
    // `onmessage` may call `pause`, so the flag is checked before each message; the rest waits for
    // `resume`.
    while (!this.#isPaused && this.#heard.length > 0) this.onmessage?.({ data: this.#heard.shift()! })
  }
  pause() {
    this.#isPaused = true
  }
  resume() {
    this.#isPaused = false
    this.#tell()
  }
  close(code = 1006) {
    if (this.readyState === 3) return
    // Set at once, so a second close does nothing; the events follow a tick later.
    this.readyState = 3
    process.nextTick(() => {
      this.#end.emit('close')
      this.onclose?.({ code })
    })
  }
  terminate = () => this.close()
}
