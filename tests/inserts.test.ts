/*
 * Searches pictures and videos for inserts in a running app, with local servers in place of the
 * web, the video site and the model. Each test hands its slots to the page's `lookups` and reads
 * back the chosen media, the decision and the log. The scripted model judges by colour alone, so
 * the colours given to the photos fix which one must win. The last test uses `held` to keep the
 * model from answering while the search is stopped.
 */
import { expect, test } from 'vitest'
import { type ScriptedLlm, type Sight, seeing, startLlm } from '@/platform/standins/llm'
import { frameNumber, startVideoSite } from '@/platform/standins/videosite'
import { startWeb } from '@/platform/standins/web'
import { type RunningApp, startApp } from './app'
import { foldersIn, prepareTests, testFolder } from './helpers'
import '@/ui/app/lookups.dev'

const GREEN = '#20a040'
/**
 * GREEN is 32, 160, 64: 160 is above 32 + 60 and above 64 + 40. Grey fails, as its levels are
 * equal.
 */
const isGreen = ({ colour: [red, green, blue] }: Sight) => green > red + 60 && green > blue + 40
const brightness = ({ colour }: Sight) => colour.reduce((sum, level) => sum + level, 0) / 3

/** By their titles the first ones fit as well as the green ones. */
const photosOf = (subject: string, colours: readonly string[]) =>
  colours.map((colour, at) => ({ title: `${subject} ${'abcdefgh'[at]}`, colour }))

const folder = testFolder('inserts')
let web: Awaited<ReturnType<typeof startWeb>>
let site: Awaited<ReturnType<typeof startVideoSite>>
let llm: ScriptedLlm
let app: RunningApp
let projectPath: string

prepareTests(async () => {
  ;[web, site, llm] = await Promise.all([
    startWeb({
      photos: [
        ...photosOf('silence', [GREEN, GREEN]),
        ...photosOf('harbour', ['#c03030', '#3050c0', '#c0a030', '#808080', GREEN, '#a040a0']),
        { title: 'meadow a', colour: GREEN, logo: [0.2, 0.2, 0.6, 0.6] },
        { title: 'meadow b', colour: GREEN, logo: [0.02, 0.04, 0.1, 0.1] },
      ],
    }),
    startVideoSite(),
    startLlm([
      ({ messages }) =>
        String(messages.at(-1)?.content).includes('Search phrases: silence')
          ? { text: '', until: held }
          : undefined,
      seeing((seen, prompt) => {
        // Pictures have to be green, but the video only has to be bright at the right moment.
        const isWanted = prompt.includes('Lissabon') ? brightness(seen) > 100 : isGreen(seen)
        return { shows: isWanted ? 'what was meant' : 'something else', fit: isWanted ? 9 : 1 }
      }),
    ]),
  ])
  // Both servers set this variable, and of two spreads the later one would win. So the values are
  // joined and put in last.
  const network = [web.env.ZQ_OWN_NETWORK, site.env.ZQ_OWN_NETWORK].join(',')
  const env = { ...web.env, ...site.env, ZQ_OWN_NETWORK: network, OLLAMA_BASE_URL: llm.url }
  app = await startApp({ devPage: 'lookups', ...foldersIn(folder), env })
  await app.page.waitForFunction('globalThis.lookups')
  const created = await app.page.evaluate(() => desktopApi!.projectAPI.create('Einblendungen', {}))
  projectPath = (created as { projectPath: string }).projectPath
})

type Slots = Parameters<typeof lookups.findForSlots>[0]
/** Holds the answers of the model until a test has seen what happens meanwhile. */
let held: Promise<unknown> | undefined

const find = (slots: Slots, run: string) =>
  app.page.evaluate((...asked) => lookups.findForSlots(...asked), slots, projectPath, run)

const picture = { want: 'picture', seconds: 3, sentence: 'The boats wait in the harbour.' }

test('the right picture is found by looking at it, however far behind it stands', async () => {
  const [first, second] = await find(
    [
      { ...picture, query: 'harbour' },
      { ...picture, query: 'harbour' },
    ],
    'one',
  )
  const all = [first!, second!]
  // Green is the fifth of the six harbour colours, hence the letter e, and alone gets a fit of 9.
  for (const { media, decision } of all) {
    expect(decision).toMatchObject({ title: 'harbour e', fit: 9, source: 'Web-Bild' })
    expect(media).toMatchObject({ type: 'image', width: 1200, height: 800, attribution: expect.any(String) })
  }
  // There is only one of them: whoever comes second has looked at all others before.
  const again = all.filter(({ log }) => log.includes('schon in einer anderen Einblendung'))
  // Which of the two slots comes second isn't fixed, so both logs are searched.
  expect(again).toHaveLength(1)
  expect(again[0]!.decision).toMatchObject({ twice: true })
  expect(new Set((again[0]!.decision.looked as { title: string }[]).map(({ title }) => title)).size).toBe(6)
})

test('a watermark is cropped away, or the picture isn’t taken', async () => {
  // Both meadows are equally green, so only the logo decides: a large one in the middle against a
  // small one near the corner.
  const [pick] = await find([{ ...picture, query: 'meadow', aspect: 1 }], 'two')
  expect(pick!.decision).toMatchObject({ title: 'meadow b' })
  expect(pick!.media!.marks).toHaveLength(1)
  expect(pick!.decision.tried).toEqual([
    expect.objectContaining({ title: 'meadow a', error: 'watermark that cannot be cropped out' }),
    expect.objectContaining({ title: 'meadow b', taken: true }),
  ])
})

test('of a video the moment is taken that shows the thing', async () => {
  const [pick] = await find([{ query: 'Hafen Lissabon', want: 'video', seconds: 3 }], 'three')
  const { media, log } = pick!
  expect(log).toContain('gesehen')
  expect(media).toMatchObject({
    type: 'video',
    webSource: 'YouTube',
    sourceUrl: expect.stringContaining('harbour00001'),
  })
  const { startS } = media!.section!
  // The frame 1 s into the clip carries its number in the whole video, at 25 a second. If the
  // section starts at 40 s, that is frame 1025, and 1025 / 25 - 40 - 1 = 0.
  expect(Math.abs((await frameNumber(media!.path!, 1)) / 25 - startS - 1)).toBeLessThan(0.1)
})

test('whoever stops a search waits for nobody, and the model stops thinking', async () => {
  // Never settles, and has to be set before the search asks its question.
  held = new Promise(() => {})
  // Caught at once, so that the rejection is a text to compare and not an unhandled error while
  // the test waits.
  const search = find([{ ...picture, query: 'silence' }], 'four').catch((error: Error) => error.message)
  const question = () =>
    llm.requests.find(({ body }) => JSON.stringify(body ?? '').includes('phrases: silence'))
  // Stopping counts only once the question has reached the model.
  await expect.poll(question).toBeTruthy()
  const asked = Date.now()
  await app.page.evaluate(() => lookups.stop())
  expect(await search).toMatch(/abort/i)
  expect(Date.now() - asked).toBeLessThan(3000)
  await expect.poll(() => question()!.end).toBe('given up')
})
