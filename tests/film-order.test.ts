/*
 * Drives the chat page through an order: settings are chosen, a film is made with questions asked
 * on the way, and a run started by the test shows sheets to be marked. The tests share one data
 * folder and build on each other: the second orders with the settings the first leaves behind, and
 * the third puts its files into the saved project. A restart stops the app, starts it on the same
 * folder and environment and replaces app, so a page held from before can no longer be used.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { runRegistry } from '@/making/runs'
import { ADVERT } from '@/platform/standins/llm/samples'
import type { RunningApp } from './app'
import { say, startChat } from './chat'
import { projectIn, type Studio, savedFilm, startStudio, untilFilm } from './films'
import { button, click, ffmpeg, foldersIn, prepareChain, testFolder } from './helpers'

const folder = testFolder('film-order')
let studio: Studio
let app: RunningApp

/** What the model finds open in the order. */
const OPEN = {
  topic: { open: true, question: 'Was zeigt die Werbung?', options: ['Der Morgen', 'Der Duft'] },
  text_style: { open: true, ids: ['inter', 'playfair'], sample: 'Rossi weckt dich' },
}

prepareChain(async () => {
  studio = await startStudio(folder, ADVERT, {
    // Only the request that asks what is open gets the two questions; for the others this returns
    // undefined. It goes by the wording of the first message, so a reworded prompt would stop the
    // questions from coming.
    answer: ({ messages }) =>
      String(messages[0]?.content).includes('what their request leaves open')
        ? { text: JSON.stringify(OPEN) }
        : undefined,
  })
  const library = join(foldersIn(folder).userData, 'autovideo/series')
  // The series has to be in the data folder before the app starts on it, so that it is there to be
  // chosen.
  mkdirSync(library, { recursive: true })
  const series = [{ id: 's1', title: 'Die Bäckerei', episodes: 2, people: [] }]
  writeFileSync(join(library, 'index.json'), JSON.stringify({ series }))
  app = await startChat(folder, studio.env)
})

const form = 'section[aria-label="Auto-Video"]'
/**
 * Opens the list inside the form, but looks for the entry in the whole page. It reads app at each
 * call, so it goes on working after a restart.
 */
const choose = async (list: string, entry: string) => {
  await click(app.page, `${form} button[aria-label="${list}"]`)
  await click(app.page, `[role=menuitemradio][data-label="${entry}"]`)
}

test('what was ordered last is there after a restart', async () => {
  const { page } = app
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  const slider = await page.waitForSelector('input[aria-label="Länge"]')
  const before = await slider!.boundingBox()
  await click(page, 'button[aria-label="Länge in Sekunden"]')
  // 900 s is long enough to bring up the warning, and has to come back after the restart as 15:00.
  await page.keyboard.type('900')
  await page.keyboard.press('Enter')
  await page.waitForSelector(`${form} ::-p-text(Clips. Das dauert sehr lange.)`)
  // It would slip away under the pointer.
  expect((await slider!.boundingBox())!.x).toBe(before!.x)
  await choose('Art', 'Serie')
  await choose('Serie', 'Die Bäckerei')
  await choose('Format', '9:16')
  // The selector matches only while the form is folded; until then $eval rejects and expect.poll
  // tries again.
  const folded = () => page.$eval(`${form} > button[aria-expanded=false]`, (line) => line.textContent)
  await click(page, `${form} > button`)
  await expect.poll(folded).toContain('Serie: Die Bäckerei')
  await click(page, `${form} > button`)
  // An advert is no episode, whatever was chosen before.
  await choose('Art', 'Werbung')
  await click(page, `${form} > button`)
  await expect.poll(folded).toContain('9:16')
  expect(await folded()).not.toContain('Serie')
  await app.stop()
  app = await startChat(folder, studio.env)
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
  await app.page.waitForSelector(`${form} ::-p-text(15:00)`)
  await app.page.waitForSelector(`${form} button[aria-label="Art"] ::-p-text(Werbung)`)
})

test('a film is made while it asks; the answers are in it', async () => {
  const { page } = app
  await click(page, 'button[aria-label="Länge in Sekunden"]')
  await page.keyboard.type('20')
  await page.keyboard.press('Enter')
  await click(page, `${form} button[role=switch] ::-p-text(Untertitel)`)
  await click(page, 'button[aria-label="Art des Chats"]')
  await click(page, '[role=menuitemradio][data-label="Crafting"]')
  await say(app, ADVERT.brief.prompt)
  const questions = 'section[aria-label="Fragen der KI"]'
  await page.waitForSelector(`${questions} ::-p-text(Was zeigt die Werbung?)`)
  await click(page, `${questions} [role=option] ::-p-text(Der Duft)`)
  await click(page, button('Übernehmen'))

  await click(page, `${questions} [role=option] ::-p-text(Playfair)`)
  await page.focus(`${questions} [aria-label^="Text im Bild"]`)
  // Ten presses with Shift have to end at 32 % from the top, and the caption of the saved film
  // must carry the same number as marginY.
  for (let press = 0; press < 10; press++) {
    await page.keyboard.down('Shift')
    await page.keyboard.press('ArrowUp')
    await page.keyboard.up('Shift')
  }
  await page.waitForSelector(`${questions} [aria-valuetext="50 % von links, 32 % von oben"]`)
  await click(page, button('Übernehmen'))
  await untilFilm(app)

  const caption = savedFilm(folder)
    .tracks.flatMap(({ clips }) => clips)
    .find(({ type }) => type === 'text')!
  expect(caption.props).toMatchObject({
    fontFamily: 'Playfair Display, serif',
    responsive: { anchorY: 'top', marginY: 32 },
  })
  // Answers reach the model as text in the second message; it is enough that one request names the
  // chosen topic.
  const asked = studio.llm.requests.map(({ body }) => String(body?.messages[1]?.content))
  expect(asked.some((text) => text.includes('Thema: Der Duft'))).toBe(true)
})

