/*
 * Checks how the application looks after its two backends and the graphics card: it starts them,
 * replaces them when they are killed, renders for the editing backend, and leaves alone what
 * somebody else runs. Small shell scripts, put first in the search path, play the system programs,
 * so the numbers about the card are fixed. Processes are looked up as children of the
 * application's host, which tells its own backends from the one that the last test starts by hand.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { delimiter, join, resolve } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { builtApp } from './build'
import { click, ffprobe, makeFilm, prepareTests, testFolder } from './helpers'

const folder = testFolder('backends')
const bin = join(folder, 'bin')
let app: RunningApp
let byHand: ChildProcess

/**
 * `writeFileSync` gives no right to execute, so the mode is set afterwards; without it the script
 * could not be started by its name.
 */
const program = (name: string, script: string) => {
  writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`)
  chmodSync(join(bin, name), 0o755)
}

prepareTests(async () => {
  mkdirSync(bin)
  // Asked with `--query-gpu`, it goes on printing a line each second until it is killed; asked
  // otherwise, it names one process and ends.
  program(
    'nvidia-smi',
    `case "$1" in
  --query-gpu*) while :; do echo "50, 9000"; sleep 1; done;;
  *) echo "4711, 8192, /usr/bin/blender";;
esac`,
  )
  // `exec` puts `sleep` in the place of the shell, so that killing the process leaves no child
  // behind.
  program('journalctl', 'exec sleep 600')
  // The folder stands before the rest of PATH, so its scripts are found ahead of installed
  // programs of the same name.
  app = await startApp({
    env: {
      PATH: `${bin}${delimiter}${process.env.PATH}`,
      DUZ_ROOT: resolve('platform/standins/editing'),
      DUZ_PYTHON: '/usr/bin/python3',
    },
  })
  await app.signIn()
  await app.page.waitForSelector('[title="Leeres Projekt anlegen"]')
})
// The application has to stop first, since the question is whether the other process outlives it.
// A process that still runs has neither an exit code nor a signal. The `finally` ends it even when
// the check fails.
afterAll(async () => {
  try {
    await app?.stop()
    // Only what the application started ends with it.
    if (byHand) expect(byHand.exitCode ?? byHand.signalCode).toBeNull()
  } finally {
    byHand?.kill()
  }
})

/**
 * The name is handed over as an argument, as a function sent to the page can't reach variables of
 * the test.
 */
const status = (name: 'zqapi' | 'duzAPI') => app.page.evaluate((api) => desktopApi![api].status(), name)
/**
 * Asks again for the address once the backend runs, as it may differ from the one before a
 * restart.
 */
const ready = async (name: 'zqapi' | 'duzAPI') => {
  await expect.poll(async () => (await status(name)).running).toBe(true)
  return (await status(name)).baseUrl!
}
/**
 * `-ww` keeps long command lines whole, or the words looked for might be cut off. `parseInt` skips
 * the blanks in front and stops after the number: "  4711 node main.js" gives 4711.
 */
const pidsOf = (words: string) =>
  execFileSync('ps', ['-ww', '-o', 'pid=,args=', '--ppid', String(app.host.pid)], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(words))
    .map((line) => Number.parseInt(line, 10))

test.each([
  ['zqapi', 'account-backend'],
  ['duzAPI', 'api.embedded'],
] as const)('%s starts with the application and comes back when it is killed', async (name, words) => {
  const before = await ready(name)
  // Exactly one such process may exist; a second would make it unclear which one to kill.
  const [pid, ...others] = pidsOf(words)
  expect(others).toEqual([])
  // SIGKILL can't be caught, so the backend has no chance to clean up or say goodbye.
  process.kill(pid!, 'SIGKILL')
  // Between them it may stand still for too short a time to be seen.
  await expect.poll(async () => (await status(name)).baseUrl).not.toBe(before)
  await ready(name)
  // One process again, and not the old one: it was replaced, not doubled.
  expect(pidsOf(words)).toHaveLength(1)
  expect(pidsOf(words)).not.toContain(pid)
})

/** Names files as the backend does, and allows no page of another origin to read them. */
async function serve(file: string) {
  const server = createServer((_, response) => {
    response.writeHead(200, { 'Content-Type': 'video/mp4' }).end(readFileSync(file))
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  return { url: `http://127.0.0.1:${port}/media/source`, stop: () => server.close() }
}

