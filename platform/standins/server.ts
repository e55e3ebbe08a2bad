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
  return {
    url: `http://127.0.0.1:${bound}`,
    port: bound,
    async close() {
      if (!server.listening) return
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
}
