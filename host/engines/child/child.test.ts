/*
 * Runs `Sidecar` and `createServer` against real child processes, since cut output, crashes and
 * kills are what they have to withstand. The engine is a small Node script passed with `-e`; the
 * command in each request picks its behaviour, and the variables `MUTE` and `DEAF` make it
 * withhold its ready message or ignore cancel and shutdown. `engine` builds a sidecar around it
 * with short waits and recognisable words, which the tests then look for in the errors. Each
 * sidecar is remembered and stopped after its test.
 */
import { once } from 'node:events'
import { createServer as createHttpServer } from 'node:http'
import { afterEach, expect, test } from 'vitest'
import { createServer, Sidecar } from '.'
import type { SidecarSettings } from './settings'

/** Answers as its commands say, in pieces that don't respect lines. */
const ENGINE = `
const say = (message) => process.stdout.write(JSON.stringify(message) + '\\n')
console.error('started')
if (!process.env.MUTE) say({ type: 'ready', engine: { pid: process.pid } })
let rest = ''
process.stdin.on('data', (chunk) => {
  const lines = (rest + chunk).split('\\n')
  rest = lines.pop()
  for (const { id, cmd, params } of lines.map((line) => JSON.parse(line))) {
    if (cmd === 'shutdown' && !process.env.DEAF) process.exit()
    if (cmd === 'pid') say({ type: 'result', id, data: process.pid })
    if (cmd === 'crash') { console.error('no memory left'); setTimeout(() => process.kill(process.pid, 'SIGKILL'), 50) }
    if (cmd === 'fail') say({ type: 'error', id, error: params })
    if (cmd === 'slow') globalThis.slow = id, say({ type: 'progress', id, stage: 'colours', overall: 0.5 })
    if (cmd === 'cancel' && !process.env.DEAF) say({ type: 'result', id, data: { cancelled: true } })
    if (cmd === 'pieces') {
      const line = JSON.stringify({ type: 'result', id, data: 'whole äöü' })
      const [first, second] = params.others
      process.stdout.write(line.slice(0, 9))
      setTimeout(() => process.stdout.write(line.slice(9, 30)), 30)
      setTimeout(() => {
        process.stdout.write(line.slice(30) + '\\n\\nplain words\\n')
        process.stdout.write([first, second].map((id) => JSON.stringify({ type: 'result', id, data: id })).join('\\n') + '\\n')
      }, 60)
    }
  }
})`

const engines: Sidecar[] = []
/**
 * Settings replace whole top-level fields: a test that gives its own `onAbort` also loses the wait
 * of 300 ms.
 */
const engine = (settings: Partial<SidecarSettings> = {}, env = {}) => {
  const sidecar = new Sidecar({
    tag: '[engine]',
    command: () => ({ program: process.execPath, args: ['-e', ENGINE], env: { ...process.env, ...env } }),
    onAbort: { tellsEngine: true, waitsMs: 300 },
    words: {
      notStarted: (message) => `not started: ${message}`,
      // The end of the log goes into the message, so a crash can be checked for what the engine
      // last wrote to stderr.
      ended: (wasReady, reason, log) => `${wasReady ? 'crashed' : 'never ready'} (${reason}) ${log(200)}`,
      notReady: (seconds) => `silent for ${seconds} s`,
      stalled: ({ stage, command }) => `stalled in ${stage ?? command}`,
      notRunning: 'not running',
      aborted: 'aborted',
      engineError: 'something went wrong',
      signal: 'signal',
      exitCode: 'code',
    },
    ...settings,
  })
  engines.push(sidecar)
  return sidecar
}
// `splice(0)` empties the list while handing it over, so no sidecar is stopped again after a later
// test.
afterEach(() => Promise.all(engines.splice(0).map((one) => one.stop({ timeoutMs: 100 }))))