// Canvas, ordered size and expected size. An odd order is rounded down to even numbers: 321x181
// becomes 320x180.
test.each([
  ['of its own size', [320, 180], [320, 180], '320x180'],
  ['larger than its canvas', [320, 180], [640, 360], '640x360'],
  ['of an odd size', [321, 181], [321, 181], '320x180'],
])('the editing backend has a film %s made by the editor', async (_, canvas, [width, height], size) => {
  const source = join(folder, 'source.mp4')
  makeFilm(source, 2, { hasSound: true })
  const { url, stop } = await serve(source)
  // The ordered widths differ, so the three cases don't write over each other's film.
  const outputPath = join(folder, `made-${width}.mp4`)
  // One second of a film of two, at 30 frames per second: this is where the 30 frames in the
  // events come from.
  const clip = { id: 'c', type: 'video', mediaId: 'm', start: 0, duration: 1 }
  const [canvasWidth, canvasHeight] = canvas
  const timeline = {
    version: 2,
    tracks: [{ id: 't', name: 't', type: 'video', clips: [clip] }],
    media: [{ id: 'm', name: 'm', type: 'video', fps: 30, duration: 2, url }],
    unresolvedMedia: [],
    canvasSettings: {
      width: canvasWidth,
      height: canvasHeight,
      fps: 30,
      aspectRatio: '16:9',
      backgroundColor: '#000000',
    },
    editorState: { canvasWidth, canvasHeight, fps: 30, proxyMode: 'full', duration: 1 },
    startSec: 0,
    endSec: 1,
    durationSec: 1,
  }
  const job = { timeline, width, height, fps: 30, codec: 'h264', outputPath, jobId: 'backend' }
  const answer = await fetch(await ready('duzAPI'), { method: 'POST', body: JSON.stringify(job) })
  // The answer is one JSON object per line, and `text()` waits until the last has come. The source
  // can be taken away only after that.
  const events = (await answer.text())
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))
  stop()
  expect(events[0]).toEqual({ event: 'mounted', totalFrames: 30 })
  expect(events).toContainEqual({ event: 'audio', haveAudio: true })
  expect(events).toContainEqual({ event: 'progress', frame: 30, total: 30 })
  expect(events.at(-1)).toMatchObject({ event: 'done', ok: true, staleFrames: 0 })
  // ffprobe separates the two numbers with a comma: "320,180" becomes "320x180".
  expect(ffprobe(outputPath, 'stream=width,height').replace(',', 'x')).toBe(size)
})

test('a warning names who else is on the graphics card', async () => {
  // The script reports 8192 for blender, and 8192 / 1024 gives the 8,0 GB in the warning.
  expect(await app.page.evaluate(() => desktopApi!.gpuFit.check('comfy'))).toBe(true)
  await app.page.waitForSelector('text/8,0 GB blender')
  const use = await app.page.evaluate(() => desktopApi!.gpuFit.utilMean(0, 0))
  // The script repeats the same load, so mean and peak are equal.
  expect(use).toMatchObject({ mean: 50, peak: 50 })
})

test('the card is marked as taken until the page that works on it goes', async () => {
  const marker = join(app.userData, 'gpu-busy.json')
  await app.page.evaluate(() => desktopApi!.gpuFit.busy('auto-render', true))
  expect(JSON.parse(readFileSync(marker, 'utf8'))).toMatchObject({
    labels: ['auto-render'],
    pid: app.host.pid,
  })
  // Nobody calls `busy` with false here; the reload alone must take the mark away.
  await app.page.reload()
  await expect.poll(() => existsSync(marker)).toBe(false)
})

test('the assistant says which services are missing', async () => {
  await click(app.page, 'aside ::-p-text(KI-Chat)')
  await click(app.page, 'button ::-p-text(Systemstatus)')
  await app.page.waitForSelector(
    'text/Nicht eingerichtet. Adresse und Schlüssel stehen in den Einstellungen.',
  )
})

test('a backend that somebody runs by hand is left alone', async () => {
  const data = join(folder, 'by-hand')
  mkdirSync(data)
  const portFile = join(data, 'port')
  const script = resolve(process.env.ZRQ_TEST_BUILD ?? builtApp(), 'host/main.js')
  const args = ['account-backend', '--data-dir', data, '--port-file', portFile]
  // If the test is run again, the process of the try before must not stay behind.
  byHand?.kill()
  byHand = spawn(process.execPath, [script, ...args], { stdio: 'ignore' })
  // The file can exist before its content does, so an empty one doesn't count yet.
  await expect.poll(() => existsSync(portFile) && readFileSync(portFile, 'utf8')).toBeTruthy()
  // The own backend stops before the port file is replaced; `start` then finds the port of the
  // other one and attaches to it.
  await app.page.evaluate(() => desktopApi!.zqapi.stop())
  writeFileSync(join(app.userData, 'zq-api', 'port'), readFileSync(portFile))
  expect(await app.page.evaluate(() => desktopApi!.zqapi.start())).toMatchObject({
    running: true,
    attached: true,
    baseUrl: `http://127.0.0.1:${readFileSync(portFile, 'utf8')}`,
  })
  // The one started by hand is a child of the test, not of the host, so an empty list means that
  // the application started none itself.
  expect(pidsOf('account-backend')).toEqual([])
})
