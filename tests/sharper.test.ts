/*
 * Speech captions and upscaling are tested in a full app whose cloud, upscaler and generation
 * server are local services set up here. The preparation installs these, starts the app with their
 * addresses in its environment, and lays a trimmed and a sped-up clip of one film on the timeline.
 * All tests share that app and project, so they depend on their order: captions come first, and
 * each upscaling is undone for the next. Functions given to `evaluate` run in the page, while
 * files are checked with ffmpeg and ffprobe from Node.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, copyFileSync, existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { TimelineClip } from '@/common/project'
import type { currentProject as openProject } from '@/making/world/projects'
import { startCloud } from '@/platform/standins/cloud'
import { installGeneration } from '@/platform/standins/generation'
import { startServer } from '@/platform/standins/server'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, importFilm, makeFilm, prepareTests, pressKeys, testFolder } from './helpers'
import { PATIENCE } from './patience'

/**
 * Only types: both names are globals of the page and can be used just inside functions that run
 * there.
 */
declare const currentProject: typeof openProject
declare const setApiKey: (service: string, key: string) => Promise<void>

const folder = testFolder('sharper')
const engines = join(folder, 'ComfyUI')
const worker = join(folder, 'upscale_worker.py')
let outside: Awaited<ReturnType<typeof startCloud>>
let app: RunningApp

/**
 * Lets a server take a port, then closes it and passes the number on, as text because environment
 * values are strings.
 */
async function freePort() {
  const server = await startServer(() => {})
  await server.close()
  return String(server.port)
}

/** One interpreter for the upscaler and the generation server, as on a real computer. */
async function installEngines() {
  await installGeneration(engines)
  const python = join(engines, '.venv/bin/python')
  // In many virtual environments this is a link, and writing through it would change the
  // interpreter it points to.
  rmSync(python)
  // Picks by the first argument: the upscaler's script goes to the system's Python, everything
  // else to the Node that runs the tests. With `exec` the program replaces the shell, so signals
  // to the process reach it directly.
  writeFileSync(
    python,
    `#!/bin/sh\ncase "$1" in *upscale_worker.py) exec /usr/bin/python3 "$@";; *) exec ${process.execPath} "$@";; esac\n`,
  )
  chmodSync(python, 0o755)
  const doubling = join(engines, 'models/upscale_models/RealESRGAN_x2plus.pth')
  mkdirSync(dirname(doubling), { recursive: true })
  writeFileSync(doubling, '')
  // A copy, because a later test deletes the worker. The source path is relative, so tests must
  // start in the folder that holds `platform`.
  copyFileSync('platform/standins/upscale/upscale_worker.py', worker)
}

prepareTests(async () => {
  await installEngines()
  outside = await startCloud()
  app = await startApp({
    ...foldersIn(folder),
    devPage: 'generation',
    env: {
      ...outside.env,
      COMFYUI_HOME: engines,
      COMFYUI_PORT: await freePort(),
      ZQ_UPSCALE_WORKER: worker,
    },
  })
  await app.page.waitForSelector('body[data-generation]')
  await app.page.evaluate(() => setApiKey('assemblyai', 'key'))
  const film = join(folder, 'Rede.mp4')
  makeFilm(film, 8, { size: '640x360', hasSound: true })
  await (await importFilm(app, film)).click()
  await app.page.waitForSelector('[data-clip-id]')
  await app.page.evaluate(() => {
    const project = currentProject.get()!
    const [track] = project.state().tracks.filter(({ clips }) => clips.length > 0)
    const [clip] = track!.clips
    const change = (part: object) => ({ ...clip!, ...part }) as TimelineClip
    // Seconds 1 to 4 of the film, at 0 on the timeline.
    const trimmed = change({ start: 0, duration: 3, inPoint: 1, sourceIn: 1, outPoint: 4, sourceOut: 4 })
    // Seconds 4 to 8 at double speed fill two seconds, directly after the first clip. It needs an
    // id of its own, since the other keeps the original's.
    const fast = change({
      id: 'fast',
      start: 3,
      duration: 2,
      inPoint: 4,
      sourceIn: 4,
      outPoint: 8,
      sourceOut: 8,
      speed: { mode: 'standard', rate: 2 },
    })
    // The deletion goes first because the trimmed clip comes back under the same id.
    project.apply([
      { type: 'DELETE_CLIP', payload: { clipId: clip!.id } },
      { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track!.id, clip: trimmed } },
      { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track!.id, clip: fast } },
    ])
  })
})

