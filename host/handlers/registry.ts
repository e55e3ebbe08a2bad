import { WebSocket } from 'ws'
import { decodeMessage, encodeMessage, type HostMessage, type PageMessage } from '@/host/bridge/wire'

/** The page that a request came from; notices can go back to it alone. */
export interface Sender {
  notify(message: string, payload?: unknown): void
}

type Handler = (sender: Sender, ...args: any[]) => unknown

const handlers = new Map<string, Handler>()
const pages = new Set<Sender>()

/** Answers one kind of request. A later registration replaces the former one. */
export function handle(message: string, handler: Handler) {
  handlers.set(message, handler)
}

/** Sends a notice to every open page. */
export function notifyPages(message: string, payload?: unknown) {
  for (const page of pages) page.notify(message, payload)
}

export async function runHandler(sender: Sender, message: string, args: unknown[]): Promise<unknown> {
  const handler = handlers.get(message)
  if (!handler) throw new Error(`No handler registered for '${message}'`)
  return handler(sender, ...args)
}

/** Takes over the socket of a page that has just loaded. */
export function acceptPage(socket: WebSocket) {
  const post = (message: HostMessage) => {
    if (socket.readyState === WebSocket.OPEN) socket.send(encodeMessage(message))
  }
  const sender: Sender = { notify: (message, payload) => post({ kind: 'notice', message, payload }) }
  pages.add(sender)
  socket.on('close', () => pages.delete(sender))
  socket.on('message', async (data, isBinary) => {
    const message = decodeMessage(isBinary ? (data as Buffer) : data.toString()) as PageMessage
    if (message.kind === 'send') {
      await runHandler(sender, message.message, message.args).catch(() => {})
      return
    }
    try {
      post({ kind: 'answer', id: message.id, value: await runHandler(sender, message.message, message.args) })
    } catch (error) {
      post({ kind: 'failure', id: message.id, error: error instanceof Error ? error.message : String(error) })
    }
  })
}