/** A run that shows two sheets and waits for the user's word; null while the film's own one is still ending. */
function showSheets(picture: string) {
  // Puppeteer sends this function to the page as text, so it can use its argument and the page's
  // globals but nothing from this module. waitForFunction calls it again until it returns
  // something truthy, which is how a null from startRun is waited out.
  const { runs } = globalThis as { runs?: typeof runRegistry }
  const chatId = localStorage.getItem('videoeditor_active_chat')!
  const audio = { url: picture.replace('bild.png', 'stimme.wav') }
  const items = ['Anna', 'Boot'].map((title) => ({ id: title, title, images: [{ url: picture }], audio }))
  return runs!.startRun({
    chatId,
    projectPath: picture.slice(0, picture.lastIndexOf('/')),
    // The second sheet comes once the first has been answered. The test leaves that one
    // unanswered, so the run is still open when the app stops.
    async runner({ io }) {
      await io.awaitReview({ title: 'Figuren prüfen', round: 1, items })
      await io.awaitReview({ title: 'Noch einmal', round: 2, items })
      return { outcome: 'done', error: null }
    },
  })
}

test('what a run shows is marked with a word each, and asks nothing any more after a restart', async () => {
  const { page } = app
  const picture = join(projectIn(folder), 'bild.png')
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=size=320x180', '-frames:v', '1', picture)
  // The voice has to lie beside the picture under this name, since showSheets() derives its
  // address from the picture's. A minute of sound keeps it playing through the checks below.
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=60', join(projectIn(folder), 'stimme.wav'))
  await page.waitForFunction(showSheets, {}, picture)
  const note = async (title: string, text: string) => {
    // The start page lies hidden beneath an open editor.
    await click(page, `::-p-xpath(//article[@aria-label="${title}"][not(ancestor::*[@hidden])]//input)`)
    await page.keyboard.type(text)
  }
  for (const title of ['Anna', 'Boot'])
    await click(page, `article[aria-label="${title}"] button[aria-pressed]`)
  await note('Anna', 'älter')
  // Both are marked but only Anna has a word yet, so the label counts 1 and the button stays
  // disabled; once Boot has one too, it counts 2 and can be clicked.
  const again = '::-p-xpath(//button[.="Markierte neu machen (1)"])'
  await page.waitForSelector('text/Bei jeder Markierung kurz notieren')
  expect(await page.$eval(again, (found) => (found as HTMLButtonElement).disabled)).toBe(true)
  // The editor shows the same card, and the start page what was written there.
  await click(page, '[title="Das Projekt dieses Chats im Editor öffnen"]')
  await click(page, '[role=tab][title=KI-Chat]')
  await note('Boot', 'rot')
  // Whoever listens to a voice hears neither the film nor the small player beneath.
  await click(page, 'button[aria-label^="Play ("]')
  const large =
    '::-p-xpath(//button[contains(@title, "Im großen Fenster anhören")][not(ancestor::*[@hidden])])'
  await page.$$eval('audio[controls]', (players) => players.at(-1)!.play())
  await click(page, large)
  // How many voice players are running, and whether the film is. [1, false] means that one voice
  // is heard and the film is silent; once the film is started again it must be [0, true].
  const heard = () =>
    page.$$eval('audio[controls]', (players) => [
      players.filter(({ paused }) => !paused).length,
      globalThis.__audioLevels?.playing,
    ])
  await expect.poll(heard).toEqual([1, false])
  await page.keyboard.press('Escape')
  await page.$$eval('audio[controls]', (players) => players.at(-1)!.play())
  await click(page, 'button[aria-label^="Play ("]')
  await expect.poll(heard).toEqual([0, true])
  await click(page, '[title="Zurück zum Dashboard"]')
  // Shortly after the card has come, its buttons take no click.
  await click(page, `::-p-xpath(//button[.="Markierte neu machen (2)" and not(@disabled)])`)
  await page.waitForSelector('text/2 Markierungen gesendet: Anna: älter · Boot: rot')
  await page.waitForSelector('section[aria-label="Noch einmal"] ::-p-text(Freigeben)')

  await app.stop()
  app = await startChat(folder, studio.env)
  await app.page.waitForSelector('text/Durch den Neustart der App unterbrochen')
  expect(await app.page.$(button('Freigeben'))).toBeNull()
})
