/*
 * Checks blockout at several depths: the motion rules are asked from Python directly, drawing runs
 * in a real Blender where one is installed, and output parsing, cancelling and installing use
 * small shell scripts and a local HTTP server in its place. The files made here live in one
 * temporary folder, which also holds the blockout home. The tests share the stubbed environment,
 * so those that set `ZQ_BLOCKOUT_BLENDER` empty it at their end; the install test needs that,
 * since it expects the program in the home folder.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { sha256File } from '@/host/ground/download'
import { runHandler, type Sender } from '@/host/handlers'
import { runFfprobe } from '@/host/media'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { plan, registerBlockoutHandlers, render } from '.'
import { install, status } from './blender'
import { concat } from './concat'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-blockout-'))
const blender = ['/usr/bin/blender', '/usr/local/bin/blender'].find(existsSync)

beforeAll(() => {
  vi.stubEnv('ZQ_BLOCKOUT_HOME', join(folder, 'home'))
})
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))

/** Asks the script's own rules, which need no renderer. */
const ask = (code: string) => {
  const source = resolve('engines/blockout')
  const program = `import sys, json; sys.dont_write_bytecode = True; sys.path.insert(0, ${JSON.stringify(source)})\nfrom motion import *\nprint(json.dumps(${code}))`
  return JSON.parse(execFileSync('python3', ['-c', program], { encoding: 'utf8' }))
}

const WALK = '[{"from": [0, 2], "to": [0, 4.1], "start": 1, "end": 4}]'
// The walk covers 2.1 in 3 seconds, so 0.7 a second: at 1.5 it has gone 0.5 × 0.7 = 0.35, from 2
// to 2.35. A change from standing to sitting flips at the middle of its span, here at 1, while one
// from or to lying turns by degrees: a quarter of the way down is -22.5 of -90.
test.each<[string, string, unknown]>([
  ['waits where the walk begins', `person_state([5, 5], 0, ${WALK}, 0)`, [[0, 2], 0, 0]],
  ['has half turned just before', `person_state([5, 5], 0, ${WALK}, 0.85)[1]`, -90],
  ['steps once a second', `person_state([5, 5], 0, ${WALK}, 1.5)`, [[0, 2.35], -180, 0.03]],
  ['stands at the end', `person_state([5, 5], 0, ${WALK}, 9)[0]`, [0, 4.1]],
  [
    'sits down halfway',
    'pose_at("standing", [{"to": "sitting", "start": 0, "end": 2}], 0.9)',
    ['standing', 0],
  ],
  ['then sits', 'pose_at("standing", [{"to": "sitting", "start": 0, "end": 2}], 1.1)', ['sitting', 0]],
  [
    'falls as a turn',
    'pose_at("standing", [{"to": "lying", "start": 0, "end": 2}], 0.5)',
    ['standing', -22.5],
  ],
  ['gets up as a turn', 'pose_at("lying", [{"to": "sitting", "start": 0, "end": 2}], 1)', ['standing', -45]],
])('somebody %s', (_, code, expected) => {
  // Rounds to six places, since floats carry tails. Adding 0 turns -0 into 0, which `toEqual`
  // would tell apart.
  const round = (value: unknown): unknown =>
    Array.isArray(value)
      ? value.map(round)
      : typeof value === 'number'
        ? Math.round(value * 1e6) / 1e6 + 0
        : value
  expect(round(ask(code))).toEqual(expected)
})

const layout = {
  room: { width: 8, depth: 8, height: 3 },
  objects: [
    { id: 'thron', name: 'Thron', shape: 'throne', size: [1.4, 2, 1], pos: [0, 7], colour: '#d4a017' },
  ],
  people: [
    { id: 'a', name: 'Königin', pos: [0, 6.8], seated: true },
    { id: 'b', name: 'Bote', pos: [-1, 2], facing: 180 },
  ],
}
/**
 * The sides are odd, and H.264 in the common 4:2:0 format needs even ones: the result reports
 * 161x91 as asked, the film itself is 162x92. The rate 23.976 is expected back as 24.
 */
