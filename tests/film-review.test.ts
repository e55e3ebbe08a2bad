import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { ADVERT } from '@/platform/standins/llm/samples'
import type { RunningApp } from './app'
import { say, startChat } from './chat'
import { type Studio, spokenIn, startStudio, untilFilm } from './films'
import { click, foldersIn, prepareChain, testFolder } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('film-review')
/**
 * The same folder in which spokenIn finds its log, so the lists written here and the lines read
 * back belong to one set of voices.
 */
const voices = join(foldersIn(folder).userData, 'voices/models')
let studio: Studio
let app: RunningApp

const ROOM = {
  room: { width: 5, depth: 6, height: 2.6 },
  objects: [{ id: 'tisch', name: 'Tisch', shape: 'table', size: [1.6, 0.8, 0.9], pos: [0, 3.5] }],
  people: [{ id: 'mia', pos: [0.2, 2.5], facing: 0 }],
}

/**
 * Serves both as the scripted answer and as the text later expected on the card and in the voice
 * log.
 */
const BETTER = 'Schmecken deine Nudeln nach nichts?'
const REWRITTEN = { lines: [{ id: 'sc1_l1', speaker: 'narrator', kind: 'line', text: BETTER }] }

prepareChain(async () => {
  studio = await startStudio(folder, ADVERT, {
    // Returning nothing hands the request on to the sample script, so just the room and the
    // rewritten sentence are answered here.
    answer({ messages }) {
      const question = String(messages.at(-1)?.content)
      if (question.includes('rough 3D blockout')) return { text: JSON.stringify(ROOM) }
      // The note must match, letter for letter, what the second test types into the sentence's
      // field; otherwise the rewrite is never returned.
      if (question.includes('"userNote": "ohne Papier"')) return { text: JSON.stringify(REWRITTEN) }
    },
  })
  const env = {
    ...studio.env,
    OLLAMA_BASE_URL: studio.llm.url,
    ZQ_BLOCKOUT_BLENDER: resolve('platform/standins/blockout/blender.py'),
  }
  mkdirSync(voices, { recursive: true })
  writeFileSync(join(voices, 'installed.json'), '["chatterbox", "piper"]')
  // An upright advert would speak by itself, clip by clip.
  app = await startChat(folder, env, { videoeditor_auto_brief: { ...ADVERT.brief, ratioId: '16:9' } })
})

async function order(chatType: string) {
  const { page } = app
  await click(page, 'button[aria-label="Art des Chats"]')
  await click(page, `[role=menuitemradio][data-label="${chatType}"]`)
  await say(app, ADVERT.brief.prompt)
}

const FORM = 'section[aria-label="Auto-Video"]'
const SHEETS = 'Schritt 1 von 2'
const SCRIPT = 'Schritt 2 von 2'
/**
 * The round tells a redone card from the one before it: after a remake, a selector for round 1
 * cannot match the card of round 2. The path is appended to the section, so it searches inside
 * that card alone; left empty, it selects the card itself.
 */
const inCard = (stage: string, round: number, path = '') =>
  `::-p-xpath(//section[starts-with(@aria-label, "${stage}") and .//span="Runde ${round}"]${path})`
/** Shortly after a card has come, its buttons take no click. */
const press = (stage: string, round: number, text: string) =>
  click(app.page, inCard(stage, round, `//button[.="${text}" and not(@disabled)]`))

test('while the user looks at what a film will show, another one is made', async () => {
  const { page } = app
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await click(page, `${FORM} button[aria-haspopup=dialog]`)
  await click(page, '[role=listbox][aria-label="Stile"] [data-style=noir]')
  await click(page, `${FORM} button[aria-label="Stimme"]`)
  await click(page, '[role=menuitemradio][data-label^="Thorsten"]')
  await order('Advanced AI')
  await page.waitForSelector(inCard(SHEETS, 1), { timeout: 3 * PATIENCE })
  const form = (expanded: boolean) => `section[aria-label="Auto-Video"] > [aria-expanded=${expanded}]`
  await click(page, 'button ::-p-text(Neuer Chat)')
  await click(page, 'button[role=switch][aria-checked=false] ::-p-text(KI-Videos)')
  await page.waitForSelector(form(true))
  // What waits for the user's word needs the room of the next film's settings.
  await click(page, 'button[title="Alle Chats"]')
  await click(page, 'li button[title^="/"]')
  await page.waitForSelector(form(false))
  // What was begun for the next film is still there.
  await click(page, 'button ::-p-text(Neuer Chat)')
  await page.waitForSelector('button[role=switch][aria-checked=true] ::-p-text(KI-Videos)')
  await order('Auto Edit')
  await untilFilm(app)
})

