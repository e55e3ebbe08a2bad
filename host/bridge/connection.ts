import { LARGEST_MESSAGE } from '@/common/largestMessage'
import {
  decodeMessage,
  encodeMessage,
  type HostMessage,
  type PageMessage,
  SOCKET_PATH,
  SYNC_PATH,
} from './wire'

type Listener = (payload: unknown) => void

const REOPENED_AFTER = 500
const LOST = 'Zerquill hat die Verbindung verloren. Versuche es gleich noch einmal.'

/** The page's end of the bridge: one socket for requests, answers and notices of this page load. */
export function connectToHost() {
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  const listeners = new Map<string, Set<Listener>>()
  const unsent: (string | Uint8Array<ArrayBuffer>)[] = []
  let lastId = 0

  let socket = open()

  const post = (message: PageMessage) => {
    // The host would close the connection, and with it all that this window waits for.
    const frame = encodeMessage(message, LARGEST_MESSAGE)
    if (socket.readyState === WebSocket.OPEN) socket.send(frame)
    else unsent.push(frame)
  }

  /** A lost connection comes back by itself: without it nothing could be saved any more. */
  function open(): WebSocket {
    const opened = new WebSocket(`ws://${location.host}${SOCKET_PATH}`)
    opened.binaryType = 'arraybuffer'
    opened.addEventListener('open', () => {
      for (const frame of unsent.splice(0)) opened.send(frame)
    })
    opened.addEventListener('close', () => {
      for (const { reject } of waiting.values()) reject(new Error(LOST))
      waiting.clear()
      unsent.length = 0
      setTimeout(() => {
        socket = open()
      }, REOPENED_AFTER)
    })
    opened.addEventListener('message', receive)
    return opened
  }

  function receive(event: MessageEvent) {
    const message = decodeMessage(event.data) as HostMessage
    if (message.kind === 'notice') {
      for (const listener of [...(listeners.get(message.message) ?? [])]) listener(message.payload)
      return
    }
    const request = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.kind === 'answer') request?.resolve(message.value)
    else request?.reject(new Error(message.error))
  }

  return {
    request(message: string, args: unknown[]): Promise<unknown> {
      const id = ++lastId
      return new Promise((resolve, reject) => {
        post({ kind: 'request', id, message, args })
        waiting.set(id, { resolve, reject })
      })
    },
    send(message: string, args: unknown[]) {
      post({ kind: 'send', message, args })
    },
    /** Blocks the page until the host has answered: for the few values that must be there at once. */
    readNow(message: string, args: unknown[]): unknown {
      const request = new XMLHttpRequest()
      request.open('POST', SYNC_PATH, false)
      request.send(JSON.stringify({ message, args }))
      if (request.status !== 200) throw new Error(request.responseText || `No answer to ${message}`)
      return JSON.parse(request.responseText).value
    },
    subscribe(message: string, listener: Listener): () => void {
      const set = listeners.get(message) ?? new Set()
      listeners.set(message, set)
      set.add(listener)
      return () => set.delete(listener)
    },
    unsubscribeAll(message: string) {
      listeners.delete(message)
    },
  }
}

export type HostConnection = ReturnType<typeof connectToHost>