const shot = {
  fps: 23.976,
  frames: 3,
  width: 161,
  height: 91,
  camera: { pos: [0, 1.7, -2], lookAt: [0, 1.2, 6] },
  moves: [{ id: 'b', from: [-1, 2], to: [1, 3], start: 0, end: 0.1 }],
}

test.skipIf(!blender)(
  'a place is drawn as a sketch of the wanted length and as a plan',
  async () => {
    vi.stubEnv('ZQ_BLOCKOUT_BLENDER', blender!)
    const told: unknown[] = []
    const sketch = await render({ layout, shot }, (progress) => told.push(progress.label))
    expect(sketch).toMatchObject({ frames: 3, fps: 24, width: 161, height: 91 })
    expect(told).toEqual(expect.arrayContaining(['Szene aufbauen', 'Bild 1/3', 'Bild 3/3', 'H.264']))
    // `-count_frames` makes ffprobe decode the film and count, so the 3 is not just taken from the
    // header; ffprobe gives it as a string.
    const entries = ['-count_frames', '-show_entries', 'stream=width,height,nb_read_frames']
    const { streams } = await runFfprobe<{ streams: object[] }>([...entries, join(sketch.outDir, 'clay.mp4')])
    expect(streams).toEqual([{ width: 162, height: 92, nb_read_frames: '3' }])
    expect(existsSync(join(sketch.outDir, 'frames'))).toBe(false)

    expect(await plan({ layout })).toMatchObject({ width: 1024, height: 1024 })
    await expect(render({ layout })).rejects.toMatchObject({ code: 'EPARAM', message: 'shot fehlt' })
    // A shot without a camera passes `inputFile`, which checks no fields, so the complaint is the
    // script's and has to come through as the message.
    const { camera: _, ...blind } = shot
    await expect(render({ layout, shot: blind })).rejects.toThrow("KeyError: 'camera'")
    await expect(plan({ layout, out: '/etc/plan.png' })).rejects.toMatchObject({ code: 'EPARAM' })
    vi.stubEnv('ZQ_BLOCKOUT_BLENDER', '')
  },
  900_000,
)

