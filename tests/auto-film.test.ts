import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { TimelineFile } from '@/common/project'
import { startGeneration } from '@/platform/standins/generation'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { ADVERT, sampleAnswer } from '@/platform/standins/llm/samples'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, prepareChain, testFolder, VOICE_ENV } from './helpers'

const folder = testFolder('auto-film')
const { projectsRoot } = foldersIn(folder)
let llm: ScriptedLlm
let generation: Awaited<ReturnType<typeof startGeneration>>
let app: RunningApp

async function start() {
  app = await startApp({
    devPage: 'runs',
    ...foldersIn(folder),
    env: {
      ...VOICE_ENV,
      QWEN_BASE_URL: llm.url,
      COMFYUI_HOME: join(folder, 'server'),
      COMFYUI_PORT: new URL(generation.url).port,
    },
  })
  return app
}

const closeServers = () => Promise.all([llm?.close(), generation?.close()])
prepareChain(async () => {
  await closeServers()
  generation = await startGeneration({ folder: join(folder, 'server'), lacks: ['upscale-x2', 'foley'] })
  llm = await startLlm([
    (request) => {
      const text = sampleAnswer(ADVERT, request as Parameters<typeof sampleAnswer>[1])
      return text === null ? undefined : { text }
    },
  ])
  await start()
  await app.page.evaluate(
    (brief) => localStorage.setItem('videoeditor_auto_brief', JSON.stringify(brief)),
    ADVERT.brief,
  )
})
afterAll(async () => {
  await app?.stop()
  await closeServers()
})

const section = (name: string) => `nav[aria-label="Bereiche"] ::-p-text(${name})`
const field = 'textarea[aria-label="Prompt"]'
const say = async (text: string) => {
  await click(app.page, field)
  await app.page.keyboard.type(text)
  await app.page.keyboard.press('Enter')
}

/** The only project's film, as it lies on the disk. */
function savedFilm(): TimelineFile {
  const [project] = readdirSync(projectsRoot)
  return JSON.parse(readFileSync(join(projectsRoot, project!, 'timeline/timeline_v1.json'), 'utf8'))
}
const clipsOf = ({ tracks }: TimelineFile) =>
  tracks.flatMap(({ clips, type }) => (type === 'video' ? clips : []))

/** The seeds of all clips that were asked for; those that are only enlarged have none. */
const seeds = () =>
  generation.seen.graphs.flatMap((graph) => {
    const nodes = Object.values(graph).map(({ inputs }) => inputs.seed ?? inputs.noise_seed)
    return nodes.find((seed) => typeof seed === 'number') ?? []
  })

test('one sentence on the home page becomes a film on the timeline; a clip that stands still is made again', async () => {
  const { page } = app
  generation.troubles.push({ takesMs: 0 }, 'stands')
  await click(page, section('KI-Chat'))
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(ADVERT.brief.prompt)
  await page.waitForSelector('text/In der Timeline: „Rossi gegen Dienstag“ — 6 Clips')
  const film = savedFilm()
  const clips = clipsOf(film)
  for (const [index, { start }] of clips.slice(1).entries())
    expect(start).toBeCloseTo(clips[index]!.start + clips[index]!.duration)
  // Ordered were 20 s, and the words ask for some more.
  expect(clips.at(-1)!.start).toBeGreaterThan(20)
  expect(film.media).toHaveLength(6)
  expect(seeds()).toHaveLength(7)
  expect(new Set(seeds()).size).toBe(7)
  await click(page, 'button ::-p-text(Clips werden erzeugt)')
  await page.waitForSelector('text/s lang still (ab Bild')
})

test('killed in the middle of its clips, a run goes on with the one it was at, and asks nothing again', async () => {
  generation.troubles.push({ takesMs: 0 }, { takesMs: 0 }, { takesMs: 8000 })
  await click(app.page, 'button ::-p-text(Neuer Chat)')
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(ADVERT.brief.prompt)
  const before = seeds().length
  await expect.poll(() => seeds().length).toBe(before + 3)
  const ended = new Promise((resolve) => app.host.once('exit', resolve))
  app.host.kill('SIGKILL')
  await ended
  await app.stop().catch(() => {})
  await start()
  const { page } = app
  await click(page, section('KI-Chat'))
  await say('/continue')
  await page.waitForSelector('text/Lauf fortsetzen (2 von 6 Clips fertig) …')
  await page.waitForSelector('text/In der Timeline: „Rossi gegen Dienstag“ — 6 Clips')
  // The interrupted one once more, and the three after it.
  expect(seeds()).toHaveLength(before + 3 + 4)
  expect(await page.$$('text/Kostenlos — läuft ohne Rückfrage.')).toHaveLength(1)
})

test('stopped, a run leaves no clip on the card of the server', async () => {
  generation.troubles.push({ takesMs: 600_000 })
  const before = seeds().length
  await click(app.page, 'button ::-p-text(Neuer Chat)')
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(ADVERT.brief.prompt)
  await expect.poll(() => seeds().length).toBe(before + 1)
  await click(app.page, 'button ::-p-text(Stoppen)')
  await app.page.waitForSelector('text/Abgebrochen')
  await expect.poll(() => generation.seen.interrupts).toBe(1)
  expect(seeds()).toHaveLength(before + 1)
})
