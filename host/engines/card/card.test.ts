/*
 * Checks the card's watcher from parsed text to sent warning, without touching a real graphics
 * card. Tenant rows, log text, usage lines and times are all handed in by the tests, so nothing
 * here calls `start()` or runs a program. The tests of warnings go through `watch`, whose rows and
 * clock they change between steps. Only the busy marker needs the disk, in a temporary folder that
 * goes at the end.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import type { GpuFitWarning, GpuTenant } from '@/common/generation'
import { createBusyMarker } from './busyMarker'
import { blockers, parseTenants } from './tenants'
import { createUtilSampler } from './useSamples'
import { createGpuFit } from './watcher'

const folder = mkdtempSync(join(tmpdir(), 'zq-card-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const blender: GpuTenant = { pid: 7, usedMb: 4096, name: 'blender' }
/**
 * The name says only `python`; it is the command line that marks this tenant as the owner of
 * `comfy`.
 */
const comfy: GpuTenant = { pid: 8, usedMb: 9000, name: 'python', cmd: '/x/ComfyUI/.venv/bin/python main.py' }
const ollama = (usedMb: number): GpuTenant => ({ pid: 9, usedMb, name: '/usr/bin/Ollama' })

it('reads who is on the card', () => {
  expect(parseTenants(' 7, 4096 , blender\nNo running processes\n8,[N/A],x\n')).toEqual([blender])
})

// The limits at work: 2500 MB of Ollama may stay beside `comfy`, 5000 may not. The owner's match
// minds capitals, so `comfyui` counts as a stranger. `vdm2` has no owner, and 1024 MB is still
// allowed while 1025 is not.
it.each([
  ['qwen', [ollama(5000), blender], [7]],
  ['comfy', [comfy, ollama(2500)], []],
  ['comfy', [comfy, ollama(5000)], [9]],
  ['comfy', [{ ...comfy, cmd: 'comfyui' }], [8]],
  [
    'vdm2',
    [
      { ...blender, usedMb: 1024 },
      { ...comfy, usedMb: 1025 },
    ],
    [8],
  ],
])('for %s others are in the way', (model, rows, pids) => {
  expect(blockers(rows, model).map(({ pid }) => pid)).toEqual(pids)
})

function watch(rows: GpuTenant[]) {
  const sent: GpuFitWarning[] = []
  const clock = { now: 0 }
  const card = createGpuFit({
    tenants: async () => rows,
    send: (warning) => sent.push(warning),
    now: () => clock.now,
  })
  return { card, sent, clock }
}

it.each([
  [
    'a model that was split',
    'msg="loading model" requested=-1\noffloaded 30/37 layers to GPU\n',
    /^nur 30 von 37/,
  ],
  ['one without a word about its start', 'offloaded 30/37 layers to GPU\n', /^nur 30 von 37/],
  [
    'one that was meant for the processor',
    'msg="loading model" requested=0\noffloaded 0/37 layers to GPU\n',
    null,
  ],
  ['one that fits', 'offloaded 37/37 layers to GPU\n', null],
])('reads in the log of the language model: %s', async (_, text, problem) => {
  const { card, sent } = watch([])
  // Pieces of nine characters cut words and numbers apart, so a match needs the lines put together
  // again first.
  for (const piece of text.match(/[\s\S]{1,9}/g)!) card.noteLog('ollama', piece)
  // `noteLog` returns before its warning is ready; one turn of the event loop lets the pending
  // promises finish.
  await new Promise(setImmediate)
  expect(sent.map((warning) => warning.problem)).toEqual(problem ? [expect.stringMatching(problem)] : [])
})

it('warns once in ten minutes, and again when others are in the way', async () => {
  const rows = [comfy, blender]
  const { card, sent, clock } = watch(rows)
  const load = async () => {
    card.noteLog('comfy', 'Requested to load \u001b[32mWAN21\u001b[0m\n')
    await new Promise(setImmediate)
  }
  await load()
  await load()
  expect(sent).toEqual([
    {
      model: 'comfy',
      problem: 'WAN21 wird geladen, aber die Karte ist nicht frei',
      rows,
      blockers: [blender],
    },
  ])
  // A third tenant changes the blockers from 7 to 7 and 9, which is a new key and so isn't held
  // back.
  rows.push(ollama(5000))
  await load()
  expect(sent).toHaveLength(2)
  // Exactly ten minutes after time 0 is no longer within the pause.
  clock.now = 10 * 60_000
  await load()
  expect(sent).toHaveLength(3)
  // Only `comfy` itself is left, and a model's own program never blocks it.
  rows.length = 1
  expect(await card.checkNow('comfy')).toBe(false)
})

it('marks the card as taken while anybody works on it', () => {
  const file = join(folder, 'gpu-busy.json')
  writeFileSync(file, 'of a run that crashed')
  const marker = createBusyMarker(file)
  expect(existsSync(file)).toBe(false)
  marker.set('render', true)
  const { since } = JSON.parse(readFileSync(file, 'utf8'))
  expect(marker.set('', true)).toEqual(['app', 'render'])
  marker.set('render', false)
  expect(readFileSync(file, 'utf8')).toBe(`{"labels":["app"],"pid":${process.pid},"since":"${since}"}`)
  expect(marker.set('app', false)).toEqual([])
  expect(existsSync(file)).toBe(false)
})

it('knows how much of the card a step used', () => {
  vi.useFakeTimers({ now: 1e9 })
  const sampler = createUtilSampler()
  // The `5` has no line end yet, so it waits and becomes `50, 700` with the next chunk, at that
  // chunk's time. The mean is then (10 + 50) / 2 = 30.
  sampler.feed('10, 500\n[N/A], 3\n5', 1e9 - 2000)
  sampler.feed('0, 700\n', 1e9 - 1000)
  // An end of 0 stands for now, which the fake clock holds at 1e9.
  expect(sampler.meanBetween(1e9 - 3000, 0)).toEqual({ mean: 30, peak: 50, n: 2 })
  expect(sampler.meanBetween(1e9 - 1500, 1e9)).toEqual({ mean: 50, peak: 50, n: 1 })
  expect(sampler.meanBetween(1e9, 1e9)).toBeNull()
  vi.useRealTimers()
})