const clips = () =>
  app.page.evaluate(() =>
    currentProject
      .get()!
      .state()
      .tracks.flatMap((track) => track.clips.map((clip) => ({ ...clip, track: track.name }))),
  )

/** Pixels of pure white where captions stand; the film itself has none there. */
function whiteIn(picture: string): number {
  // The middle half of the width and a sixth of the height, from 78 % down: in 1920×1080 that is
  // 960×180. Grey gives one byte per pixel, so counting bytes counts pixels.
  const area = 'crop=iw/2:ih/6:iw/4:ih*0.78,format=gray'
  const pixels = execFileSync('ffmpeg', ['-v', 'error', '-i', picture, '-vf', area, '-f', 'rawvideo', '-'], {
    maxBuffer: 1024 ** 3,
  })
  return pixels.filter((value) => value > 250).length
}

test('captions stand where the words are heard, also in a trimmed and a fast clip', async () => {
  await click(app.page, 'button[title="Untertitel generieren"]')
  await click(app.page, '[role=menu] ::-p-text(Aus Sprache generieren)')
  await app.page.waitForSelector('text/2 Untertitel zur Timeline hinzugefügt')
  const captions = (await clips()).filter(({ type }) => type === 'text')
  // The second caption starts one second into the fast clip's part of the film, which at double
  // speed is half a second after 3.
  expect(captions.map(({ track, start, props }) => [track, start, props!.text])).toEqual([
    ['Untertitel', 0.5, 'Guten Morgen'],
    // It lies one second behind the others in the sound that was sent, at its own speed.
    ['Untertitel', 3.5, 'Schnell gesprochen'],
  ])
  await app.page.evaluate(() => currentProject.get()!.apply([{ type: 'REQUEST_SEEK', payload: { time: 1 } }]))
  await app.page.waitForSelector('[data-preview-container] ::-p-text(Guten Morgen)')

  const still = join(folder, 'still.png')
  // The answer to the file dialog has to be ready before the shortcut opens it.
  app.chooseFiles([still])
  await pressKeys(app.page, 'Shift+KeyE')
  // While the file is missing, the value is false and the poll tries again, so ffmpeg isn't called
  // without a picture.
  await expect.poll(() => existsSync(still) && whiteIn(still)).toBeGreaterThan(1000)
})

const facts = (path: string) =>
  JSON.parse(
    execFileSync('ffprobe', ['-v', 'error', '-of', 'json', '-show_streams', '-show_format', path], {
      encoding: 'utf8',
    }),
  ) as { streams: { codec_type: string; width?: number; height?: number }[]; format: { duration: string } }

// The order counts: the second case deletes the upscaler for good, which leaves the generation
// server to do the work.
test.each([
  ['by the upscaler', () => {}],
  ['by the generation server', () => rmSync(worker)],
])('a small clip is made large %s', async (_, prepare) => {
  prepare()
  await app.page.evaluate(() => {
    const project = currentProject.get()!
    const clip = project
      .state()
      .tracks.flatMap((track) => track.clips)
      .find(({ type }) => type === 'video')!
    project.apply([{ type: 'SELECT_CLIP', payload: clip.id }])
  })
  await click(app.page, 'button ::-p-text(Qualität)')
  await app.page.waitForSelector('text/640×360 → 1920×1080')
  // Messages of what was done before lie over the lower end of the inspector.
  await app.page.waitForSelector('.gt-toast', { hidden: true })
  await click(app.page, '[aria-label="KI-Hochskalierung starten"]')
  await app.page.waitForSelector('text/Hochskaliert auf 1920×1080.', { timeout: 2 * PATIENCE })
  const clip = (await clips()).find(({ type }) => type === 'video')!
  const { streams, format } = facts(clip.path!)
  // The lists must be equally long, so there is exactly one video stream, followed by one of
  // sound.
  expect(streams).toMatchObject([{ width: 1920, height: 1080 }, { codec_type: 'audio' }])
  expect(Number(format.duration)).toBeCloseTo(3, 1)
  // The new file holds just the three seconds in use, so the clip now begins at 0 in it instead of
  // at 1.
  expect(clip).toMatchObject({ start: 0, duration: 3, inPoint: 0, outPoint: 3 })
  // The next way starts from the same clip.
  await app.page.keyboard.down('Control')
  await app.page.keyboard.press('z')
  await app.page.keyboard.up('Control')
})
