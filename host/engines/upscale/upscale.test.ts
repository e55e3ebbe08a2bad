/*
 * Tests the upscaler's paths and its worker process against a small Node script that speaks the
 * same line protocol. A shell script stands where the Python interpreter is expected, and the
 * environment points both lookups into a temporary folder. The script reports its job id as frames
 * and its process id as seconds, which lets the tests see who answered what.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { available, workerArgs } from './paths'
import { run, stop } from './worker'

const home = mkdtempSync(join(tmpdir(), 'zq-upscale-'))
const script = join(home, 'worker.js')
const put = (path: string, text = '') => {
  mkdirSync(dirname(join(home, path)), { recursive: true })
  writeFileSync(join(home, path), text)
}

/** Answers jobs by what their source is called. */
const WORKER = `
const say = (answer) => console.log(JSON.stringify(answer))
console.log('loading')
say({ ready: true })
const jobs = []
require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, src } = JSON.parse(line)
  if (src === 'crash') { console.error('out of memory'); process.exit(9) }
  if (src === 'long') return say({ id, frames: 1, total: 9 })
  if (src === 'fail') return say({ id, error: 'no picture' })
  say({ id, frames: 1, total: 2 })
  jobs.push(id)
  if (jobs.length < 2 && src === 'later') return
  for (const job of jobs.splice(0).reverse()) say({ id: job, done: true, frames: job, seconds: process.pid })
})`

// Files are written anew before each test, since tests replace the worker script or delete a
// model.
beforeEach(() => {
  vi.stubEnv('COMFYUI_HOME', home)
  vi.stubEnv('ZQ_UPSCALE_WORKER', script)
  put('worker.js', WORKER)
  // With exec, Node takes the shell's place under the same process id, so a kill aimed at the
  // shell reaches the worker itself.
  put('.venv/bin/python', `#!/bin/sh\nexec ${process.execPath} "$@"\n`)
  chmodSync(join(home, '.venv/bin/python'), 0o755)
  // An empty file will do, as the code only checks that it exists.
  put('models/upscale_models/RealESRGAN_x2plus.pth')
})
// The worker lives in module state, so without this a test would inherit the one before it.
afterEach(() => {
  stop()
  vi.unstubAllEnvs()
})
afterAll(() => rmSync(home, { recursive: true, force: true }))

const job = (src: string) => ({ src }) as Parameters<typeof run>[0]
const options = { ffmpeg: 'ffmpeg' }

it('keeps one worker for all jobs, and gives each its own answer', async () => {
  const progress = vi.fn()
  // The script holds back the first "later" job until the second arrives, then answers in reverse
  // order. Matching answers by order instead of id would swap them.
  const [first, second] = await Promise.all([
    run(job('later'), { ...options, onProgress: progress }),
    run(job('later'), options),
  ])
  // Ids count up by one per run and come back as frames; equal seconds mean the same process.
  expect(second.frames).toBe(first.frames + 1)
  expect(second.seconds).toBe(first.seconds)
  expect(progress).toHaveBeenCalledWith({ frames: 1, total: 2 })
  expect((await run(job('x'), options)).seconds).toBe(first.seconds)
})

it('says why a job failed, and takes a new worker after a crash', async () => {
  await expect(run(job('fail'), options)).rejects.toThrow('no picture')
  await expect(run(job('crash'), options)).rejects.toThrow('Hochskalierer beendet (9): out of memory')
  expect(await run(job('x'), options)).toMatchObject({ frames: expect.any(Number) })
})

it('ends the work itself when it is stopped', async () => {
  const { seconds: pid } = await run(job('x'), options)
  const stopping = new AbortController()
  const running = run(job('long'), {
    ...options,
    signal: stopping.signal,
    onProgress: () => stopping.abort(),
  })
  await expect(running).rejects.toThrow('Abgebrochen.')
  // Signal 0 only checks whether the process exists, and throws once it is gone.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow(), { timeout: 60_000 })
  expect((await run(job('x'), options)).seconds).not.toBe(pid)
})

it('names a worker that does not start', async () => {
  // This worker reports an error without an id and then stays alive, so the failure must come from
  // the line and not from an exit.
  put('worker.js', 'console.log(\'{"error":"no graphics card"}\'); setTimeout(() => {}, 1e5)')
  await expect(run(job('x'), options)).rejects.toThrow('no graphics card')
  put('worker.js', WORKER)
  await run(job('x'), options)
})

it('takes the models that are there', () => {
  const model = (name: string) => join(home, 'models', name)
  const double = model('upscale_models/RealESRGAN_x2plus.pth')
  expect(workerArgs('ffmpeg')).toEqual([script, '--serve', '--model', double, '--ffmpeg', 'ffmpeg'])
  // The face model alone changes nothing until the finder is there too.
  put('models/facerestore_models/GFPGANv1.4.pth')
  expect(workerArgs('ffmpeg')).not.toContain('--face')
  put('models/facedetection/detection_Resnet50_Final.pth')
  expect(workerArgs('ffmpeg')).toContain('--face')
  expect(available()).toBe(true)
  rmSync(double)
  expect(available()).toBe(false)
})
