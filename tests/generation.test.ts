/*
 * Runs two tests of `generation` inside the app's page, against a ComfyUI that `installGeneration`
 * puts into a folder of these tests. `start` gives the app that folder and a port, and returns
 * once a server answers there. The tests then call `generation` in the page and check in Node the
 * plain data that comes back. `afterEach` stops the app, so each test begins with a new one.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import type * as Generation from '@/making/generation'
import { installGeneration } from '@/platform/standins/generation'
import { startServer } from '@/platform/standins/server'
import { type RunningApp, startApp } from './app'
import { ffprobe, foldersIn, makeFilm, prepareTests, testFolder } from './helpers'

/**
 * Lives in the page as a global, not in this process; the declaration lets the callbacks for
 * `evaluate` be type-checked.
 */
declare const generation: typeof Generation

const folder = testFolder('generation')
const home = join(folder, 'ComfyUI')
let app: RunningApp | undefined

prepareTests(() => installGeneration(home, ['wan-2.2-5b-local']))
afterEach(async () => {
  await app?.stop()
  app = undefined
})

async function start() {
  // Opening a server and closing it at once yields a port number that was free a moment ago.
  // Without waiting for `close`, the port could still be taken when the app wants it.
  const { port, close } = await startServer(() => {})
  await close()
  app = await startApp({
    ...foldersIn(folder),
    devPage: 'generation',
    env: { COMFYUI_HOME: home, COMFYUI_PORT: String(port) },
  })
  await app.page.waitForSelector('body[data-generation]')
  const server = `http://127.0.0.1:${port}`
  // A refused connection rejects `fetch`; both outcomes become a boolean, so the poll goes on
  // until something answers.
  await expect
    .poll(() =>
      fetch(server).then(
        () => true,
        () => false,
      ),
    )
    .toBe(true)
  return { app, server }
}

test('a shot arrives although the server dies in the middle of it', async () => {
  const { app, server } = await start()
  await fetch(`${server}/troubles`, { method: 'POST', body: '["dies"]' })
  const made = await app.page.evaluate(async () => {
    const heard: string[] = []
    const options = {
      model: 'wan-2.2-5b-local',
      duration: 5,
      onEvent: (event: object) => void ('summary' in event && heard.push(String(event.summary))),
    }
    const { url } = await generation.generateVideoWithPolling('Ein Strand am Morgen', options)
    const video = document.createElement('video')
    video.src = url
    await new Promise((resolve) => {
      video.onloadeddata = resolve
    })
    const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer())
    // What `evaluate` returns must survive serialisation, so the film travels as base64. `btoa`
    // takes characters up to 255, which one character per byte respects.
    let text = ''
    for (const byte of bytes) text += String.fromCharCode(byte)
    return { heard, length: video.duration, film: btoa(text) }
  })
  expect(made.heard.at(-1)).toBe('ComfyUI hat den Auftrag verloren — er wird noch einmal eingereiht…')
  // 121 frames at 24 per second last about 5.04 s; one digit of precision tolerates less than 0.05
  // s.
  expect(made.length).toBeCloseTo(121 / 24, 1)
  const film = join(folder, 'shot.webm')
  writeFileSync(film, Buffer.from(made.film, 'base64'))
  const facts = ffprobe(film, 'stream=codec_name,width,height,nb_read_frames', '-count_frames')
  expect(facts).toBe('vp9,1280,704,121')
  await expect
    .poll(() => readFileSync(join(app.userData, 'comfyui.log'), 'utf8'))
    .toContain('exited code=137')
})

test('a model that cannot run says why, and a brief knows its files', async () => {
  const { app } = await start()
  const film = join(folder, 'Hochkant.mp4')
  // 180 / 320 is 0.5625, the same as 9 / 16, which the brief must find out below.
  makeFilm(film, 2, { size: '180x320' })
  const facts = await app.page.evaluate(
    async (base64) => {
      await generation.refreshLocalAvailability({ force: true })
      const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
      const file = new File([bytes], 'Hochkant.mp4', { type: 'video/mp4', lastModified: 1 })
      return {
        ready: generation.explainLocalModel('wan-2.2-5b-local'),
        missing: generation.explainLocalModel('comfy:flux-dev'),
        brief: await generation.buildBriefMix({ referenceVideo: { file }, targets: [{ file }, {}] }),
        memory: await globalThis.desktopApi!.system.memory(),
      }
    },
    readFileSync(film, 'base64'),
  )
  expect(facts.ready).toEqual({ code: 'ok', message: null })
  expect(facts.missing.message).toBe(
    'ComfyUI läuft, aber die Modelldateien fehlen. (fehlt: flux1-dev-fp8.safetensors)',
  )
  const { reference, mix, ratioId } = facts.brief
  expect(ratioId).toBe('9:16')
  expect(reference).toMatchObject({ kind: 'video', name: 'Hochkant.mp4', durationS: 2 })
  expect(reference!.thumbnailUrl).toMatch(/^data:image\/jpeg;base64,.{500}/)
  expect(readFileSync(mix.sources[0]!.sourcePath)).toEqual(readFileSync(film))
  expect(facts.memory.comfyMb).toBeGreaterThan(10)
})
