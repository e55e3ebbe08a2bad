/*
 * These tests check what undo takes back when two sources change the film at the same time. In the
 * first, photos are still being imported while a clip is dragged and deleted by hand. In the
 * second, a chat request is cut off by a restart after the user has deleted a clip of an earlier
 * one. Both count or name what is left in the film after each step, so an undo that takes too much
 * or too little is noticed.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { say, section, startChat } from './chat'
import { savedFilm } from './films'
import { click, ffmpeg, prepareTests, pressKeys, startWithFilm, testFolder } from './helpers'

const folder = testFolder('meanwhile')
const PHOTOS = 60
/**
 * The names have to match those that ffmpeg writes, and its %d counts from 1.
 */
const photos = Array.from({ length: PHOTOS }, (_, at) => join(folder, `Foto ${at + 1}.png`))
let app: RunningApp

prepareTests(async () => {
  ffmpeg(
    '-f',
    'lavfi',
    '-i',
    'testsrc2=s=1920x1080:r=30',
    '-frames:v',
    `${PHOTOS}`,
    join(folder, 'Foto %d.png'),
  )
  app = await startWithFilm(folder)
})

const clips = () => app.page.$$('[data-track-type=video] [data-clip-id]')
/**
 * Clips and photos are read as one pair, so that a poll passes only when both numbers are right.
 */
const there = async () => [
  (await clips()).length,
  (await app.page.$$('[data-media-id]::-p-text(Foto)')).length,
]

test('what is cut while photos come in is a step of its own, and a drag that is given up takes none away', async () => {
  const { page } = app
  app.chooseFiles(photos)
  await click(page, 'button[title="Medien importieren"]')
  await expect.poll(async () => (await there())[1]).toBeGreaterThan(0)
  const { x, y, width, height } = (await (await clips())[0]!.boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 2 + 60, y + height / 2, { steps: 4 })
  // More photos have to arrive while the button is still down. Only then does giving up the drag
  // with Escape put them at risk.
  await expect.poll(async () => (await there())[1]).toBeGreaterThan(10)
  await page.keyboard.press('Escape')
  await page.mouse.up()
  await (await clips())[0]!.click()
  await page.keyboard.press('Delete')
  await expect.poll(there).toEqual([0, PHOTOS])
  await pressKeys(page, 'Control+KeyZ')
  await expect.poll(there).toEqual([1, PHOTOS])
  // The clip comes back where it was before the drag, so the drag that was given up left no trace.
  expect((await (await clips())[0]!.boundingBox())!.x).toBeCloseTo(x, 0)
  // The second undo takes all 60 photos at once: the import is one step, although they came in one
  // by one.
  await pressKeys(page, 'Control+KeyZ')
  await expect.poll(there).toEqual([1, 0])
  for (const _ of ['photos', 'cut']) await pressKeys(page, 'Control+Shift+KeyZ')
  await expect.poll(there).toEqual([0, PHOTOS])
})

test('after a restart “Rückgängig” takes back what an interrupted request did, and no work by hand', async () => {
  const llm = await startLlm()
  const place = join(folder, 'chat')
  const start = () => startChat(place, { QWEN_BASE_URL: llm.url }, { videoeditor_agent_review: false })
  const willAdd = (text: string, at: number) =>
    llm.add({ calls: [{ name: 'add_clip', arguments: { clip: { text, start: at, duration: 1 } } }] })
  const titles = () => savedFilm(place).tracks.flatMap(({ clips }) => clips.map(({ title }) => title))
  const clip = (title: string) => `::-p-xpath(//*[@data-clip-id and contains(., "${title}")])`
  let chat = await start()
  // The answers are queued in the order in which they are needed. This first one becomes the name
  // under which the project is opened further down.
  llm.add('Wale im Meer')
  willAdd('Eins', 0)
  llm.add('Eins steht da.')
  await say(chat, 'Mach einen Titel Eins')
  await chat.page.waitForSelector('text/Eins steht da.')
  await click(chat.page, section('Startseite'))
  await click(chat.page, '::-p-xpath(//*[@data-project][contains(., "Wale im Meer")])')
  await chat.page.waitForSelector(clip('Eins'))
  await click(chat.page, '::-p-xpath(//*[normalize-space(text())="KI-Chat"][not(ancestor::*[@hidden])])')
  willAdd('Zwei', 3)
  // This promise never resolves, so the request is still running when the app is stopped.
  llm.add({ text: 'Zwei steht da.', until: new Promise(() => {}) })
  await say(chat, 'Noch einer')
  await chat.page.waitForSelector(clip('Zwei'))
  await click(chat.page, clip('Eins'))
  await chat.page.keyboard.press('Delete')
  await chat.page.waitForSelector(clip('Eins'), { hidden: true })
  await pressKeys(chat.page, 'Control+KeyS')
  await expect.poll(titles).toEqual(['Zwei'])
  await chat.stop()
  chat = await start()
  await chat.page.waitForSelector('text/Der Lauf wurde unterbrochen.')
  await say(chat, '/undo')
  // Undo removes "Zwei", which the request added. "Eins" must not return, as it would if the film
  // were simply set back to its state before the request.
  await expect.poll(titles).toEqual([])
  await chat.stop()
})
