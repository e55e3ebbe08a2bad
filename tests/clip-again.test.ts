import { expect, test } from 'vitest'
import { ADVERT } from '@/platform/standins/llm/samples'
import type { RunningApp } from './app'
import { say, startChat, untilIdle } from './chat'
import { clipsOf, type Studio, savedFilm, startStudio, untilFilm } from './films'
import { prepareTests, testFolder } from './helpers'

const folder = testFolder('clip-again')
let studio: Studio
let app: RunningApp

/** The tools that the assistant calls by itself, for what is said. */
const CALLS = [
  ['Werbespot', 'generate_video', 'prompt'],
  ['Schal', 'rework_auto_clip', 'note'],
] as const

prepareTests(async () => {
  studio = await startStudio(folder, ADVERT, {
    answer({ tools, messages }) {
      if (!tools) return undefined
      const { role, content } = messages.at(-1)!
      const call = role === 'user' && CALLS.find(([said]) => String(content).includes(said))
      if (!call) return { text: 'Das ist dein Film.' }
      const [, name, field] = call
      return { calls: [{ name, arguments: { [field]: content } }] }
    },
  })
  studio.llm.add({ reads: 'Clip 3', text: '{"want": "clip", "clip": 3}' })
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

  // The second one says all that is needed: it is done though the assistant only talks.
  for (const [request, wish] of [
    ['In Clip 3 fehlt ein roter Schal, bitte noch mal', 'roter Schal'],
    ['Mach Clip 3 neu', ''],
  ] as const) {
    const before = clips()
    const made = prompts().length
    await say(app, request)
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
