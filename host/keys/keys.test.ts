/*
 * Tests how keys for outside services are found, stored and sent along, with small HTTP servers on
 * this machine standing in for the services. Most tests build a proxy over keys held in memory;
 * those on storage open real stores in a temporary folder made anew for each test. Stubbed
 * environment variables lead requests to the local servers. Servers, stubs and spies are shared
 * state that afterEach clears, so a test can rely on starting without them.
 */
import { once } from 'node:events'
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import http, { type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { SentShare } from '@/host/bridge'
import { openSecretStore } from '@/platform/secrets'
import { keyedAddress } from './address'
import { setOwnGateway } from './gateway'
import { injectKey, resolveKey, viaPc } from './lookup'
import { createProxy } from './proxy'
import { createRateLimit } from './rateLimit'
import { settingFor } from './settings'
import { createUserKeyStore, type UserKeys } from './userKeys'

let folder: string
const servers: Server[] = []

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-keys-'))
  // Keeps expected failures out of the test output; restoreAllMocks brings the real function back.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  // Taking the servers out empties the shared list, so the numbering in `serve` begins at 1 again.
  for (const server of servers.splice(0)) {
    // Some tests leave a response open on purpose; closing the server alone would wait for those
    // connections.
    server.closeAllConnections()
    server.close()
  }
  await rm(folder, { recursive: true })
})

