/*
 * Kills the application while a voice is reading the lines of a film, starts it again on the same
 * folder and lets it continue. What the saved run held after the crash is compared with what is
 * spoken later and with the finished run, and the saved timeline shows whether voice and captions
 * fit together.
 */
import { expect, test } from 'vitest'
import { ZEBRA } from '@/platform/standins/llm/samples'
import type { RunningApp } from './app'
import { say, startChat } from './chat'
import { type Studio, savedFilm, savedRun, spokenIn, startStudio, untilFilm } from './films'
import { click, prepareTests, testFolder } from './helpers'

const folder = testFolder('auto-speech')
let studio: Studio
let app: RunningApp

prepareTests(async () => {
  studio = await startStudio(folder, ZEBRA)
  app = await startChat(folder, studio.env, { videoeditor_auto_brief: { ...ZEBRA.brief, subtitles: true } })
})

test('a free voice reads the film; killed in the middle, it goes on with the line it was at', async () => {
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(app, ZEBRA.brief.prompt)
  // Six lines have been asked for by then, yet the run may not have saved the latest of them,
  // hence the lower bound of four below.
  await expect.poll(() => spokenIn(folder).length).toBeGreaterThan(5)
  await app.crash()
  // Reads the saved run anew at each call, so it serves both right after the crash and after the
  // end.
  const recordings = () => Object.values(savedRun(folder).assets.lines).map(({ text, path }) => [text, path])
  const kept = recordings()
  expect(kept.length).toBeGreaterThanOrEqual(4)
  // Marks where the requests of the second start begin.
  const asked = spokenIn(folder).length
  app = await startChat(folder, studio.env)
  await say(app, '/continue')
  await untilFilm(app, '')
  // What was recorded is neither spoken nor paid again.
  const again = spokenIn(folder).slice(asked)
  expect(again.filter((text) => kept.some(([known]) => known === text))).toEqual([])
  // The paths are compared along with the texts, so a line recorded again into another file would
  // be noticed.
  expect(recordings()).toEqual(expect.arrayContaining(kept))

  const { tracks } = savedFilm(folder)
  const clipsOf = (track: string) => tracks.find(({ name }) => name === track)?.clips ?? []
  const captions = clipsOf('Untertitel')
  const lines = clipsOf('Sprecher')
  // A line that was spoken but not saved before the crash is counted in `again`, not in `kept`.
  // With 5 kept and 4 spoken later, the track holds 9.
  expect(lines).toHaveLength(kept.length + again.length)
  for (const { start } of lines)
    expect(captions.some((caption) => Math.abs(caption.start - start) < 0.2)).toBe(true)
  // `toContain` on a list wants an equal entry, so this piece of a sentence must be a caption of
  // its own.
  expect(captions.map(({ props }) => props!.text)).toContain('das Muster und die Bremse vergisst')
})
