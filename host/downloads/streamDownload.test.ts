/*
 * Runs streamDownload against a small local server whose paths each play one kind of answer: a
 * whole file, a redirect to another scheme, an endless redirect, a stalled body and a 404. All
 * tests share one folder and one target in it, so what stands there before and after a download
 * can be compared.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type StandInServer, startServer } from '@/platform/standins/server'
import { type Received, streamDownload } from './streamDownload'

let folder: string
let server: StandInServer
let target: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-stream-'))
  target = join(folder, 'pack.tar')
  server = await startServer((request, response) => {
    if (request.url === '/away') response.writeHead(302, { location: 'file:///etc/passwd' }).end()
    else if (request.url === '/round') response.writeHead(302, { location: '/round' }).end()
    else if (request.url === '/slow') response.writeHead(200, { 'content-length': '9' }).write('ab')
    else if (request.url!.startsWith('/file'))
      response.writeHead(200, { 'content-length': '6' }).end('packed')
    else response.writeHead(404).end()
  })
})
afterAll(async () => {
  await server.close()
  await rm(folder, { recursive: true })
})

// The listener throws on purpose, and the file must still arrive. Six bytes from a local server
// come well within TELL_MS, so the one report is the closing one.
test('a file comes whole, however a listener behaves', async () => {
  const told: Received[] = []
  const onProgress = (progress: Received) => {
    told.push(progress)
    throw new Error('mine')
  }
  expect(await streamDownload(`${server.url}/file?key=1`, target, { onProgress })).toMatchObject({ bytes: 6 })
  expect(await readFile(target, 'utf8')).toBe('packed')
  expect(told).toEqual([{ received: 6, total: 6 }])
})

test.each([
  ['', 'url required'],
  ['ftp://host/a', 'unsupported url scheme: ftp://host/a'],
  ['/away', 'Redirect to unsupported scheme: file:'],
  ['/round', 'Too many redirects'],
  ['/gone?secret=1', /HTTP 404 downloading [^?]*$/],
  ['/slow', 'Aborted'],
])('%s fails with %s and leaves what stood there', async (path, reason) => {
  await writeFile(target, 'good')
  const url = path.startsWith('/') ? server.url + path : path
  // `/slow` promises 9 bytes, sends 2 and never ends, so the download ends by this signal.
  const signal = path === '/slow' ? AbortSignal.timeout(300) : undefined
  await expect(streamDownload(url, target, { signal })).rejects.toThrow(reason)
  expect(await readFile(target, 'utf8')).toBe('good')
  // No partial file may be left beside the target.
  expect(await readdir(folder)).toEqual(['pack.tar'])
})