async function serve(answer: (request: IncomingMessage, response: ServerResponse) => void): Promise<string> {
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  const server = http.createServer(answer).listen(0, '127.0.0.1')
  servers.push(server)
  await once(server, 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  vi.stubEnv(`TEST_${servers.length}_URL`, url)
  return url
}

const echoHeaders = () => serve((request, response) => response.end(JSON.stringify(request.headers)))
/**
 * Saving does nothing here, so these tests touch no key file.
 */
const proxyWith = (keys: UserKeys) => createProxy({ load: async () => keys, save: async () => {} })
const silent = { onText() {}, onEnd() {}, onError() {} }

describe('the key for a service', () => {
  // Each row holds the service, the stored keys, the environment and the key expected. A service's
  // own key goes before the one it shares, and sharing works one way: openai takes nothing from
  // openai-tts. An empty stored key counts as none, so the environment's is used. The row
  // "constructor" makes sure that a name which plain objects inherit isn't mistaken for a key.
  it.each<[string, UserKeys, Record<string, string>, string | null]>([
    ['openai-tts', { openai: 'shared' }, {}, 'shared'],
    ['openai-tts', { openai: 'shared', 'openai-tts': 'own' }, {}, 'own'],
    ['openai', { 'openai-tts': 'own' }, {}, null],
    ['pexels', { pexels: '' }, { PEXELS_API_KEY: 'env' }, 'env'],
    ['youtube', {}, { GOOGLE_API_KEY: 'google' }, 'google'],
    ['youtube', {}, { GOOGLE_API_KEY: 'google', YOUTUBE_API_KEY: 'tube' }, 'tube'],
    ['stability', {}, { GOOGLE_API_KEY: 'google' }, null],
    ['my-service', { 'my-service': 'mine' }, {}, 'mine'],
    ['constructor', {}, {}, null],
  ])('of %s with %o and %o is %s', (service, keys, env, key) => {
    for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
    expect(resolveKey(service, keys)).toBe(key)
  })

  // The key holds "+" and "/" because both need escaping in a query, where they become %2B and
  // %2F, while a header carries them unchanged. The query of pixabay keeps its `q=1`, and comfy
  // gets no key at all.
  it.each([
    ['openai', 'http://a/b', { Authorization: 'Bearer k+/' }, 'http://a/b'],
    ['fal', 'http://a/b', { Authorization: 'Key k+/' }, 'http://a/b'],
    ['pexels', 'http://a/b', { Authorization: 'k+/' }, 'http://a/b'],
    ['pixabay', 'http://a/b?q=1', {}, 'http://a/b?q=1&key=k%2B%2F'],
    ['comfy', 'http://a/b', {}, 'http://a/b'],
  ])('goes into a request to %s where it looks for it', (service, url, headers, target) => {
    expect(injectKey(service, 'k+/', { url, headers: {} })).toEqual({ url: target, headers })
  })

  // The id of an application may be read, but of its secrets a page learns just whether they
  // exist: "set" for a stored one, an empty text for a missing one.
  it('of a registered application is no setting that pages can read', () => {
    const keys = { vimeo_client_id: 'id', vimeo_client_secret: 'hidden', tiktok_client_key: 'hidden' }
    const names = ['VIMEO_CLIENT_ID', 'VIMEO_CLIENT_SECRET', 'TIKTOK_CLIENT_KEY', 'TIKTOK_CLIENT_SECRET']
    expect(names.map((name) => settingFor(name, keys))).toEqual(['id', 'set', 'set', ''])
  })

  it('of a gateway goes to the one that it was entered for', () => {
    // The slash at the end is trimmed before comparing, so the base matches the start of the url
    // below.
    vi.stubEnv('VITE_MGW_BASE_URL', 'https://one.example/')
    vi.stubEnv('VITE_MGW_API_KEY', 'env')
    const url = 'https://one.example/v1/pro/diagnose'
    expect([resolveKey('gateway', {}), keyedAddress('gateway', url)]).toEqual(['env', url])
    setOwnGateway({ address: 'https://two.example' })
    // With an address of the user's own but no key for it, the environment's key must not step in,
    // since it belongs to the other server. The former address also stops being one that may take
    // a key.
    expect([resolveKey('gateway', {}), keyedAddress('gateway', url)]).toEqual([null, null])
    setOwnGateway({ address: 'https://two.example', key: 'own' })
    expect(resolveKey('gateway', {})).toBe('own')
    // The user's gateway is state of the module, which unstubbing the environment doesn't reset;
    // left in place it would reach later tests.
    setOwnGateway({})
  })

  it('is left to the PC for its stock services', () => {
    // Without a configured base the PC serves nothing, so the answer is null even for a stock
    // service.
    expect(viaPc('pixabay')).toBeNull()
    vi.stubEnv('ZQ_PC_STOCK_BASE', 'http://pc/stock')
    // The host gives way to the base and the service's name, while path and query stay. A url on a
    // foreign host isn't passed on, nor is a service outside the stock ones.
    expect(viaPc('pixabay', 'https://pixabay.com/api/?q=cat')).toBe('http://pc/stock/pixabay/api/?q=cat')
    expect(viaPc('pixabay', 'https://elsewhere.com/api/')).toBeNull()
    expect(viaPc('openai')).toBeNull()
  })
})

describe('stored keys', () => {
  // Each call gives a new store over the same folder, which acts as a restart: what it knows must
  // come from the disk.
  const open = () => createUserKeyStore(folder, openSecretStore(folder, null))

  it('are there after a restart and nowhere in plain text', async () => {
    await open().save({ openai: 'sk-very-secret' })
    expect(await open().load()).toEqual({ openai: 'sk-very-secret' })
    // Looks into each file of the folder, so a plain copy beside the key file would be found too.
    for (const name of await readdir(folder))
      expect(await readFile(join(folder, name), 'utf8')).not.toContain('very-secret')
  })

  it('of an unreadable file are set aside, not overwritten', async () => {
    // This is neither sealed data nor JSON, so the store begins empty and the next save has to
    // make room for a new file.
    await writeFile(join(folder, 'api-keys.enc'), 'damaged')
    const store = open()
    expect(await store.load()).toEqual({})
    await store.save({ pexels: 'p' })
    expect(await open().load()).toEqual({ pexels: 'p' })
    const aside = (await readdir(folder)).find((name) => name.includes('unreadable'))
    expect(await readFile(join(folder, aside!), 'utf8')).toBe('damaged')
  })

  it('that waited for a locked key ring stay when another one is added', async () => {
    await open().save({ openai: 'o' })
    const secrets = openSecretStore(folder, null)
    // Just the first attempt to unseal fails; later ones reach the real method, as when the user
    // unlocks the key ring in the meantime.
    vi.spyOn(secrets, 'unseal').mockRejectedValueOnce(new Error('locked'))
    const store = createUserKeyStore(folder, secrets)
    expect(await store.load()).toEqual({})
    // The caller saves what it knows, and it was never shown the openai key. The store has to add
    // the waiting keys by itself, in memory as well as on disk.
    await store.save({ pexels: 'p' })
    expect(await store.load()).toEqual({ openai: 'o', pexels: 'p' })
    expect(await open().load()).toEqual({ openai: 'o', pexels: 'p' })
  })

  it('are there as soon as their key ring is unlocked, and one that is removed then stays away', async () => {
    await open().save({ openai: 'o', fal: 'f' })
    const secrets = openSecretStore(folder, null)
    vi.spyOn(secrets, 'unseal').mockRejectedValueOnce(new Error('locked'))
    const store = createUserKeyStore(folder, secrets)
    expect(await store.load()).toEqual({})
    // Loading again must retry the unsealing rather than keep the empty result of the first
    // attempt.
    const all = await store.load()
    expect(all).toEqual({ openai: 'o', fal: 'f' })
    // Here the caller has seen both keys, so a missing one means removal. In the test before, a
    // missing key meant that it was still locked; a store that merged in both cases would bring
    // fal back.
    delete all.fal
    await store.save(all)
    expect(await open().load()).toEqual({ openai: 'o' })
  })

  it('of an older plain file are still read', async () => {
    await writeFile(join(folder, 'api-keys.enc'), '{"fal":"f"}')
    expect(await open().load()).toEqual({ fal: 'f' })
  })
})

describe('a relayed request', () => {
  // The first rows vary the address: plain http, the service's name as the front of another
  // domain, a domain that merely ends alike, and a name placed in the path behind a user part. The
  // storage host of Google is refused although it belongs to the same company.
  it.each<[string, string, string | null]>([
    ['openai', 'https://api.openai.com/v1/images', 'https://api.openai.com/v1/images'],
    ['openai', 'http://api.openai.com/v1/images', null],
    ['openai', 'https://api.openai.com.evil.org/', null],
    ['openai', 'https://evilopenai.com/', null],
    ['openai', 'https://user@evil.org/api.openai.com', null],
    ['google', 'https://storage.googleapis.com/anybody/', null],
    ['fal', 'https://queue.fal.run/a?b=1', 'http://own/fal/a?b=1'],
    ['fal', 'http://own/fal/status/1', 'http://own/fal/status/1'],
    ['fal', 'http://own/falsch', null],
  ])('may take the key of %s to %s: %s', (service, url, address) => {
    vi.stubEnv('ZQ_FAL_BASE', 'http://own/fal/')
    expect(keyedAddress(service, url)).toBe(address)
  })

  it('to a stranger is refused, and the stranger hears nothing', async () => {
    const heard = vi.fn()
    const url = await serve((_request, response) => {
      heard()
      response.end()
    })
    // No variable names this server as a base for openai, so the request has to end with 403
    // before a connection is made.
    const answer = await proxyWith({ openai: 'k' }).request({ service: 'openai', url })
    expect(answer).toMatchObject({ status: 403, body: { error: expect.stringContaining('openai') } })
    expect(heard).not.toHaveBeenCalled()
  })

  it('carries the key, its form and the length of its body', async () => {
    const url = await serve(async (request, response) => {
      const pieces: Buffer[] = []
      for await (const piece of request) pieces.push(piece as Buffer)
      const body = Buffer.concat(pieces)
      response.end(JSON.stringify({ headers: request.headers, size: body.length, text: body.toString() }))
    })
    vi.stubEnv('ZQ_OPENAI_BASE', url)
    // The bytes 195 and 164 are "ä" in UTF-8 and must arrive unchanged. The file name tries to
    // close its quotes and begin a header line of its own, so quote and line break have to arrive
    // escaped.
    const fields = [{ field: 'file', value: [195, 164], filename: 'a"\r\nX: 1.txt' }]
    // openai-whisper uses both the base and the key of openai. The caller's content type and
    // length don't fit the form and must give way to those of the form.
    const answer = await proxyWith({ openai: 'k' }).request({
      service: 'openai-whisper',
      url: `${url}/v1/audio`,
      method: 'POST',
      headers: { 'content-type': 'text/plain', 'content-length': '3' },
      formDataFields: fields,
    })
    const { headers, size, text } = answer.body as {
      headers: Record<string, string>
      size: number
      text: string
    }
    expect(answer.status).toBe(200)
    // Compares the announced length with the bytes that the server counted, so a wrong sum over
    // heads, contents and boundary would show.
    expect(headers).toMatchObject({ authorization: 'Bearer k', 'content-length': String(size) })
    expect(headers['content-type']).toContain('multipart/form-data')
    expect(text).toContain('filename="a%22%0D%0AX: 1.txt"')
    expect(text).toContain('ä')
  })

  // The range counts bytes and leaves out its end: "ö" takes bytes 3 and 4, so 1 to 8 covers seven
  // bytes that read "chöner", six characters.
  it.each([
    ['whole', undefined, 'Schöner Film'],
    ['in pieces', { from: 1, to: 8 }, 'chöner'],
  ])('brings a file of the disk %s, and tells how much has left', async (_, range, expected) => {
    const path = join(folder, 'a.mp4')
    await writeFile(path, 'Schöner Film')
    const url = await serve(async (request, response) => {
      // Lets the platform's own parser read the form, which needs the boundary from the content
      // type.
      const sent = new Response(Readable.toWeb(request) as ReadableStream, {
        headers: { 'content-type': request.headers['content-type']! },
      })
      const file = (await sent.formData()).get('file') as File
      response.end(
        JSON.stringify([file.name, file.type, await file.text(), request.headers['content-length']]),
      )
    })
    const shares: SentShare[] = []
    const answer = await proxyWith({}).request(
      {
        url,
        method: 'POST',
        formDataFields: [{ field: 'file', path, range, filename: 'Ö.mp4', contentType: 'video/mp4' }],
      },
      { progress: (share) => void shares.push(share) },
    )
    // The last report must come however short the time since the one before, and its total covers
    // the whole body with heads and boundaries, as the length header does.
    const { sent, total } = shares.at(-1)!
    expect(answer.body).toEqual(['Ö.mp4', 'video/mp4', expected, String(total)])
    expect(sent).toBe(total)
  })

  // The missing file fails when its size is asked for. The other one holds four bytes while its
  // range promises nine, so the shortfall shows only after reading.
  it.each([
    ['is gone', 'fort.mp4', undefined, 'ENOENT'],
    ['has become smaller', 'a.mp4', { from: 0, to: 9 }, 'wurde kleiner'],
  ])('says that a file %s, and blames no service', async (_, name, range, words) => {
    await writeFile(join(folder, 'a.mp4'), 'Film')
    // The body has to be drained, or "end" would not come and the server would not answer.
    const url = await serve((request, response) => void request.resume().on('end', () => response.end()))
    const formDataFields = [{ field: 'file', path: join(folder, name), range, filename: name }]
    // Trouble with the user's file rejects, whereas a failing connection resolves to an answer
    // with `transportError`; so the two can be told apart.
    await expect(proxyWith({}).request({ url, method: 'POST', formDataFields })).rejects.toThrow(words)
  })

  // A named service that needs a key is refused without one, and so is a name that nobody knows.
  // comfy needs none, and a request that names no service goes out as it is.
  it.each([
    ['openai', 401],
    ['unknown', 401],
    ['comfy', 200],
    [undefined, 200],
  ])('without a key for %s answers %s', async (service, status) => {
    expect((await proxyWith({}).request({ service, url: await echoHeaders() })).status).toBe(status)
  })

  it('loses its key on the way to another host', async () => {
    const other = await echoHeaders()
    const same = await serve((request, response) => {
      if (request.url === '/away') response.writeHead(302, { location: `${other}/` }).end()
      else if (request.url === '/home')
        response.writeHead(302, { location: `http://${request.headers.host}/end` }).end()
      else response.end(JSON.stringify(request.headers))
    })
    vi.stubEnv('ZQ_OPENAI_BASE', same)
    const proxy = proxyWith({ openai: 'k' })
    const ask = async (path: string) => {
      const headers = { 'X-Own': 'stays' }
      return (await proxy.request({ service: 'openai', url: same + path, headers })).body
    }
    // A redirect within the same server keeps the key; the caller's own header survives both ways.
    expect(await ask('/home')).toMatchObject({ authorization: 'Bearer k', 'x-own': 'stays' })
    const away = await ask('/away')
    expect(away).toMatchObject({ 'x-own': 'stays' })
    expect(away).not.toHaveProperty('authorization')
  })

  it('that only looks something up ends when the service says nothing', async () => {
    // A plain GET gets no answer at all, while a POST and `/film` are answered after 500 ms, well
    // past the 200 ms of silence allowed below.
    const url = await serve((request, response) => {
      if (request.method === 'POST' || request.url === '/film') setTimeout(() => response.end('made'), 500)
    })
    const proxy = createProxy({ load: async () => ({}), save: async () => {} }, { silence: 200 })
    expect(await proxy.request({ url })).toMatchObject({ transportError: true, errorCode: 'ETIMEDOUT' })
    // A POST may have set work going at the service, so it's given longer, and so is the request
    // for bytes below.
    expect(await proxy.request({ url, method: 'POST' })).toMatchObject({ body: 'made' })
    const film = await proxy.request({ url: `${url}/film`, responseType: 'arraybuffer' })
    expect(String(film.body)).toBe('made')
  })

  it('gives bytes, text or JSON, and tells when nobody answered', async () => {
    const proxy = proxyWith({})
    const url = await serve((_request, response) => response.end('nö'))
    expect((await proxy.request({ url })).body).toBe('nö')
    // "nö" is three bytes in UTF-8, since "ö" takes two: 195 and 182.
    expect([...((await proxy.request({ url, responseType: 'arraybuffer' })).body as Uint8Array)]).toEqual([
      110, 195, 182,
    ])
    // Nothing is expected to listen on port 1, so the connection is refused at once.
    vi.stubEnv('DEAD_URL', 'http://127.0.0.1:1')
    const dead = await proxy.request({ url: 'http://127.0.0.1:1/' })
    expect(dead).toMatchObject({ status: 500, transportError: true, errorCode: 'ECONNREFUSED' })
    // A text that is no address has to give an answer like a failed connection, not an exception.
    expect(await proxy.request({ url: 'nonsense' })).toMatchObject({ status: 500, transportError: true })
  })

  it('tells no key that a service quotes', async () => {
    const url = await serve((request, response) => {
      // Quotes the key from wherever it came: bfl's stands in the `x-key` header, pixabay's in the
      // query of the url.
      const said = JSON.stringify({ error: `Incorrect API key: ${request.headers['x-key'] ?? request.url}` })
      response.writeHead(401).end(said)
    })
    // With these bases the requests to the real hosts below go to the local server, key included.
    vi.stubEnv('ZQ_BFL_BASE', url)
    vi.stubEnv('ZQ_PIXABAY_BASE', url)
    const proxy = proxyWith({ bfl: 'geheim/1', pixabay: 'geheim/2' })
    for (const [service, host] of [
      ['bfl', 'api.bfl.ai'],
      ['pixabay', 'pixabay.com'],
    ] as const)
      for (const responseType of ['json', 'arraybuffer'] as const) {
        const { status, body } = await proxy.request({ service, url: `https://${host}/a`, responseType })
        const text = responseType === 'json' ? JSON.stringify(body) : String(body)
        // The slash in the keys matters: in a query it becomes %2F, so the key must be blotted out
        // in its escaped form too. The pattern wants no trace of "geheim" anywhere and `[key]` in
        // its place, in parsed answers as well as in raw bytes.
        expect([status, text]).toEqual([401, expect.stringMatching(/^(?!.*geheim).*\[key\]/)])
      }
  })

  it('ends with a service that never ends, and keeps the memory level', async () => {
    const piece = Buffer.alloc(1024 ** 2, ' ')
    const url = await serve(async (request, response) => {
      // Writes 1 MiB at a time for as long as the socket lives, and waits when its buffer is full,
      // so that the server doesn't pile up memory itself. It also listens for "close", since a
      // destroyed connection no longer drains.
      while (!request.socket.destroyed)
        if (!response.write(piece)) await new Promise((go) => response.once('drain', go).once('close', go))
    })
    const before = process.memoryUsage().rss
    expect(await proxyWith({}).request({ url })).toMatchObject({ status: 500, transportError: true })
    // Measures the whole process, because buffers lie outside the JavaScript heap. The server runs
    // in the same process, hence the generous margin.
    expect(process.memoryUsage().rss - before).toBeLessThan(400 * 1024 ** 2)
  })

  it('is refused from the 121st of a minute on, for each service alone', () => {
    let now = 1000
    // The clock is handed in, so a minute passes without waiting.
    const allows = createRateLimit(() => now)
    for (let count = 0; count < 120; count++) expect(allows('openai')).toBe(true)
    expect(allows('openai')).toBe(false)
    // openai-tts shares the key of openai but has a count of its own.
    expect(allows('openai-tts')).toBe(true)
    // The 120 requests all came at 1000, so one millisecond past a minute frees them together.
    now += 60_001
    expect(allows('openai')).toBe(true)
  })
})

describe('a streamed request', () => {
  it('hands on whole characters in order and then its end', async () => {
    const url = await serve(async (_request, response) => {
      // 195 is the first half of "ä" and 164 the second. The pause makes them arrive apart, so the
      // decoder has to hold the half back: first "a" is heard, then "äb".
      response.write(Buffer.from([97, 195]))
      await sleep(30)
      response.end(Buffer.from([164, 98]))
    })
    const heard: string[] = []
    const events = {
      onText: (text: string) => heard.push(text),
      onEnd: () => heard.push('END'),
      onError() {},
    }
    const answer = await proxyWith({}).stream({ url, streamId: 's' }, events as never)
    expect(answer.status).toBe(200)
    expect(heard).toEqual(['a', 'äb', 'END'])
  })

  it('answers an error status with its body and no events', async () => {
    // An error comes back in the answer itself, parsed as JSON; a page would otherwise take its
    // text for part of the stream.
    const url = await serve((_request, response) => response.writeHead(404).end('{"why":"gone"}'))
    const events = { onText: vi.fn(), onEnd: vi.fn(), onError: vi.fn() }
    expect(await proxyWith({}).stream({ url, streamId: 's' }, events)).toMatchObject({
      status: 404,
      body: { why: 'gone' },
    })
    for (const heard of Object.values(events)) expect(heard).not.toHaveBeenCalled()
  })

  it('can be cancelled in the middle', async () => {
    // The response is begun but not ended, so nothing except the cancelling can finish this
    // stream.
    const url = await serve((_request, response) => void response.write('first'))
    const proxy = proxyWith({})
    const onError = vi.fn()
    const answer = await proxy.stream(
      { url, streamId: 's' },
      { ...silent, onText: () => expect(proxy.cancel('s')).toBe(true), onError },
    )
    expect(answer.status).toBe(500)
    expect(onError).toHaveBeenCalledOnce()
    // An ended stream gives up its id, so cancelling it again finds nothing.
    expect(proxy.cancel('s')).toBe(false)
  })

  it('never leaves when it is cancelled before', async () => {
    const asked = vi.fn((_request, response: ServerResponse) => void response.end())
    const url = await serve(asked)
    const proxy = proxyWith({})
    const answer = proxy.stream({ url, streamId: 's' }, silent)
    // Nothing is awaited between the two calls, so the stream has to register its id before its
    // own first wait; otherwise this would find nothing to cancel and the request would go out.
    expect(proxy.cancel('s')).toBe(true)
    expect((await answer).status).toBe(500)
    expect(asked).not.toHaveBeenCalled()
  })
})
