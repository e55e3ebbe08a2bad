import { expect, test } from 'vitest'
import { ADVERT } from '@/platform/standins/llm/samples'
import type { RunningApp } from './app'
import { say, startChat, untilIdle } from './chat'
import { clipsOf, type Studio, savedFilm, startStudio, untilFilm } from './films'
import { prepareTests, testFolder } from './helpers'

const folder = testFolder('clip-again')
let studio: Studio
let app: RunningApp

prepareTests(async () => {
  studio = await startStudio(folder, ADVERT, {
    // The assistant only talks where it should work: the requests themselves say what they need.
    answer: ({ tools }) => (tools ? { text: 'Das ist dein Film.' } : undefined),
  })
  const kept = { videoeditor_auto_brief: ADVERT.brief, videoeditor_agent_review: false }
  app = await startChat(folder, studio.env, kept)
})

const clips = () =>
  clipsOf(savedFilm(folder)).map(({ start, duration, mediaId, path }) => ({ start, duration, mediaId, path }))

const prompts = () => studio.generation.seen.graphs.map((graph) => JSON.stringify(graph))

test('a film is made of one request, and one of its clips again, twice, while all others stay', async () => {
  const { page } = app
  await say(app, 'Dreh mir einen kurzen Werbespot über Rossi')
  await untilFilm(app)
  await untilIdle(app)

  for (const wish of ['ein roter Schal', 'ein blauer Schal']) {
    const before = clips()
    const made = prompts().length
    await say(app, `Mach Clip 3 neu: ${wish}`)
    await expect.poll(() => clips()[2]!.mediaId).not.toBe(before[2]!.mediaId)
    const after = clips()
    const { start, duration, path } = after[2]!
    expect([start, duration]).toEqual([before[2]!.start, before[2]!.duration])
    expect(path).not.toBe(before[2]!.path)
    expect(after.toSpliced(2, 1)).toEqual(before.toSpliced(2, 1))
    expect(prompts().slice(made)).toEqual([expect.stringContaining(wish)])
    await untilIdle(app)
  }

  const [first, second] = [clips(), await page.$$('button ::-p-text(Rückgängig)')]
  await second.at(-1)!.click()
  await page.waitForSelector('text/Zurückgesetzt auf den Stand')
  await expect.poll(() => clips()[2]!.mediaId).not.toBe(first[2]!.mediaId)
  expect(clips()).toHaveLength(6)
})
