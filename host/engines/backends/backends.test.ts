/*
 * Tests the supervisor of backends against real child processes: small Node scripts that open a
 * server and tell its port, or exit at once. backendOf joins such a script to createBackend, with
 * a log in a temporary folder, a spy for the launches and a list of the reported statuses. The
 * backends it makes are stopped after each test, before the folder with their log and port file is
 * removed.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { EngineStatus } from '@/host/bridge'
import { createRingLog } from '@/host/ground/supervise'
import { startServer } from '@/platform/standins/server'
import { createBackend } from '.'
import type { BackendSettings } from './settings'
import { type Backend, RESTART_DELAY_MS } from './supervisor'

let folder: string
let events: EngineStatus[]
const backends: Backend[] = []
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zq-backend-'))
  events = []
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(async () => {
  for (const backend of backends.splice(0)) await backend.stop()
  rmSync(folder, { recursive: true, force: true })
  vi.restoreAllMocks()
})

/**
 * Needs one of the two scripts below in front of it, as they define announce.
 */
const SERVER = `
  const server = require('http').createServer((_, answer) => answer.end('{}'))
  server.listen(0, '127.0.0.1', () => announce(String(server.address().port)))`
/**
 * Port 54321 comes as PORT=54 and, 300 ms later, as 321 with the line end. Whoever takes the first
 * match would connect to port 54.
 */
const inPieces = `const announce = (port) => {
  process.stdout.write('PORT=' + port.slice(0, 2))
  setTimeout(() => process.stdout.write(port.slice(2) + '\\n'), 300)
}`
/**
 * A function, because folder gets its value only in beforeEach; a plain string would be built
 * before that.
 */
const byFile = () => `const announce = (port) => require('fs').writeFileSync('${folder}/port', port)`

function backendOf(script: string, more: Partial<BackendSettings> = {}) {
  // Called once for each launch, since the supervisor asks for the command every time.
  const starts = vi.fn()
  const backend = createBackend({
    name: 'test',
    log: createRingLog(() => join(folder, 'test.log'), 'test.log'),
    streams: { out: 'out', err: 'err' },
    announcement: /PORT=(\d+)/,
    portFile: () => join(folder, 'port'),
    pollMs: 50,
    async command() {
      starts()
      return { program: process.execPath, args: ['-e', script] }
    },
    words: {
      endedAtStart: (end) => `ended at start: ${end}`,
      notReady: () => 'late',
      ended: (code) => `code ${code}`,
    },
    // Puts the pid into the status, where the tests find the process they kill.
    facts: (pid) => ({ pid }),
    restarting: (autoRestartAt) => ({ running: false, starting: true, autoRestartAt }),
    onStatus: (status) => events.push(status),
    ...more,
  })
  backends.push(backend)
  return { backend, starts }
}

it.each([
  ['in pieces of output', () => inPieces],
  ['in a file', byFile],
])('finds the port that a backend tells %s, and starts one for all who ask', async (_, announce) => {
  const { backend, starts } = backendOf(announce() + SERVER)
  // The second start is asked for while the first is still under way; both must get the very same
  // status object, from one launch.
  const [first, second] = await Promise.all([backend.start(), backend.start()])
  // At least four digits, so a port cut off after its first piece fails here.
  expect(first).toMatchObject({
    running: true,
    baseUrl: expect.stringMatching(/^http:\/\/127\.0\.0\.1:\d{4,}$/),
  })
  expect(second).toBe(first)
  expect(starts).toHaveBeenCalledTimes(1)
  expect((await fetch(first.baseUrl!)).ok).toBe(true)
  expect(readFileSync(join(folder, 'test.log'), 'utf8')).toMatch(
    /^--- test\.log opened .*Z ---\n\[test] spawning/,
  )
})

