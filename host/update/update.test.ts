/*
 * Takes the updater through its steps with a local server, a zip archive and child processes:
 * comparing versions, reading the feed, preparing a release and swapping folders. The setup packs
 * a tiny application once, and the tests share its temporary folder, the list of requests and the
 * bytes that the server hands out. A test that downloads sets those bytes first. The swap tests
 * wait for the helper to exit before they look at the folders.
 */
import { execFileSync, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { BUILD_DIR } from '@/host/environment'
import { type StandInServer, startServer } from '@/platform/standins/server'
import { isNewer, readFeed } from './feed'
import { bundleOf, installed, replaceable } from './place'
import { prepare } from './prepare'
import { swapAfterExit } from './swap'

const folder = mkdtempSync(join(tmpdir(), 'zq-update-'))
/**
 * The paths requested so far; comparing its length before and after shows whether something was
 * downloaded.
 */
const asked: string[] = []
let archive: Buffer
/**
 * Kept apart from the archive, so that a test can serve other bytes while the feed still names the
 * checksum of the whole one.
 */
let answered: Buffer
let server: StandInServer
const digest = () => createHash('sha512').update(archive).digest('base64')

/**
 * A folder with host/main.js is enough for findApp to take it as an application. The text inside
 * tells old from new.
 */
const appAt = (path: string, text: string) => {
  mkdirSync(join(path, 'host'), { recursive: true })
  writeFileSync(join(path, 'host/main.js'), text)
}

beforeAll(async () => {
  appAt(join(folder, 'packed/zerquill'), 'neu')
  // Packed from the folder above, so that zerquill lies at the top of the archive, where findApp
  // looks.
  execFileSync('zip', ['-qr', '../new.zip', 'zerquill'], { cwd: join(folder, 'packed') })
  archive = readFileSync(join(folder, 'new.zip'))
  // The feed lists a file that is no .zip first, so the reader has to pass over it. The address
  // under /open leads from the local server to a plain http one.
  server = await startServer((request, response) => {
    asked.push(request.url!)
    if (request.url === '/latest-linux.yml')
      response.end(
        `version: '9.1.0'\nfiles:\n  - url: other.AppImage\n    sha512: x\n  - url: new.zip\n    sha512: ${digest()}\n    size: 1\npath: other.AppImage\n`,
      )
    else if (request.url === '/open/latest.yml')
      response.writeHead(302, { location: 'http://updates.example/latest.yml' }).end()
    else if (request.url === '/new.zip') response.end(answered)
    else response.writeHead(404).end()
  })
})
afterAll(async () => {
  await server.close()
  rmSync(folder, { recursive: true, force: true })
})

test.each([
  ['1.0.1', '1.0.0', true],
  ['1.10.0', '1.9.9', true],
  ['1.0.0', '1.0.0', false],
  ['1.0.0', '1.0.0-beta.2', true],
  ['1.0.0-beta.10', '1.0.0-beta.2', true],
  ['1.0.0-beta', '1.0.0', false],
  ['neu', '1.0.0', false],
])('%s after %s: %s', (version, than, newer) => expect(isNewer(version, than)).toBe(newer))

test('a damaged download is thrown away, a whole one is kept over a restart', async () => {
  const updates = join(folder, 'update')
  const release = await readFeed(server.url, 'latest-linux.yml')
  expect(release).toEqual({ version: '9.1.0', url: `${server.url}/new.zip`, sha512: digest() })
  // A copy, since changing the archive itself would change the checksum in the feed with it.
  answered = Buffer.from(archive)
  // One flipped bit keeps the length, so the checksum alone can tell.
  answered[40]! ^= 1
  // Plays an older version that waits: it must outlast the failed download and go once the new one
  // is unpacked.
  const waiting = join(updates, '9.0.0')
  mkdirSync(waiting, { recursive: true })
  await expect(prepare(release, updates)).rejects.toThrow('the download is damaged (checksum differs)')
  expect([waiting, join(updates, '9.1.0')].map(existsSync)).toEqual([true, false])
  answered = archive
  const app = await prepare(release, updates)
  expect(readFileSync(join(app, 'host/main.js'), 'utf8')).toBe('neu')
  expect(existsSync(waiting)).toBe(false)
  const before = asked.length
  // The ready file from the call before is found, so the server isn't asked again.
  expect(await prepare(release, updates)).toBe(app)
  expect(asked).toHaveLength(before)
  await expect(readFeed(server.url, 'latest.yml')).rejects.toThrow('feed answered 404')
})

test('a version that can not be unpacked here is loaded once and takes no room', async () => {
  answered = Buffer.from('kein Archiv')
  // The checksum fits these bytes, so the download passes and the failure comes from unpacking.
  const sha512 = createHash('sha512').update(answered).digest('base64')
  const release = { version: '9.2.0', url: `${server.url}/new.zip`, sha512 }
  const before = asked.length
  // The first round fails in the unpacker, the second on the remembered checksum before a request
  // is made. Both messages contain 'unpack'.
  for (let hour = 0; hour < 2; hour++)
    await expect(prepare(release, join(folder, 'update'))).rejects.toThrow('unpack')
  expect([asked.length - before, existsSync(join(folder, 'update/9.2.0'))]).toEqual([1, false])
})

test('a feed that others could write on its way is not read', async () => {
  const refused = 'the feed is read over https: only'
  // This address is refused itself; the next is a permitted local one whose redirect is refused.
  await expect(readFeed('http://updates.example', 'latest.yml')).rejects.toThrow(refused)
  await expect(readFeed(`${server.url}/open`, 'latest.yml')).rejects.toThrow(refused)
})

/** The system's shell, and the new version's own program, which does it where there is none. */
const SWAPS = [
  ['the shell', null],
  ['a program', process.execPath],
] as const

test.each(SWAPS)(
  'by %s, the new version takes the place of the old one when that has ended, and starts',
  async (_, program) => {
    // Two folders keep the runs apart, and the space in the shell's one shows that its script
    // quotes paths.
    const place = join(folder, program ? 'Programme' : 'Meine Programme')
    // The new version gets a folder of its own above it, because the shell script deletes that
    // parent at the end.
    const [app, next] = [join(place, 'app'), join(place, 'u/2.0.0/zerquill')]
    appAt(app, 'alt')
    appAt(next, 'neu')
    mkdirSync(join(app, 'Meine Filme'))
    for (const own of ['.env', 'Meine Filme/a.mp4']) writeFileSync(join(app, own), 'eigen')
    // Bash ends at once and leaves a sleeping process whose id serves as the running application
    // for about a second. Its output is redirected, or execFileSync would wait for it to close the
    // pipe.
    const running = execFileSync('bash', ['-c', 'sleep 1 >/dev/null 2>&1 & echo $!'], { encoding: 'utf8' })
    const sign = join(place, 'started')
    // Touching a file stands for starting the application, so its existence proves the start.
    const swap = swapAfterExit({ pid: Number(running), newApp: next, app, reopen: ['touch', sign], program })
    // The sleeping process still lives, so nothing may have moved yet.
    expect(readFileSync(join(app, 'host/main.js'), 'utf8')).toBe('alt')
    await new Promise((ended) => swap.on('exit', ended))
    // The helper doesn't wait for the program it starts, so the sign can appear after its exit.
    await vi.waitFor(() => expect(existsSync(sign)).toBe(true), { timeout: 20_000 })
    expect(readFileSync(join(app, 'host/main.js'), 'utf8')).toBe('neu')
    for (const own of ['.env', 'Meine Filme/a.mp4'])
      expect(readFileSync(join(app, own), 'utf8'), 'what users have put there').toBe('eigen')
    expect([`${app}.old`, `${app}.new`].map(existsSync)).toEqual([false, false])
  },
)

test.each(SWAPS)('by %s, a new version that is gone leaves the old one where it was', async (_, program) => {
  const app = join(folder, 'bleibt')
  appAt(app, 'alt')
  // That id, 4194305, lies above the highest that Linux gives out, so the wait ends at once.
  // Copying the absent folder then fails before the old one is renamed.
  const swap = swapAfterExit({ pid: 2 ** 22 + 1, newApp: join(folder, 'fehlt'), app, program })
  await new Promise((ended) => swap.on('exit', ended))
  expect(readFileSync(join(app, 'host/main.js'), 'utf8')).toBe('alt')
  expect(existsSync(`${app}.new`)).toBe(false)
})

test('an application that was started again before its new version had its place keeps its files', async () => {
  const [app, next] = [join(folder, 'schnell'), join(folder, 'neu/zerquill')]
  // Runs for a minute, long enough for the script to find it in the list of processes.
  const old = 'setTimeout(() => {}, 60_000)'
  appAt(app, old)
  appAt(next, 'neu')
  const again = spawn(process.execPath, [join(app, 'host/main.js')])
  try {
    const swap = swapAfterExit({ pid: 2 ** 22 + 1, newApp: next, app })
    await new Promise((ended) => swap.on('exit', ended))
    expect(readFileSync(join(app, 'host/main.js'), 'utf8')).toBe(old)
    // The half-done copy is gone, but the new version stays for the next quit.
    expect([existsSync(`${app}.new`), existsSync(next)]).toEqual([false, true])
  } finally {
    again.kill()
  }
})

test.each(['linux', 'darwin', 'win32'])('a plain folder is what an update replaces on %s', (platform) => {
  // The whole descriptor is kept and put back in finally, or later tests would see the wrong
  // platform.
  const own = Object.getOwnPropertyDescriptor(process, 'platform')!
  Object.defineProperty(process, 'platform', { ...own, value: platform })
  try {
    const { app, open } = installed()
    expect([app, open]).toEqual([BUILD_DIR, [process.execPath, join(BUILD_DIR, 'host/main.js')]])
  } finally {
    Object.defineProperty(process, 'platform', own)
  }
})

test('copies that the system shields can not be replaced', async () => {
  expect(bundleOf('/Applications/Z.app/Contents/MacOS/Z')).toBe('/Applications/Z.app')
  expect(bundleOf('/usr/bin/z')).toBeNull()
  // The last path needn't exist: what counts is that the folder around it can be written.
  const places = [null, '/Volumes/Z/Z.app', '/x/AppTranslocation/1/d/Z.app', join(folder, 'app')]
  expect(await Promise.all(places.map(replaceable))).toEqual([false, false, false, true])
})