test('one process serves all who ask at once, however its answers are cut', async () => {
  const sidecar = engine()
  // The engine ignores `nothing`; `b` and `c` are answered from within `pieces`, by the ids in
  // `others`. The first answer comes in three writes, cut after 9 and 30 characters, and the last
  // of them also carries a blank line, plain words and both other answers. So lines must be
  // joined, split and matched by id.
  const answers = await Promise.all([
    sidecar.request('a', 'pieces', { others: ['b', 'c'] }),
    sidecar.request('b', 'nothing'),
    sidecar.request('c', 'nothing'),
    sidecar.start(),
  ])
  expect(answers.slice(0, 3)).toEqual(['whole äöü', 'b', 'c'])
  expect(await sidecar.request('d', 'pid')).toBe(sidecar.engineInfo!.pid)
  // A line that isn't JSON is only logged; the requests around it still succeed.
  expect(sidecar.getLog()).toContain('non-JSON on stdout: plain words')
  // Three requests and an explicit start came together, yet the script greeted just once, so they
  // shared one process.
  expect(sidecar.getLog().match(/started/g)).toHaveLength(1)
})

test('a crash tells its last words, and the next request has a new process', async () => {
  const sidecar = engine()
  const first = await sidecar.request('a', 'pid')
  const crash = sidecar.request('b', 'crash')
  // The `s` flag lets the dot cross line breaks in the log. The engine waits 50 ms between its
  // words and its end, so that they get out.
  await expect(crash).rejects.toThrow(/crashed \(signal SIGKILL\).*no memory left/s)
  expect(await sidecar.request('c', 'pid')).not.toBe(first)
})

test('an engine that falls silent is replaced; what others wait for fails with it', async () => {
  const sidecar = engine()
  const other = sidecar.request('a', 'nothing')
  // `other` is rejected while the test still awaits something else; without this handler Node
  // would report an unhandled rejection.
  other.catch(() => {})
  // `slow` reports progress once and then nothing. That one message restarts the 200 ms and leaves
  // the stage `colours` for the error.
  const silent = sidecar.request('b', 'slow', {}, { stallTimeoutMs: 200 })
  await expect(silent).rejects.toMatchObject({ code: 'ESTALL', message: 'stalled in colours' })
  // Asked at once: the old process's late end must not touch the new one.
  expect(await sidecar.request('c', 'pid')).toBe(sidecar.engineInfo!.pid)
  // This request had no fault of its own: it fails because the process it shared was killed.
  await expect(other).rejects.toThrow('crashed')
})

// Both engines are told to cancel. The first answers under the same id, so the job resolves with
// that data; the deaf one says nothing, is killed after 300 ms, and the job is rejected with the
// signal's name.
test.each([
  [
    'that listens ends with what it has',
    {},
    async (job: Promise<unknown>) => expect(await job).toEqual({ cancelled: true }),
  ],
  [
    'that is deaf is killed',
    { DEAF: '1' },
    async (job: Promise<unknown>) => expect(job).rejects.toThrow('SIGKILL'),
  ],
])('a cancelled engine %s, and the next request works', async (_, env, check) => {
  const sidecar = engine({}, env)
  const { signal, abort } = abortable()
  // Aborting from the progress listener makes sure that the engine is already at work when the
  // cancel comes.
  await check(sidecar.request('a', 'slow', {}, { signal, onProgress: abort }))
  expect(await sidecar.request('b', 'pid')).toBeGreaterThan(0)
})

test('a request that nobody waits for ends at once where engines have no say', async () => {
  // With no `waitsMs` the request is rejected at the abort itself, without a message to the engine
  // or a kill.
  const sidecar = engine({ onAbort: { tellsEngine: false } }, { DEAF: '1' })
  const { signal, abort } = abortable()
  const job = sidecar.request('a', 'slow', {}, { signal, onProgress: abort })
  await expect(job).rejects.toMatchObject({ code: 'EABORT' })
  expect(sidecar.busy()).toBe(false)
  // The signal is already aborted, so the request is refused without its command being sent.
  const late = sidecar.request('b', 'pid', {}, { signal })
  await expect(late).rejects.toMatchObject({ code: 'EABORT' })
})