test.skipIf(!blender)(
  'from behind a wall the camera sees the room, as in a studio',
  async () => {
    vi.stubEnv('ZQ_BLOCKOUT_BLENDER', blender!)
    const people = [{ id: 'red', pos: [0, 4] }]
    const objects = [{ id: 'shelf', size: [0.4, 2.4, 8], pos: [-3.8, 4] }]
    // The camera stands at x = -6, while a room 8 wide around 0 ends at x = -4; the wall and the
    // tall shelf both lie between it and the person.
    const camera = { pos: [-6, 1.5, 4], lookAt: [0, 1, 4] }
    const { outDir } = await render({
      layout: { ...layout, objects, people },
      shot: { ...shot, frames: 1, moves: [], camera },
    })
    const raw = ['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
    const pixels = ffmpeg('-i', join(outDir, 'first.png'), ...raw)
    // `rgb24` gives three bytes a pixel, so `at` is a pixel's red byte and the next two are green
    // and blue. Red enough means more than double each of them.
    const isRed = (at: number) => pixels[at]! > 2 * pixels[at + 1]! && pixels[at]! > 2 * pixels[at + 2]!
    const places = Array.from({ length: pixels.length / 3 }, (_, pixel) => 3 * pixel)
    expect(places.filter(isRed).length).toBeGreaterThan(100)
    vi.stubEnv('ZQ_BLOCKOUT_BLENDER', '')
  },
  900_000,
)

test('a line that Blender itself has written into costs nothing but that line', async () => {
  const program = join(folder, 'talking')
  const result = '{"type": "result", "data": {"frames": 3}}'
  // The first line is cut off inside its JSON and must be skipped; the second one is whole and has
  // to arrive as the result.
  const lines = ['BLOCKOUT {"type": "progInfo: Saved session', `BLOCKOUT ${result}`]
  writeFileSync(program, `#!/bin/sh\n${lines.map((line) => `echo '${line}'`).join('\n')}\n`, { mode: 0o755 })
  vi.stubEnv('ZQ_BLOCKOUT_BLENDER', program)
  expect(await plan({ layout })).toMatchObject({ frames: 3 })
  vi.stubEnv('ZQ_BLOCKOUT_BLENDER', '')
})

test.each(['its page goes away', 'the user stops it'])('a sketch is given up when %s', async (reason) => {
  const [program, pid] = [join(folder, 'slow'), join(folder, reason)]
  // The shell writes its own number and then becomes `sleep` through `exec`, so the number in the
  // file is that of the process that must die.
  writeFileSync(program, `#!/bin/sh\necho $$ > "${pid}"\nexec sleep 600\n`, { mode: 0o755 })
  vi.stubEnv('ZQ_BLOCKOUT_BLENDER', program)
  registerBlockoutHandlers()
  const page = new AbortController()
  const sender = { notify() {}, gone: page.signal } as unknown as Sender
  const answer = runHandler(sender, 'blockout:plan', [{ layout }])
  await expect.poll(() => existsSync(pid) && readFileSync(pid, 'utf8'), { timeout: 60_000 }).toMatch(/\d\n/)
  if (reason.includes('page')) page.abort()
  else expect(await runHandler(sender, 'blockout:cancel', [])).toBe(true)
  expect(await answer).toMatchObject({ ok: false })
  // Signal 0 sends nothing and only asks whether the process exists; ESRCH says that it was gone
  // by the time the answer came.
  expect(() => process.kill(Number(readFileSync(pid, 'utf8')), 0)).toThrow('ESRCH')
  vi.stubEnv('ZQ_BLOCKOUT_BLENDER', '')
})

test('sketches of different rates and sizes keep their lengths when they are joined', async () => {
  const films = ['24|160x90', '30|320x180'].map((kind, i) => {
    const [rate, size] = kind.split('|')
    const path = join(folder, `it's ${i}.mp4`)
    ffmpeg('-f', 'lavfi', '-i', `testsrc2=s=${size}:r=${rate}:d=2`, path)
    return path
  })
  const path = join(folder, 'scene.mp4')
  await concat(films, path)
  const { format } = await runFfprobe<{ format: { duration: string } }>([
    '-show_entries',
    'format=duration',
    path,
  ])
  // Two films of 2 seconds make 4; one decimal place allows a difference below 0.05.
  expect(Number(format.duration)).toBeCloseTo(4, 1)
})

test.skipIf(process.platform !== 'linux' || process.arch !== 'x64')(
  'Blender is loaded once, checked against its published sum, and unpacked whole',
  async () => {
    const name = 'blender-4.5.14-linux-x64'
    const top = join(folder, name)
    mkdirSync(top)
    writeFileSync(join(top, 'blender'), '#!/bin/sh\n', { mode: 0o755 })
    const archive = join(folder, `${name}.tar.xz`)
    execFileSync('tar', ['-cJf', archive, '-C', folder, name])
    let sum = ''
    const asked: string[] = []
    const server = createServer((request, response) => {
      asked.push(request.url!.split('.').at(-1)!)
      // With no sum set the request is left hanging, which gives the cancel below something to
      // interrupt.
      if (!sum) return
      if (request.url!.endsWith('.sha256')) return response.end(`${sum}  ${name}.tar.xz\n`)
      response.end(readFileSync(archive))
    }).listen(0)
    await new Promise((ready) => server.once('listening', ready))
    vi.stubEnv('ZQ_BLOCKOUT_HOST', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
    registerBlockoutHandlers()
    const sender = { notify() {}, gone: new AbortController().signal } as unknown as Sender
    const given = runHandler(sender, 'blockout:plan', [{ layout }])
    await expect.poll(() => asked).toHaveLength(1)
    await runHandler(sender, 'blockout:cancel', [])
    expect(await given, 'given up before the server answers').toMatchObject({ ok: false })
    sum = '0'.repeat(64)
    await expect(install()).rejects.toMatchObject({ code: 'ECHECKSUM' })
    expect((await status()).ready).toBe(false)
    sum = await sha256File(archive)
    asked.length = 0
    await Promise.all([install(), install()])
    // Two installs at once ask for the list and the archive once each, so the second one joined
    // the first.
    expect(asked).toEqual(['sha256', 'xz'])
    expect(await status()).toMatchObject({ ready: true, program: join(folder, 'home/blender/blender') })
    server.close()
  },
)
