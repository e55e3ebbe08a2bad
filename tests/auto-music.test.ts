import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { TimelineFile } from '@/common/project'
import { startGeneration } from '@/platform/standins/generation'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { ADVERT, sampleAnswer } from '@/platform/standins/llm/samples'
import { type StockServer, startStock } from '@/platform/standins/stock'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, foldersIn, prepareTests, testFolder, VOICE_ENV } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('auto-music')
const { projectsRoot } = foldersIn(folder)
let llm: ScriptedLlm
let generation: Awaited<ReturnType<typeof startGeneration>>
let stock: StockServer
let app: RunningApp

const closeServers = () => Promise.all([llm?.close(), generation?.close(), stock?.close()])
prepareTests(async () => {
  await closeServers()
  const sound = join(folder, 'sound.mp3')
  ffmpeg('-f', 'lavfi', '-i', 'sine=frequency=300:duration=12', sound)
  const files = { 'sound.mp3': sound, 'film.mp4': '', 'picture.jpg': '', 'moving.gif': '' }
  stock = await startStock({ files, key: 'jamendo-key', trackSeconds: 12 })
  generation = await startGeneration({ folder: join(folder, 'server'), lacks: ['upscale-x2', 'foley'] })
  llm = await startLlm([
    (request) => {
      const text = sampleAnswer(ADVERT, request as Parameters<typeof sampleAnswer>[1])
      if (text?.includes('"logline"')) {
        const music = { present: true, mood: 'a calm piano', intensity: 'high' }
        return { text: JSON.stringify({ ...JSON.parse(text), music }) }
      }
      return text === null ? undefined : { text }
    },
  ])
  app = await startApp({
    devPage: 'runs',
    ...foldersIn(folder),
    env: {
      ...VOICE_ENV,
      ...stock.env,
      JAMENDO_CLIENT_ID: 'jamendo-key',
      QWEN_BASE_URL: llm.url,
      COMFYUI_HOME: join(folder, 'server'),
      COMFYUI_PORT: new URL(generation.url).port,
    },
  })
  await app.page.evaluate(
    (brief) => localStorage.setItem('videoeditor_auto_brief', JSON.stringify(brief)),
    // Its clips have no sound of their own.
    { ...ADVERT.brief, engineId: 'hunyuan-1.5-local' },
  )
})
afterAll(async () => {
  await app?.stop()
  await closeServers()
})

function savedFilm(): TimelineFile {
  const [project] = readdirSync(projectsRoot)
  return JSON.parse(readFileSync(join(projectsRoot, project!, 'timeline/timeline_v1.json'), 'utf8'))
}

test('music fills a film that asks for some, from its beginning again where it is too short', async () => {
  const { page } = app
  await click(page, 'nav[aria-label="Bereiche"] ::-p-text(KI-Chat)')
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await click(page, 'textarea[aria-label="Prompt"]')
  await page.keyboard.type(ADVERT.brief.prompt)
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/In der Timeline: „Rossi gegen Dienstag“', {
    timeout: 3 * PATIENCE,
  })
  const { tracks } = savedFilm()
  const music = tracks.find(({ name }) => name === 'Musik')!
  const length = tracks.flatMap(({ type, clips }) => (type === 'video' ? clips : [])).at(-1)!
  expect(music.clips.map(({ start, inPoint }) => [start, inPoint])).toEqual([
    [0, 0],
    [12, 0],
    [24, 0],
  ])
  // It lies under the voice.
  for (const { props } of music.clips) expect(props!.volume).toBeCloseTo(32, -1)
  expect(music.clips.at(-1)!.start + music.clips.at(-1)!.duration).toBeCloseTo(
    length.start + length.duration,
    1,
  )
  expect(new Set(music.clips.map(({ mediaId }) => mediaId)).size).toBe(1)
  expect(stock.searches).toEqual(['/jamendo/v3.0/tracks/?piano 1'])
  await page.waitForSelector(
    'button[title^="„piano 1 - Ada“, von Ada, https://creativecommons"]::-p-text(Quellen kopieren)',
  )
  await click(page, 'text/Clips werden erzeugt')
  await page.waitForSelector('text/Musik: „piano 1“ (piano) liegt unter dem Video.')
})
