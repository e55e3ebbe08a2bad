import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { TimelineFile } from '@/common/project'
import type { AutoVideoManifest } from '@/making/auto'
import { startGeneration } from '@/platform/standins/generation'
import { type ScriptedAnswer, type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { ADVERT, sampleAnswer } from '@/platform/standins/llm/samples'
import { startWeb } from '@/platform/standins/web'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, foldersIn, prepareChain, testFolder, VOICE_ENV } from './helpers'

const folder = testFolder('advanced-film')
const { projectsRoot } = foldersIn(folder)
let llm: ScriptedLlm
let generation: Awaited<ReturnType<typeof startGeneration>>
let web: Awaited<ReturnType<typeof startWeb>>
let app: RunningApp

/** What the assistant does next. */
let rework: ScriptedAnswer[] = []

/** Of pictures, the model finds nothing wrong. */
const SEEN = { text: false, product_visible: true }

const closeServers = () => Promise.all([llm?.close(), generation?.close(), web?.close()])
prepareChain(async () => {
  await closeServers()
  web = await startWeb()
  generation = await startGeneration({ folder: join(folder, 'server'), lacks: ['upscale-x2', 'foley'] })
  llm = await startLlm(
    [
      (request) => {
        if (JSON.stringify(request.messages).includes('Look carefully at picture 1'))
          return { text: JSON.stringify(SEEN) }
        if (rework.length > 0) return rework.shift()
        const text = sampleAnswer(ADVERT, request as Parameters<typeof sampleAnswer>[1])
        return text === null ? undefined : { text }
      },
    ],
    { installed: ['eye'] },
  )
  app = await startApp({
    devPage: 'runs',
    ...foldersIn(folder),
    env: {
      ...VOICE_ENV,
      ...web.env,
      QWEN_BASE_URL: llm.url,
      OLLAMA_BASE_URL: llm.url,
      VISION_MODEL: 'eye',
      VISION_DEEP_MODEL: 'eye',
      COMFYUI_HOME: join(folder, 'server'),
      COMFYUI_PORT: new URL(generation.url).port,
    },
  })
  await app.page.evaluate(
    (brief) => localStorage.setItem('videoeditor_auto_brief', JSON.stringify(brief)),
    ADVERT.brief,
  )
})
afterAll(async () => {
  await app?.stop()
  await closeServers()
})

const say = async (text: string) => {
  await click(app.page, 'textarea[aria-label="Prompt"]')
  await app.page.keyboard.type(text)
  await app.page.keyboard.press('Enter')
}

const projectFolder = () => join(projectsRoot, readdirSync(projectsRoot)[0]!)
function manifest(): AutoVideoManifest {
  const runs = join(projectFolder(), 'assets/media/autovideo')
  const file = readdirSync(runs).find((name) => name.endsWith('.json'))!
  return JSON.parse(readFileSync(join(runs, file), 'utf8'))
}

type Colour = readonly [red: number, green: number, blue: number]

/** The colours of a picture or of a clip's first frame, on a grid. */
function coloursOf(path: string, size = 96): Colour[] {
  const grid = `scale=${size}:${size}:flags=neighbor`
  const bytes = ffmpeg('-i', path, '-vf', grid, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
  return Array.from({ length: size * size }, (_, at) => [...bytes.subarray(at * 3, at * 3 + 3)] as never)
}
const isLike = (one: Colour, other: Colour) => one.every((part, at) => Math.abs(part - other[at]!) < 12)

/** Pictures that a model was asked for, without the frames of clips. */
const drawn = () =>
  generation.seen.graphs.filter((graph) =>
    Object.values(graph).some(({ class_type }) => class_type === 'SaveImage'),
  )

test('an advanced film shows everybody as their sheet has them', async () => {
  const { page } = app
  await click(page, 'nav[aria-label="Bereiche"] ::-p-text(KI-Chat)')
  await click(page, 'button[aria-label="Art des Chats"]')
  await click(page, '[role=menuitemradio][data-label="Advanced AI"]')
  await say(ADVERT.brief.prompt)
  for (const step of ['Schritt 1 von 2', 'Schritt 2 von 2'])
    await click(
      page,
      `::-p-xpath(//section[contains(@aria-label, "${step}")]//button[.="Freigeben" and not(@disabled)])`,
    )
  await page.waitForSelector('text/In der Timeline: „Rossi gegen Dienstag“ — 6 Clips')

  const { references, assets, storyboard } = manifest()
  const mia = references.packs.mia!
  // Two faces and four whole figures, cut out of one sheet.
  const figures = ['faceFront', 'face34', 'bodyFront', 'master', 'bodyProfile', 'bodyBack']
  expect(Object.keys(mia).sort()).toEqual([...figures, 'sheet'].sort())
  const [middle] = coloursOf(mia.master!.path, 1) as [Colour]
  for (const view of figures)
    expect(coloursOf(mia[view]!.path).filter((colour) => isLike(colour, middle)).length).toBeGreaterThan(3000)
  const shots = storyboard!.scenes.flatMap((scene) => scene.shots)
  const withMia = shots.filter(({ entityIds }) => entityIds.includes('mia'))
  expect(withMia.length).toBeGreaterThan(2)
  for (const { id } of withMia)
    expect(
      coloursOf(assets.shots[id]!.path).some((colour) => isLike(colour, middle)),
      id,
    ).toBe(true)

  const film: TimelineFile = JSON.parse(
    readFileSync(join(projectFolder(), 'timeline/timeline_v1.json'), 'utf8'),
  )
  // Sheets and start pictures are no media of the project.
  expect(film.media).toHaveLength(6)
})

test('a clip that is made again needs no new pictures', async () => {
  const { page } = app
  const before = drawn().length
  const clips = generation.seen.graphs.length - before
  const note = 'Sie soll lachen'
  rework = [
    { calls: [{ name: 'rework_auto_clip', arguments: { clipNumber: 1, note } }] },
    { text: 'Ist neu.' },
  ]
  await click(page, 'button[aria-label="Art des Chats"]')
  await click(page, '[role=menuitemradio][data-label="Auto Edit"]')
  await say(`Mach Clip 1 neu: ${note}`)
  await page.waitForSelector('text/Ist neu.')
  expect(drawn()).toHaveLength(before)
  expect(generation.seen.graphs.length - before).toBe(clips + 1)
})
