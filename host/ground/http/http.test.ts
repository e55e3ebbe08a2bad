/*
 * Runs the HTTP helpers against small servers on the loopback address, and swaps the name lookup
 * where a test needs a network that is gone. The tests cover waiting and trying again, the
 * separate time limits, giving up, redirects, and the reading of bodies. Each server is entered in
 * a shared list, which is emptied after each test.
 */
import dns from 'node:dns'
import { once } from 'node:events'
import http, { type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { askJson, linesOf, readBytes, readText, send, sendOnline } from '.'

const servers: Server[] = []

afterEach(() => {
  for (const server of servers.splice(0)) {
    // Closing alone would wait for connections that are still open, such as those of answers that
    // never end.
    server.closeAllConnections()
    server.close()
  }
})

async function serve(answer: RequestListener): Promise<string> {
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  const server = http.createServer(answer).listen(0, '127.0.0.1')
  servers.push(server)
  await once(server, 'listening')
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

/**
 * Sends back what arrived, so a test can see the request from the server's side.
 */
const echo = () =>
  serve(async (request, response) => {
    const { method, headers, url } = request
    response.end(JSON.stringify({ method, headers, url, body: await text(request) }))
  })

it('a request waits for the network of a computer that has just woken up', async () => {
  const url = (await echo()).replace('127.0.0.1', 'service.test')
  const lookup = vi.fn((_name, _options, found) => {
    // The running call is already counted, so the first lookup fails and the second one succeeds.
    const isAwake = lookup.mock.calls.length > 1
    found(isAwake ? null : Object.assign(new Error(), { code: 'ENOTFOUND' }), [
      { address: '127.0.0.1', family: 4 },
    ])
  })
  const answer = await sendOnline({ url, method: 'POST', body: 'a', lookup })
  expect(await readText(answer)).toContain('"body":"a"')
})

it('a request that had left isn’t sent again when the network goes', async () => {
  // The code alone would look like a missing network; the read call marks a failure after sending,
  // when repeating a POST could do its work twice.
  const gone = Object.assign(new Error(), { code: 'ENETUNREACH', syscall: 'read' })
  const lookup = vi.fn((_name, _options, found) => found(gone, []))
  const sent = sendOnline({ url: 'http://far.test', method: 'POST', body: 'a', lookup })
  await expect(sent).rejects.toMatchObject({ code: 'ECONNRESET' })
  expect(lookup).toHaveBeenCalledOnce()
})

it('who asks several places while the network is gone waits for it once', async () => {
  // setImmediate stays real, so the loop below can let pending work run between its steps of 500
  // ms.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const gone = Object.assign(new Error(), { code: 'ENOTFOUND' })
  const lookup = vi.fn((_name, _options, found) => found(gone, []))
  let answers = 0
  const ask = (url: string) => sendOnline({ url, lookup }).catch(() => answers++)
  const first = ask('http://gone.test')
  while (answers === 0) {
    await new Promise(setImmediate)
    await vi.advanceTimersByTimeAsync(500)
  }
  vi.useRealTimers()
  await first
  const tries = lookup.mock.calls.length
  await ask('http://other.test')
  // Four lookups belong to the first request with its pauses; the second host gets a single one
  // and fails without waiting.
  expect([tries, lookup.mock.calls.length]).toEqual([4, 5])
})

describe('silence', () => {
  it('before the answer ends a request that limits it, and no other', async () => {
    const url = await serve(async (_request, response) => {
      await sleep(400)
      response.end('late')
    })
    // The server is silent for 400 ms: too long for a limit of 60, but no matter without one.
    await expect(send({ url, silence: 60 })).rejects.toMatchObject({ code: 'ETIMEDOUT' })
    expect(await readText(await send({ url }))).toBe('late')
  })

  it('within the answer ends it, unless the limit was switched off meanwhile', async () => {
    const url = await serve(async (_request, response) => {
      // This first byte gets the answer started, so the silence that follows falls within the
      // body.
      response.write('a')
      await sleep(4000)
      response.end('b')
    })
    await expect(send({ url, silence: 1500 }).then(readText)).rejects.toMatchObject({ code: 'ETIMEDOUT' })
    const answer = await send({ url, silence: 1500 })
    // Switched off after the headers came, the limit of 1500 ms no longer ends the pause of 4000.
    answer.limitSilence(0)
    expect(await readText(answer)).toBe('ab')
  })

  it('is not what a limit for the whole answer counts', async () => {
    const url = await serve((_request, response) => {
      // A dot every 20 ms keeps the silence far below 5000 ms, so only the limit of 300 for the
      // whole answer can strike.
      const timer = setInterval(() => response.write('.'), 20)
      response.on('close', () => clearInterval(timer))
    })
    await expect(send({ url, silence: 5000, within: 300 }).then(readText)).rejects.toThrow('no answer within')
  })
})

it('gives up a server soon to which no connection comes about', async () => {
  // This lookup never calls back, so the request hangs before there is any connection.
  const lookup = vi.spyOn(dns, 'lookup').mockImplementation((() => {}) as never)
  const gone = expect(send({ url: 'http://nowhere.test/', connect: 200 })).rejects
  await gone.toMatchObject({ code: 'ETIMEDOUT' })
  lookup.mockRestore()
})

it('lets the server see that a request was given up, before and within its answer', async () => {
  const seen: string[] = []
  let stop = new AbortController()
  const url = await serve((request, response) => {
    // False means that the connection closed before the answer was finished, which is how a server
    // notices the cancellation.
    response.on('close', () => seen.push(`${request.url} ${response.writableFinished}`))
    if (request.url === '/begun') response.write('a')
    // Reads the variable when the timer fires, so it stops the request made last; that is why each
    // one sets a new controller first.
    setTimeout(() => stop.abort(new Error('aborted')), 150)
  })
  const cancelled = (path: string) => {
    stop = new AbortController()
    return expect(send({ url: url + path, signal: stop.signal }).then(readText)).rejects.toThrow('aborted')
  }
  await cancelled('/begun')
  await cancelled('/silent')
  // The server learns of the closing later than the client rejects, hence the polling.
  await expect.poll(() => seen, { timeout: 60_000 }).toEqual(['/begun false', '/silent false'])
  await expect(send({ url, signal: AbortSignal.abort(new Error('aborted')) })).rejects.toThrow('aborted')
})

describe('a redirect', () => {
  // x-Key counts as secret only because the request names X-Key, so case must not matter; X-Own is
  // not named and travels along.
  const secrets = { Authorization: 'Bearer k', Cookie: 'c=1', 'x-Key': 'k', 'X-Own': 'stays' }

  it('to another host carries no secret, and to the same all of it', async () => {
    const other = await echo()
    // A 307 keeps method and body, which the check for POST below relies on.
    const here = await serve((request, response) => {
      if (request.url === '/away') response.writeHead(307, { location: `${other}/end` }).end()
      else if (request.url === '/home') response.writeHead(302, { location: '/end' }).end()
      else response.end(JSON.stringify({ headers: request.headers }))
    })
    const ask = async (path: string) => {
      const request = { url: here + path, headers: secrets, secretHeaders: ['X-Key'], json: { a: 1 } }
      return askJson<{ headers: Record<string, string>; body?: string }>(request)
    }
    expect((await ask('/home')).headers).toMatchObject({
      authorization: 'Bearer k',
      cookie: 'c=1',
      'x-key': 'k',
    })
    const away = await ask('/away')
    expect(away).toMatchObject({ method: 'POST', url: '/end', body: '{"a":1}' })
    expect(away.headers).toMatchObject({ 'x-own': 'stays', 'content-type': 'application/json' })
    // Negated, this fails as soon as one header name matches the pattern.
    expect(Object.keys(away.headers)).not.toEqual(
      expect.arrayContaining([expect.stringMatching(/^(authorization|cookie|x-key)$/)]),
    )
  })

  it('is an answer for those who follow none, and ends after ten for the others', async () => {
    // Leads back to itself without end, so only the limit on redirects stops it.
    const url = await serve((_request, response) => response.writeHead(302, { location: '/' }).end())
    expect(await send({ url, redirects: 0 })).toMatchObject({ status: 302, headers: { location: '/' } })
    await expect(send({ url })).rejects.toThrow('Too many redirects')
  })
})

it('reads lines however the network cuts them', async () => {
  const bytes = Buffer.from('eins\r\nzwölf\n\nlast')
  // The cut at 5 parts \r from \n, the one at 9 splits the two bytes of ö, and the one at 15 falls
  // inside the last line.
  const cuts = [0, 5, 9, 10, 15, bytes.length]
  const pieces = cuts.slice(1).map((end, index) => bytes.subarray(cuts[index], end))
  const lines: string[] = []
  for await (const line of linesOf(Readable.from(pieces))) lines.push(line)
  // The empty line is kept, and the last one comes even without a line break.
  expect(lines).toEqual(['eins', 'zwölf', '', 'last'])
})

it('sends streams, refuses too much, and says what a refusing server said', async () => {
  const url = await echo()
  const sent = await send({ url, method: 'PUT', body: Readable.from([Buffer.from('ab'), Buffer.from('c')]) })
  expect(JSON.parse(await readText(sent))).toMatchObject({ method: 'PUT', body: 'abc' })
  // The echoed JSON is longer than 5 bytes, so reading must fail rather than cut it short.
  await expect(readBytes(await send({ url }), 5)).rejects.toThrow('larger than 5 bytes')
  const refusing = await serve((_request, response) => response.writeHead(402).end('empty account'))
  await expect(askJson({ url: refusing })).rejects.toMatchObject({ status: 402, text: 'empty account' })
})
