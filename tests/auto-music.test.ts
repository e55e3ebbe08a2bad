import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ADVERT, sampleAnswer } from '@/platform/standins/llm/samples'
import { type StockServer, startStock } from '@/platform/standins/stock'
import type { RunningApp } from './app'
import { say, startChat } from './chat'
import { clipsOf, savedFilm, startStudio, untilFilm } from './films'
import { click, ffmpeg, prepareTests, testFolder } from './helpers'

const folder = testFolder('auto-music')
let stock: StockServer
let app: RunningApp

prepareTests(async () => {
  const sound = join(folder, 'sound.mp3')
  ffmpeg('-f', 'lavfi', '-i', 'sine=frequency=300:duration=12', sound)
  const files = { 'sound.mp3': sound, 'film.mp4': '', 'picture.jpg': '', 'moving.gif': '' }
  stock = await startStock({ files, key: 'jamendo-key', trackSeconds: 12 })
  const music = { present: true, mood: 'a calm piano', intensity: 'high' }
  // Only the answer that holds a `"logline"` is the script, so only there is `music` added; other
  // requests get undefined from here.
  const { env } = await startStudio(folder, ADVERT, {
    answer(request) {
      const text = sampleAnswer(ADVERT, request as Parameters<typeof sampleAnswer>[1])
      return text?.includes('"logline"')
        ? { text: JSON.stringify({ ...JSON.parse(text), music }) }
        : undefined
    },
  })
  // The client id has to equal the `key` that the stock server was started with.
  app = await startChat(
    folder,
    { ...env, ...stock.env, JAMENDO_CLIENT_ID: 'jamendo-key' },
    // Its clips have no sound of their own.
    { videoeditor_auto_brief: { ...ADVERT.brief, engineId: 'hunyuan-1.5-local' } },
  )
})

test('music fills a film that asks for some, from its beginning again where it is too short', async () => {
  const { page } = app
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(app, ADVERT.brief.prompt)
  await untilFilm(app, '„Rossi gegen Dienstag“')
  const film = savedFilm(folder)
  const music = film.tracks.find(({ name }) => name === 'Musik')!
  const last = clipsOf(film).at(-1)!
  const end = last.start + last.duration
  // Without a film longer than the tone, nothing would have to start again.
  expect(end).toBeGreaterThan(12)
  // A film of 21.5 s needs ceil(21.5 / 12) = 2 pieces: [0, 0] and [12, 0], both from the beginning
  // of the tone.
  expect(music.clips.map(({ start, inPoint }) => [start, inPoint])).toEqual(
    Array.from({ length: Math.ceil(end / 12) }, (_, i) => [i * 12, 0]),
  )
  // It lies under the voice.
  for (const { props } of music.clips) expect(props!.volume).toBeCloseTo(23, -1)
  // The last piece is cut where the picture ends: at 21.5 s it would last 9.5 s.
  const { start, duration } = music.clips.at(-1)!
  expect(start + duration).toBeCloseTo(end, 1)
  expect(new Set(music.clips.map(({ mediaId }) => mediaId)).size).toBe(1)
  expect(stock.searches).toEqual(['/jamendo/v3.0/tracks/?piano 1'])
  await page.waitForSelector(
    'button[title^="„piano 1 - Ada“, von Ada, https://creativecommons"]::-p-text(Quellen kopieren)',
  )
  await click(page, 'text/Clips werden erzeugt')
  await page.waitForSelector('text/Musik: „piano 1“ (piano) liegt unter dem Video.')
})
