/*
 * Drives the running application from a one-sentence wish to a saved film, against a studio whose
 * clip generator can be told to misbehave. What goes wrong is pushed into `troubles` before the
 * wish is sent; the outcome is read from the saved film and from the seeds of the requests. The
 * tests share one studio and, apart from the restart after the crash, one application. Requests,
 * interrupts and the stored brief therefore carry over, and the later tests count seeds from a
 * number they took themselves.
 */
import { expect, test } from 'vitest'
import { ADVERT } from '@/platform/standins/llm/samples'
import type { RunningApp } from './app'
import { say, startChat } from './chat'
import { clipsOf, type Studio, savedFilm, spokenIn, startStudio, untilFilm } from './films'
import { click, prepareChain, testFolder } from './helpers'

const folder = testFolder('auto-film')
let studio: Studio
let app: RunningApp

prepareChain(async () => {
  studio = await startStudio(folder, ADVERT)
  app = await startChat(folder, studio.env, { videoeditor_auto_brief: ADVERT.brief })
})

/** The seeds of all clips that were asked for; those that are only enlarged have none. */
const seeds = () =>
  studio.generation.seen.graphs.flatMap((graph) => {
    // A seed of 0 counts too, as `??` passes over null and undefined only. A graph without a seed
    // gives an empty list, which `flatMap` drops, so a graph adds one number at most.
    const nodes = Object.values(graph).map(({ inputs }) => inputs.seed ?? inputs.noise_seed)
    return nodes.find((seed) => typeof seed === 'number') ?? []
  })

test('one sentence on the home page becomes a film on the timeline; a clip that stands still is made again', async () => {
  const { page } = app
  studio.generation.troubles.push({ takesMs: 0 }, 'stands')
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(app, ADVERT.brief.prompt)
  await untilFilm(app)
  const film = savedFilm(folder)
  const clips = clipsOf(film)
  // `index` counts in the shortened list and so points at the clip before: at index 0, the start
  // of clip 1 is held against the end of clip 0.
  for (const [index, { start }] of clips.slice(1).entries())
    expect(start).toBeCloseTo(clips[index]!.start + clips[index]!.duration)
  // Ordered were 20 s, and the words ask for some more.
  const last = clips.at(-1)!
  expect(last.start + last.duration).toBeGreaterThan(20)
  expect(film.media).toHaveLength(6)
  expect(seeds()).toHaveLength(7)
  // A repeat with the old seed would make this set smaller than the list.
  expect(new Set(seeds()).size).toBe(7)
  await click(page, 'button ::-p-text(Clips werden erzeugt)')
  await page.waitForSelector('text/s lang still (ab Bild')
})

test('killed in the middle of its clips, a run goes on with the one it was at, and asks nothing again', async () => {
  // Two clips come at once; the third is slow, so that the crash meets it at work.
  studio.generation.troubles.push({ takesMs: 0 }, { takesMs: 0 }, { takesMs: 8000 })
  await click(app.page, 'button ::-p-text(Neuer Chat)')
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(app, ADVERT.brief.prompt)
  const before = seeds().length
  // The third request has to be out before the crash. From 7 seeds it goes to 10 here and to 14 at
  // the end.
  await expect.poll(() => seeds().length).toBe(before + 3)
  await app.crash()
  app = await startChat(folder, studio.env)
  const { page } = app
  await say(app, '/continue')
  await page.waitForSelector('text/Lauf fortsetzen (2 von 6 Clips fertig) …')
  await untilFilm(app)
  // The interrupted one once more, and the three after it.
  expect(seeds()).toHaveLength(before + 3 + 4)
  expect(await page.$$('text/Kostenlos — läuft ohne Rückfrage.')).toHaveLength(1)
})

test('when its engine fails, another one goes on behind the last finished clip', async () => {
  const { troubles } = studio.generation
  troubles.push({ takesMs: 0 }, { takesMs: 0 }, ...Array(9).fill('out of memory'))
  const order = JSON.stringify({ ...ADVERT.brief, engineId: 'hunyuan-1.5-local' })
  await app.page.evaluate((brief) => localStorage.setItem('videoeditor_auto_brief', brief), order)
  await click(app.page, 'button ::-p-text(Neuer Chat)')
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(app, ADVERT.brief.prompt)
  await app.page.waitForSelector('text/Die Grafikkarte ist voll')
  // Failures still waiting in the list would hit the other engine as well.
  troubles.length = 0
  // Counted after the failed tries, so only the four clips still open add seeds.
  const [before, asked, spoken] = [seeds().length, studio.llm.requests.length, spokenIn(folder).length]
  await click(app.page, 'button ::-p-text(weitermachen)')
  await untilFilm(app)
  expect(seeds()).toHaveLength(before + 4)
  // The script and its recordings are the same.
  expect(studio.llm.requests).toHaveLength(asked)
  expect(spokenIn(folder)).toHaveLength(spoken)
})

test('stopped, a run leaves no clip on the card of the server', async () => {
  studio.generation.troubles.push({ takesMs: 600_000 })
  const before = seeds().length
  await click(app.page, 'button ::-p-text(Neuer Chat)')
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(app, ADVERT.brief.prompt)
  // Stopping earlier would find no clip to interrupt.
  await expect.poll(() => seeds().length).toBe(before + 1)
  await click(app.page, 'button ::-p-text(Stoppen)')
  await app.page.waitForSelector('text/Abgebrochen')
  await expect.poll(() => studio.generation.seen.interrupts).toBe(1)
  expect(seeds()).toHaveLength(before + 1)
})
