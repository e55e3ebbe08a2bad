/*
 * Runs both download functions against a small HTTP server on a free local port. The path of a
 * request selects what the server does: redirect a number of times, send a number of bytes, give
 * one of the prepared `answers`, or reply with 404. The file tests share one folder, so what one
 * of them leaves there is visible to the next.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { downloadToBuffer, downloadToFile, MAX_DOWNLOAD_SIZE } from './download'

/** Texts are no films. */
const FILM = '\0film'

/**
 * `/message` calls itself a video but sends JSON. `/silent` writes three bytes and leaves the
 * response open, so only a limit on the waiting time can end that download.
 */
const answers: Record<string, RequestListener> = {
  '/file': (_, response) => response.writeHead(200, { 'content-type': 'video/mp4' }).end(FILM),
  '/page': (_, response) =>
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end('<p>'),
  '/message': (_, response) =>
    response.writeHead(200, { 'content-type': 'video/mp4' }).end('{"error": "not ready"}'),
  '/silent': (_, response) => void response.writeHead(200).write('\0fi'),
  '/broken': (_, response) => {
    // Announces 100 bytes, sends three and cuts the connection shortly after, so the body is
    // incomplete.
    response.writeHead(200, { 'content-length': '100' }).write('\0fi')
    setTimeout(() => response.destroy(), 20)
  },
}
const server = createServer((request, response) => {
  // `/bytes/2000` gives `bytes` and `2000`; a path without a number leaves `count` empty.
  const [, kind, count] = /^\/(\w+)\/?(\d*)/.exec(request.url!)!
  // The number is how many redirects follow: `/redirect/5` points to `./4`, and so on down to
  // `/redirect/1`, which points to `/file`.
  if (kind === 'redirect')
    response.writeHead(302, { location: Number(count) > 1 ? `./${Number(count) - 1}` : '/file' }).end('gone')
  else if (kind === 'bytes') response.end(Buffer.alloc(Number(count)))
  else (answers[request.url!] ?? ((_, missing) => missing.writeHead(404).end()))(request, response)
})

let address: string
let folder: string
beforeAll(async () => {
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // Makes this server one that is set; other addresses in the own network are refused.
  vi.stubEnv('ZQ_FILES_BASE', address)
  folder = await mkdtemp(join(tmpdir(), 'zq-download-'))
})
afterAll(async () => {
  server.close()
  // `close` alone does not cut connections that still carry an unfinished answer.
  server.closeAllConnections()
  await rm(folder, { recursive: true })
})

test('five redirects are followed, a sixth is not', async () => {
  const { buffer, contentType } = await downloadToBuffer(`${address}/redirect/5`)
  expect([buffer.toString(), contentType]).toEqual([FILM, 'video/mp4'])
  await expect(downloadToBuffer(`${address}/redirect/6`)).rejects.toThrow('Too many redirects')
})

test('only a server that is set is asked in the own network, and none by what a search has found', async () => {
  const refused = 'im eigenen Netz'
  // The address that works below is refused here because of `isFound` alone. `localhost` leads to
  // the same server but is not the address that was set, so it is refused too.
  await expect(downloadToBuffer(`${address}/file`, { isFound: true })).rejects.toThrow(refused)
  await expect(downloadToBuffer(`${address.replace('127.0.0.1', 'localhost')}/file`)).rejects.toThrow(refused)
  expect((await downloadToBuffer(`${address}/file`)).buffer.toString()).toBe(FILM)
})

test('a body may be as large as the limit', async () => {
  const { buffer } = await downloadToBuffer(`${address}/bytes/${MAX_DOWNLOAD_SIZE}`)
  expect(buffer.length).toBe(MAX_DOWNLOAD_SIZE)
  await expect(downloadToBuffer(`${address}/bytes/${MAX_DOWNLOAD_SIZE + 1}`)).rejects.toThrow('exceeds 100MB')
})

test.each([
  ['/missing', {}, 'HTTP 404'],
  ['/silent', { idleMs: 1000 }, 'no data for 1 s'],
  ['/broken', {}, 'aborted'],
  ['/bytes/0', {}, 'leere Datei'],
  ['/page', {}, 'Webseite'],
  ['/bytes/2000', { maxBytes: 1999 }, 'exceeds'],
])('a download of %s that fails leaves the good file alone', async (path, limits, message) => {
  const target = join(folder, 'clip.mp4')
  await writeFile(target, 'good')
  await expect(downloadToFile(address + path, target, limits)).rejects.toThrow(message)
  expect(await readFile(target, 'utf8')).toBe('good')
  // Comparing the whole listing also catches partial files left beside the target. It needs these
  // cases to run before the test that leaves `titles.json` in the folder.
  expect(await readdir(folder)).toEqual(['clip.mp4'])
})

test('what a server says in place of a film is no film', async () => {
  await expect(downloadToFile(`${address}/message`, join(folder, 'film.mp4'))).rejects.toThrow('Meldung')
  expect(await readdir(folder)).not.toContain('film.mp4')
  // The same answer is accepted under a `.json` name, so what the target is called decides whether
  // text may arrive. Its 22 bytes are the whole message.
  expect(await downloadToFile(`${address}/message`, join(folder, 'titles.json'))).toMatchObject({ size: 22 })
})

test('a whole file takes the place of the old one', async () => {
  const target = join(folder, 'clip.mp4')
  await writeFile(target, 'good')
  // Five bytes are the leading zero byte and the four letters of `film`.
  expect(await downloadToFile(`${address}/file`, target)).toEqual({ path: target, size: 5 })
  expect(await readFile(target, 'utf8')).toBe(FILM)
})
