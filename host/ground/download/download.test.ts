/*
 * Tests downloading and unpacking against a local HTTP server that can break off, ignore ranges or
 * refuse. The server offers one random file, and the tests steer it through the path they ask for
 * and through breaksAfter, while ranges records the Range header of each request. Each test gets a
 * fresh folder and a reset server state, so part files and request counts don't carry over.
 */
import { execFile } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type DownloadProgress, extractTar, fetchArtifact, requireFreeDisk } from '.'

const content = randomBytes(600_000)
const sha256 = createHash('sha256').update(content).digest('hex')

let breaksAfter = Infinity
const ranges: (string | undefined)[] = []
const server = createServer(({ url, headers }, response) => {
  ranges.push(headers.range)
  if (url === '/gone') return void response.writeHead(404).end()
  if (url === '/away') return void response.destroy()
  // A request without a range starts at 0, and /deaf starts there whatever was asked.
  const from = url === '/deaf' ? 0 : Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0)
  if (from >= content.length)
    return void response.writeHead(416, { 'content-range': `bytes */${content.length}` }).end()
  response.writeHead(from > 0 ? 206 : 200, { 'content-length': content.length - from })
  if (breaksAfter === Infinity) return void response.end(content.subarray(from))
  // The header promised more than this, so the client sees a connection that broke off and not a
  // short file.
  response.write(content.subarray(from, from + breaksAfter), () => response.destroy())
})

let address: string
let folder: string
let destPath: string
beforeAll(async () => {
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-artifact-'))
  destPath = join(folder, 'python.tar.gz')
  breaksAfter = Infinity
  ranges.length = 0
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => rm(folder, { recursive: true, force: true })
})
afterAll(() => {
  // Closing the server alone would wait for connections that are still open.
  server.closeAllConnections()
  server.close()
})

test('a download that broke off goes on where it stopped, and a whole file is asked for only once', async () => {
  breaksAfter = 200_000
  const signal = AbortSignal.timeout(500)
  await expect(fetchArtifact({ url: `${address}/file`, destPath, sha256, signal })).rejects.toThrow()
  expect(await readdir(folder)).toEqual(['python.tar.gz.part'])
  // The server goes on breaking off for half a second more, so a fetch that begins at once meets a
  // break itself and has to go on within the same call.
  setTimeout(() => (breaksAfter = Infinity), 500)
  const phases: DownloadProgress[] = []
  const fetched = await fetchArtifact({
    url: `${address}/file`,
    destPath,
    sha256,
    onProgress: (progress) => phases.push(progress),
  })
  expect(fetched).toEqual({ path: destPath, cached: false, bytes: content.length, verified: true })
  // How much reached the disk before the break varies, so the second request only has to start
  // somewhere after byte 0.
  expect(Number(/\d+/.exec(ranges[1]!)![0])).toBeGreaterThan(0)
  expect(phases.at(-1)).toMatchObject({ phase: 'done', fraction: 1, total: content.length })
  expect(content.equals(await readFile(destPath))).toBe(true)
  expect(await fetchArtifact({ url: `${address}/file`, destPath, sha256 })).toMatchObject({ cached: true })
  // Counts the requests of all three calls; the last one finds the file in place and must add
  // none.
  expect(ranges).toHaveLength(3)
})

// With /deaf the whole file comes although nine bytes are there, and appending it would give
// 600,009. The other two parts ask from byte 600,000 and 1,200,000, and both get a 416: one part
// is already right, the other has to be replaced.
test.each([
  ['the server takes no ranges', '/deaf', content.subarray(0, 9)],
  ['it was whole already', '/file', content],
  ['it belongs to a longer file of yesterday', '/file', Buffer.concat([content, content])],
])('a part file ends as the right file when %s', async (_, path, part) => {
  await writeFile(`${destPath}.part`, part)
  await fetchArtifact({ url: address + path, destPath, sha256 })
  expect(content.equals(await readFile(destPath))).toBe(true)
  expect(await readdir(folder)).toEqual(['python.tar.gz'])
})

test('one wrong byte leaves nothing behind', async () => {
  // The part holds one byte with a flipped bit. When the download goes on from byte 1, the length
  // comes out right, and only the checksum can tell.
  await writeFile(`${destPath}.part`, Buffer.from([content[0]! ^ 1]))
  const wrong = fetchArtifact({ url: `${address}/file`, destPath, sha256 })
  await expect(wrong).rejects.toMatchObject({ code: 'ECHECKSUM' })
  // A part left here would spoil the next attempt as well, which would go on from the same wrong
  // byte.
  expect(await readdir(folder)).toEqual([])
})

test('what cannot work fails before it is loaded', async () => {
  await expect(fetchArtifact({ url: `${address}/gone`, destPath })).rejects.toMatchObject({ code: 'EHTTP' })
  await expect(fetchArtifact({ url: `${address}/away`, destPath })).rejects.toThrow('socket hang up')
  // The two requests above were recorded too; emptied, the list shows whether the oversized file
  // was asked for at all.
  ranges.length = 0
  const tooLarge = fetchArtifact({ url: `${address}/file`, destPath, bytes: 1e18 })
  await expect(tooLarge).rejects.toMatchObject({ code: 'ENOSPC_PREFLIGHT' })
  expect(ranges).toEqual([])
  // The free space of a folder that doesn't exist is unknown, and unknown refuses nothing, so this
  // has to pass in spite of the size.
  await requireFreeDisk('/nowhere/at/all', 'a file', 1e18)
})

test('an archive is unpacked, a broken one says so and leaves nothing half done', async () => {
  const inner = join(folder, 'python')
  await writeFile(inner, 'interpreter')
  await promisify(execFile)('tar', ['-czf', destPath, '-C', folder, 'python'])
  const target = join(folder, 'runtime')
  await extractTar(destPath, target)
  expect(await readFile(join(target, 'python'), 'utf8')).toBe('interpreter')
  // Forty bytes keep the start of a gzip file but cut off its data, so tar starts and then fails.
  await writeFile(destPath, (await readFile(destPath)).subarray(0, 40))
  const broken = extractTar(destPath, target, { cleanupDir: target })
  await expect(broken).rejects.toMatchObject({ code: 'EEXTRACT', message: /python.tar.gz.*→ exit/s })
  // The target still held the files of the first, successful run; cleanupDir takes the whole
  // folder away.
  expect(await readdir(folder)).not.toContain('runtime')
})