// Three ways to miss the ready message: the program can't be found, it exits with 3 before
// speaking, or it runs on mutely past 800 ms, which the words give as 1 s.
test.each([
  [
    'no such program',
    { command: () => ({ program: '/nowhere/python', args: [] }) },
    {},
    /not started:.*ENOENT/,
  ],
  [
    'an early end',
    { command: () => ({ program: process.execPath, args: ['-e', 'process.exit(3)'] }) },
    {},
    /never ready \(code 3\)/,
  ],
  ['silence', { readyWithinMs: 800 }, { MUTE: '1' }, 'silent for 1 s'],
])('%s fails the start in words', async (_, settings, env, message) => {
  await expect(engine(settings, env).request('a', 'pid')).rejects.toThrow(message)
})

test('errors of the engine keep their code, and one without words gets some', async () => {
  const sidecar = engine()
  const missing = sidecar.request('a', 'fail', { message: 'no voice', code: 'EMISSING' })
  await expect(missing).rejects.toMatchObject({ message: 'no voice', code: 'EMISSING' })
  // An error with neither message nor code gets the `engineError` words and the code `EENGINE`.
  const bare = sidecar.request('b', 'fail', {})
  await expect(bare).rejects.toMatchObject({ message: 'something went wrong', code: 'EENGINE' })
})

test('a stop ends also an engine that does not listen', async () => {
  const sidecar = engine({}, { DEAF: '1' })
  const pid = await sidecar.request<number>('a', 'pid')
  await sidecar.stop({ timeoutMs: 200 })
  // Polled, because the process may still be listed for a while after it was killed.
  await expect.poll(() => isRunning(pid), { timeout: 60_000 }).toBe(false)
})

test('a local server is adopted when it answers, else started once and ended again', async () => {
  const serve = `require('http').createServer((_, answer) => answer.end('fine')).listen(PORT, '127.0.0.1')`
  const port = await freePort()
  // A refused connection becomes null, since a probe must not fail: null is what makes `ensure`
  // start a server.
  const health = () =>
    fetch(`http://127.0.0.1:${port}`).then(
      (answer) => answer.text(),
      () => null,
    )
  const server = createServer({
    probe: health,
    command: () => ({ program: process.execPath, args: ['-e', serve.replace('PORT', `${port}`)] }),
    readyWithinMs: 60_000,
    pauseMs: 50,
  })
  // Neither probe finds a server, and the second call joins the start already under way. Both
  // therefore say `started: true`; a second process would find the port taken.
  const starts = await Promise.all([server.ensure(), server.ensure()])
  expect(starts).toEqual([
    { health: 'fine', started: true },
    { health: 'fine', started: true },
  ])
  // With no command of its own it can only adopt, so `stop` has nothing to end and leaves the
  // other's server running.
  const stranger = createServer({ probe: health, command: () => null, readyWithinMs: 100 })
  expect(await stranger.ensure()).toEqual({ health: 'fine', started: false })
  expect(await stranger.stop()).toBe(false)
  expect(await server.stop()).toBe(true)
  // The same probe now gets no answer, which shows that the owner's stop really ended the server.
  expect(await stranger.ensure()).toEqual({ health: null, why: 'missing' })
})

function abortable() {
  const controller = new AbortController()
  return { signal: controller.signal, abort: () => controller.abort() }
}

const isRunning = (pid: number) => {
  try {
    // Signal 0 delivers nothing and only tests whether the process exists; `kill` throws when it
    // doesn't.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

async function freePort(): Promise<number> {
  // Port 0 lets the system pick a free one. It is known only once the server listens, and the
  // server is closed before the number is returned, so that the child can bind it.
  const server = createHttpServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  await new Promise((closed) => server.close(closed))
  return port
}
