import { expect, test } from 'vitest'
import type { ScriptedAnswer } from '@/platform/standins/llm'
import { ADVERT } from '@/platform/standins/llm/samples'
import { startWeb } from '@/platform/standins/web'
import type { RunningApp } from './app'
import { say, startChat } from './chat'
import { type Studio, savedFilm, savedRun, startStudio, untilFilm } from './films'
import { click, ffmpeg, prepareChain, testFolder } from './helpers'

const folder = testFolder('advanced-film')
let studio: Studio
let app: RunningApp

/** What the assistant does next. */
let rework: ScriptedAnswer[] = []

/** Of pictures, the model finds nothing wrong. */
const SEEN = { text: false, product_visible: true }

prepareChain(async () => {
  const web = await startWeb()
  studio = await startStudio(folder, ADVERT, {
    installed: ['eye'],
    // The picture check is recognised by its wording and must come first, or it could use up an
    // entry of `rework`. A request without tools leaves the list alone, too.
    answer: ({ messages, tools }) =>
      JSON.stringify(messages).includes('Look carefully at picture 1')
        ? { text: JSON.stringify(SEEN) }
        : tools && rework.shift(),
  })
  const eyes = { OLLAMA_BASE_URL: studio.llm.url, VISION_MODEL: 'eye', VISION_DEEP_MODEL: 'eye' }
  const env = { ...studio.env, ...web.env, ...eyes }
  app = await startChat(folder, env, { videoeditor_auto_brief: ADVERT.brief })
})

type Colour = readonly [red: number, green: number, blue: number]

/** The colours of a picture or of a clip's first frame, on a grid. */
function coloursOf(path: string, size = 96): Colour[] {
  // Neighbour scaling takes over existing pixels instead of blending them, so no colours arise
  // that the picture does not have.
  const grid = `scale=${size}:${size}:flags=neighbor`
  const bytes = ffmpeg('-i', path, '-vf', grid, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
  // Raw rgb24 has three bytes a pixel and no header. With a size of 96, pixel 97 is the second of
  // the second row and takes bytes 291 to 293.
  return Array.from({ length: size * size }, (_, at) => [...bytes.subarray(at * 3, at * 3 + 3)] as never)
}
/**
 * Every channel has to be less than 12 away: 100 and 111 are alike, 100 and 112 are not.
 */
const isLike = (one: Colour, other: Colour) => one.every((part, at) => Math.abs(part - other[at]!) < 12)

/** Pictures that a model was asked for, without the frames of clips. */
const drawn = () =>
  studio.generation.seen.graphs.filter((graph) =>
    Object.values(graph).some(({ class_type }) => class_type === 'SaveImage'),
  )

test('an advanced film shows everybody as their sheet has them', async () => {
  const { page } = app
  await click(page, 'button[aria-label="Art des Chats"]')
  await click(page, '[role=menuitemradio][data-label="Advanced AI"]')
  await say(app, ADVERT.brief.prompt)
  for (const step of ['Schritt 1 von 2', 'Schritt 2 von 2'])
    await click(
      page,
      `::-p-xpath(//section[contains(@aria-label, "${step}")]//button[.="Freigeben" and not(@disabled)])`,
    )
  await untilFilm(app)

  const { references, assets, storyboard } = savedRun(folder)
  const mia = references.packs.mia!
  // Two faces and four whole figures, cut out of one sheet.
  const figures = ['faceFront', 'face34', 'bodyFront', 'master', 'bodyProfile', 'bodyBack']
  expect(Object.keys(mia).sort()).toEqual([...figures, 'sheet'].sort())
  // Scaled to 1 by 1, the whole figure is reduced to a single pixel, whose colour then stands for
  // her.
  const [middle] = coloursOf(mia.master!.path, 1) as [Colour]
  // The grid has 96 × 96 = 9216 pixels, so about a third of each view must have her colour.
  for (const view of figures)
    expect(coloursOf(mia[view]!.path).filter((colour) => isLike(colour, middle)).length).toBeGreaterThan(3000)
  const shots = storyboard!.scenes.flatMap((scene) => scene.shots)
  const withMia = shots.filter(({ entityIds }) => entityIds.includes('mia'))
  // Without this, the loop below would pass with no shots at all.
  expect(withMia.length).toBeGreaterThan(2)
  for (const { id } of withMia)
    expect(
      coloursOf(assets.shots[id]!.path).some((colour) => isLike(colour, middle)),
      id,
    ).toBe(true)

  // Sheets and start pictures are no media of the project.
  expect(savedFilm(folder).media).toHaveLength(6)
})

test('a clip that is made again needs no new pictures', async () => {
  const { page } = app
  const before = drawn().length
  // Graphs that save no picture count as clips. Both numbers must be taken before the request goes
  // out.
  const clips = studio.generation.seen.graphs.length - before
  const note = 'Sie soll lachen'
  studio.llm.add({ reads: note, text: '{"want": "clip", "clip": 1}' })
  // The first entry makes the tool call, the second is the closing answer that the test waits for
  // before it counts.
  rework = [
    { calls: [{ name: 'rework_auto_clip', arguments: { clipNumber: 1, note } }] },
    { text: 'Ist neu.' },
  ]
  await click(page, 'button[aria-label="Art des Chats"]')
  await click(page, '[role=menuitemradio][data-label="Auto Edit"]')
  await say(app, `Mach Clip 1 neu: ${note}`)
  await page.waitForSelector('text/Ist neu.')
  expect(drawn()).toHaveLength(before)
  // `before` still holds for the pictures, as the line above has checked. With 8 pictures and 6
  // clips, 15 graphs are expected now: 15 - 8 = 7.
  expect(studio.generation.seen.graphs.length - before).toBe(clips + 1)
})
