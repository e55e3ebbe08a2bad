/*
 * Passes a request on to another server and its answer back, streaming both ways. The key meant
 * for this host is not passed on, and a server that can't be reached gives 502.
 */
import http, { type IncomingMessage, type ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'

export async function relayTo(address: string, request: IncomingMessage, response: ServerResponse) {
  const { host, authorization, connection, ...headers } = request.headers
  await new Promise<void>((resolve, reject) => {
    const passed = http.request(address, { method: request.method, headers }, (answer) => {
      response.writeHead(answer.statusCode ?? 502, answer.headers)
      pipeline(answer, response).then(resolve, resolve)
    })
    passed.once('error', reject)
    // A caller who hangs up ends the request behind it too.
    response.once('close', () => passed.destroy())
    request.pipe(passed)
  }).catch(() => {
    if (!response.headersSent) response.writeHead(502)
    response.end()
  })
}
