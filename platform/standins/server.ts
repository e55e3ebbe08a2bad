import { once } from 'node:events'
import http, { type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { messageOf } from '@/common/basics'

export interface StandInServer {
  url: string
  port: number
  /** Ends all connections at once, as a server that dies does. */
  close(): Promise<void>
}

const started = new Set<StandInServer>()

/** Ends all that this process has started. */
export const closeServers = () => Promise.all([...started].map((server) => server.close()))

export const sendJson = (response: ServerResponse, value: unknown, status = 200) =>
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(value))

/** Serves on this machine only; what goes wrong in `answer` reaches the client as status 500. */
export async function startServer(
  answer: (request: IncomingMessage, response: ServerResponse) => unknown,
  port = 0,
): Promise<StandInServer> {
  const server = http.createServer(async (request, response) => {
    try {
      await answer(request, response)
    } catch (error) {
      if (!response.headersSent) response.writeHead(500)
      response.end(messageOf(error))
    }
  })
  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  const { port: bound } = server.address() as AddressInfo
  const standIn: StandInServer = {
    url: `http://127.0.0.1:${bound}`,
    port: bound,
    async close() {
      started.delete(standIn)
      if (!server.listening) return
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
  started.add(standIn)
  return standIn
}
