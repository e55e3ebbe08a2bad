/*
 * Runs an HTTP proxy on a free port of the loopback address, started at the first call and shared
 * by later ones. Plain requests and CONNECT tunnels take separate paths, but both have the target
 * checked by outsideOnly before connecting and pass the rest of its result on to the connection.
 * Redirects go back to the program unfollowed.
 */
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http'
import { type AddressInfo, connect, type Socket } from 'node:net'
import { pipeline } from 'node:stream'
import { codeOf, messageOf } from '@/host/ground'
import { outsideOnly } from '@/host/ground/http'

function forward(asked: IncomingMessage, response: ServerResponse) {
  const refuse = (error: unknown) => {
    // After the headers a 403 can't be written any more, so the connection is cut.
    if (response.headersSent) return response.destroy()
    response.writeHead(403, { 'Content-Type': 'text/plain; charset=utf-8' }).end(messageOf(error))
  }
  try {
    const url = new URL(asked.url!)
    const { permit, ...found } = outsideOnly(url)
    permit(url)
    const { 'proxy-connection': _, ...headers } = asked.headers
    const sent = request(url, { method: asked.method, headers, agent: false, ...found }, (answer) => {
      response.writeHead(answer.statusCode!, answer.headers)
      pipeline(answer, response, () => {})
    })
    sent.on('error', refuse)
    response.on('close', () => sent.destroy())
    asked.pipe(sent)
  } catch (error) {
    refuse(error)
  }
}

/** Encrypted connections go through as they are. */
function tunnel(asked: IncomingMessage, socket: Socket, first: Buffer) {
  const refuse = (error: unknown) => {
    // An error with a code, such as ENOTFOUND, is told as 502 ENOTFOUND; one without is a refusal.
    const code = codeOf(error)
    socket.end(`HTTP/1.1 ${code ? `502 ${code}` : '403 Forbidden'}\r\n\r\n`)
  }
  socket.on('error', () => {})
  try {
    const url = new URL(`https://${asked.url}`)
    const { permit, ...found } = outsideOnly(url)
    permit(url)
    // A URL keeps the brackets of an IPv6 host, but connect needs it bare: [::1] becomes ::1.
    const host = url.hostname.replace(/^\[|\]$/g, '')
    const server = connect({ host, port: Number(url.port) || 443, ...found })
    server.on('error', refuse)
    server.on('connect', () => {
      // From here on the socket carries the tunnel's own bytes, and a status line from refuse
      // would land among them.
      server.off('error', refuse)
      socket.write('HTTP/1.1 200 Connection Established\r\n\r\n')
      // Bytes that arrived along with the CONNECT request have to go out before the piped ones.
      server.write(first)
      pipeline(socket, server, socket, () => {})
    })
    socket.on('close', () => server.destroy())
  } catch (error) {
    refuse(error)
  }
}

let address: Promise<string> | undefined

const start = () =>
  new Promise<string>((resolve, reject) => {
    const server = createServer(forward)
    server.on('connect', (asked, socket, first) => tunnel(asked, socket as Socket, first))
    server.on('error', reject)
    server.listen(0, '127.0.0.1', () => resolve(`http://127.0.0.1:${(server.address() as AddressInfo).port}`))
    // The listening server alone doesn't keep the process running.
    server.unref()
  })

/**
 * Programs that load what others chose send their requests through here: wherever a page leads them, they reach
 * nothing in the own network.
 */
export const outsideProxy = () =>
  (address ??= start().catch((error) => {
    // A failed start is forgotten, so that the next call tries again.
    address = undefined
    throw error
  }))
