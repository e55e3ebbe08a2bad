/*
 * Connects pages to the handlers in two ways: over a WebSocket, where an answer or failure carries
 * the id of its request, and over an HTTP route that replies in the response itself. Both pass
 * through runHandler. Each socket has its own Sender, which brings notices back and whose signal
 * tells running work that the socket has closed.
 */
import { text } from 'node:stream/consumers'
import { WebSocket } from 'ws'
import { messageOf } from '@/common/basics'
import { decodeMessage, encodeMessage, type HostMessage, type PageMessage } from '@/host/bridge/wire'
import type { RouteHandler } from '@/platform/shell'
import { addPage, lastHeartbeat, runHandler, type Sender } from './registry'

export function acceptPage(socket: WebSocket) {
  const post = (message: HostMessage) => {
    // An answer that comes after the page has left is dropped here, so handlers need no check of
    // their own.
    if (socket.readyState === WebSocket.OPEN) socket.send(encodeMessage(message))
  }
  const gone = new AbortController()
  const sender: Sender = {
    notify: (message, payload) => post({ kind: 'notice', message, payload }),
    notifyKey: (message, key, payload) => post({ kind: 'notice', message: `${message}:${key}`, payload }),
    gone: gone.signal,
  }
  const removePage = addPage(sender)
  // The page leaves the list first, so that work reacting to the abort no longer broadcasts to it.
  socket.on('close', () => {
    removePage()
    gone.abort()
  })
  socket.on('error', (error) => console.error('[IPC] page connection:', error.message))
  socket.on('message', async (data, isBinary) => {
    const message = decodeMessage(isBinary ? (data as Buffer) : data.toString()) as PageMessage
    if (message.kind === 'send') {
      // The heartbeat is the only message without an answer; it must not count as a request.
      if (message.message === 'diag:heartbeat') {
        lastHeartbeat.text = String(message.args[0] ?? '')
        lastHeartbeat.at = Date.now()
      }
      return
    }
    try {
      post({ kind: 'answer', id: message.id, value: await runHandler(sender, message.message, message.args) })
    } catch (error) {
      post({ kind: 'failure', id: message.id, error: messageOf(error) })
    }
  })
}

/**
 * No page listens behind the HTTP route, and nothing aborts this signal: work begun there isn't
 * ended through it.
 */
const nobody: Sender = { notify() {}, notifyKey() {}, gone: new AbortController().signal }

/** Answers the requests for which a page stands still. */
export const answerNow: RouteHandler = async (request, response) => {
  const { message, args } = JSON.parse(await text(request))
  try {
    // JSON leaves out an undefined field, so a handler without a result answers `{ "value": null
    // }`.
    const value = (await runHandler(nobody, message, args)) ?? null
    response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify({ value }))
  } catch (error) {
    response.writeHead(500, { 'content-type': 'text/plain; charset=utf-8' }).end(messageOf(error))
  }
}
