import {
  decodeMessage,
  encodeMessage,
  type HostMessage,
  type PageMessage,
  SOCKET_PATH,
  SYNC_PATH,
} from './wire'

type Listener = (payload: unknown) => void

/** The page's end of the bridge: one socket for requests, answers and notices of this page load. */
export function connectToHost() {
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  const listeners = new Map<string, Set<Listener>>()
  const unsent: (string | Uint8Array<ArrayBuffer>)[] = []
  let lastId = 0

  const socket = new WebSocket(`ws://${location.host}${SOCKET_PATH}`)
  socket.binaryType = 'arraybuffer'

  const post = (message: PageMessage) => {
    const frame = encodeMessage(message)
    if (socket.readyState === WebSocket.OPEN) socket.send(frame)
    else unsent.push(frame)
  }

  socket.addEventListener('open', () => {
    for (const frame of unsent.splice(0)) socket.send(frame)
  })
  socket.addEventListener('close', () => {
    for (const { reject } of waiting.values()) reject(new Error('The host has closed the connection'))
    waiting.clear()
  })
  socket.addEventListener('message', (event) => {
    const message = decodeMessage(event.data) as HostMessage
    if (message.kind === 'notice') {
      for (const listener of [...(listeners.get(message.message) ?? [])]) listener(message.payload)
      return
    }
    const request = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.kind === 'answer') request?.resolve(message.value)
    else request?.reject(new Error(message.error))
  })

  return {
    request(message: string, args: unknown[]): Promise<unknown> {
      const id = ++lastId
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject })
        post({ kind: 'request', id, message, args })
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