/**
 * Switches between the two chats, so a second call leads back to where the first began. The wait
 * for aria-current matters: until the list marks the open chat, the :not() would match that one
 * too.
 */
async function lookAtOtherFilm() {
  const { page } = app
  await click(page, 'button[title="Alle Chats"]')
  await page.waitForSelector('li button[aria-current]')
  await click(page, 'li button[title^="/"]:not([aria-current])')
}

test('another voice costs one request for a voice and no picture, another sentence one recording', async () => {
  const { page } = app
  await lookAtOtherFilm()
  // Both films have left lines and graphs behind by now, so everything below is counted from these
  // two numbers.
  const [said, drawn] = [spokenIn(folder).length, studio.generation.seen.graphs.length]
  await click(page, 'button[title="Im Fenster ansehen, markieren oder löschen"] ::-p-text(Mia)')
  const large = '[role=dialog][aria-label="Zwischenstand ansehen"]'
  await page.waitForSelector(`${large} img`)
  // A stray Space takes nothing out of the film.
  await page.waitForSelector(`${large} button[title^="Weiter"]:focus`)
  await click(page, `${large} button ::-p-text(Markieren)`)
  // Keys go to whatever has the focus, so this relies on the press on "Markieren" having put it
  // into the note's field.
  await page.keyboard.type('Stimme tiefer')
  await page.keyboard.press('Escape')
  // What was marked is still there after a look at another chat.
  await lookAtOtherFilm()
  // Until the card is gone the other chat is not yet shown, and the next switch could start from
  // the wrong one.
  await page.waitForSelector(inCard(SHEETS, 1), { hidden: true })
  await lookAtOtherFilm()
  await press(SHEETS, 1, 'Markierte neu machen (1)')
  await page.waitForSelector(inCard(SHEETS, 2))
  expect(spokenIn(folder)).toHaveLength(said + 1)
  await press(SHEETS, 2, 'Freigeben')

  const sentence = inCard(SCRIPT, 1, '//article[@aria-label="Szene 1 · Küche — Satz 1"]')
  await page.waitForSelector(sentence)
  // Found by its text or by aria-pressed, so the button is matched even when its label changes
  // with its state.
  await click(page, inCard(SCRIPT, 1, '//article[1]//button[.="Markieren" or @aria-pressed]'))
  await click(page, inCard(SCRIPT, 1, '//article[1]//input'))
  await page.keyboard.type('ohne Papier')
  await press(SCRIPT, 1, 'Markierte neu machen (1)')
  await page.waitForSelector(inCard(SCRIPT, 2, `//article[.//span="neu"]//p[contains(., "${BETTER}")]`))
  // Skips the older lines and the one for the new voice. With said = 7, index 7 is the voice and
  // index 8 must be the new sentence, with nothing after it.
  expect(spokenIn(folder).slice(said + 1)).toEqual([BETTER])
  expect(studio.generation.seen.graphs).toHaveLength(drawn)
  // Space is for what plays, and for the next one as well.
  await click(page, inCard(SCRIPT, 2, '//article[.//video]//button[.="Groß ansehen"]'))
  // Throws while no video in the dialog has the focus; expect.poll below takes that as a reason to
  // try again.
  const focused = () => page.$eval(`${large} video:focus`, (video) => (video as HTMLVideoElement).src)
  const first = await focused()
  await page.keyboard.press('ArrowRight')
  await expect.poll(focused).not.toBe(first)
  await page.keyboard.press('Escape')
  await press(SCRIPT, 2, 'Freigeben')
  await untilFilm(app)

  // What was chosen and released is in what the services were asked for.
  const { graphs, uploads } = studio.generation.seen
  // Only graphs sent since the count above. As text, each can be searched for a file name at
  // whatever depth it stands.
  const asked = graphs.slice(drawn).map((graph) => JSON.stringify(graph))
  const sketches = uploads.filter((name) => name.startsWith('zq_layout'))
  // Without this, the loop would pass with no sketch at all. Each sketch must then occur in one
  // graph, neither unused nor shared.
  expect(sketches.length).toBeGreaterThan(0)
  for (const sketch of sketches) expect(asked.filter((graph) => graph.includes(sketch))).toHaveLength(1)
  // The script refines the look that was chosen; all pictures follow it.
  expect(JSON.stringify(studio.llm.requests)).toContain('black and white crime film')
  expect(readFileSync(join(voices, 'speakers.txt'), 'utf8')).toContain('thorsten')
})