it('brings back a backend that was killed, with a log of its own', async () => {
  const { backend, starts } = backendOf(inPieces + SERVER)
  const { pid } = await backend.start()
  // The process dies without the supervisor being asked to stop it, which is what calls for a
  // restart.
  process.kill(pid!, 'SIGKILL')
  // Shows up once the exit has been noticed and the next start is planned.
  await vi.waitUntil(() => backend.status().autoRestartAt, { timeout: 10_000 })
  expect(backend.baseUrl()).toBeNull()
  // Part of the delay may have passed by now, so only the upper limit is certain.
  expect(backend.status().autoRestartAt! - Date.now()).toBeLessThanOrEqual(RESTART_DELAY_MS)
  await vi.waitUntil(() => backend.status().running, { timeout: 30_000 })
  expect(backend.status().pid).not.toBe(pid)
  expect(starts).toHaveBeenCalledTimes(2)
})

it('stays stopped when it is stopped before it would come back', async () => {
  const { backend, starts } = backendOf(inPieces + SERVER)
  process.kill((await backend.start()).pid!, 'SIGKILL')
  await vi.waitUntil(() => backend.status().autoRestartAt, { timeout: 10_000 })
  await backend.stop()
  // Waits 300 ms beyond the planned restart, so that a timer left behind would show as a second
  // launch.
  await new Promise((resolve) => setTimeout(resolve, RESTART_DELAY_MS + 300))
  expect(starts).toHaveBeenCalledTimes(1)
  expect(backend.status()).toEqual({ running: false })
})

it.each<[string, Partial<BackendSettings>, string]>([
  ['that ends at once', {}, 'ended at start: code 3'],
  [
    'whose program is not there',
    { command: async () => ({ program: '/nowhere/python', args: [] }) },
    'ended at start: spawn /nowhere/python ENOENT',
  ],
  [
    'that is not installed',
    { command: () => Promise.reject(new Error('not found at /x')) },
    'not found at /x',
  ],
])('says why a backend %s failed, and leaves it so', async (_, more, error) => {
  // The script runs in the first case only; the other two replace the command. In each, start
  // resolves with the error instead of rejecting.
  const { backend } = backendOf('process.exit(3)', more)
  expect(await backend.start()).toEqual({ running: false, error })
  expect(backend.status().autoRestartAt).toBeUndefined()
})

it('takes one that runs already, and leaves it to whoever started it', async () => {
  // Lives in the test's own process, so the supervisor has no child to end.
  const other = await startServer((_, response) => response.end('{}'))
  const { backend, starts } = backendOf('', { findRunning: async () => other.url })
  expect(await backend.start()).toEqual({ running: true, attached: true, baseUrl: other.url })
  // True, as there was a backend to let go of; the fetch then proves that its server still
  // answers.
  expect(await backend.stop()).toBe(true)
  expect((await fetch(other.url)).ok).toBe(true)
  expect(starts).not.toHaveBeenCalled()
  // Emptied to catch only what the second stop would report: with nothing running it returns false
  // and sends no status.
  events = []
  expect(await backend.stop()).toBe(false)
  expect(events).toEqual([])
  await other.close()
})

it('keeps the end of a log, and never fails for a file', () => {
  // The folder is not there, so nothing can be written, and the tail has to come from memory. The
  // last argument limits it to 20 characters.
  const log = createRingLog(() => join(folder, 'missing', 'x.log'), 'x.log', 20)
  log.open()
  log.append('out', 'one\n\ntwo\n')
  // Two lines of 10 characters fill the limit exactly; the blank line between them is dropped.
  expect(log.tail()).toBe('[out] one\n[out] two\n')
  log.append('out', 'three')
  // The new line takes 12 characters, which leaves 8 for the older text: the cut goes through the
  // middle of a line, and "ut] two" with its line end remains.
  expect(log.tail()).toBe('out] two\n[out] three\n'.slice(-20))
  // Now a plain file stands where the folder would be; open must bear that as well, and still
  // start with an empty tail.
  writeFileSync(join(folder, 'missing'), '')
  log.open()
  expect(log.tail()).toBe('')
})
