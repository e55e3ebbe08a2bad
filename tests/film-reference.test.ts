/*
 * Orders films after a reference video or picture and checks what the writer of the script was
 * told and what the chat shows. seen() answers questions about pictures, told() finds the latest
 * text given to the writer, and analysedAt() reads when the stored analyses were made. One data
 * folder serves the tests in turn: the second needs the analysis the first has stored, and the
 * last needs the gateway started just before it. Only the first waits for a whole film; the others
 * stop their runs earlier.
 */
import { readdirSync, readFileSync, utimesSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { type ScriptedGateway, startGateway } from '@/platform/standins/gateway'
import type { ChatRequest } from '@/platform/standins/llm'
import { ADVERT } from '@/platform/standins/llm/samples'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import type { RunningApp } from './app'
import { attach, say, startChat } from './chat'
import { type Studio, startStudio, untilFilm } from './films'
import { click, ffmpeg, foldersIn, prepareChain, testFolder } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('film-reference')
const film = join(folder, 'Hafen.mp4')
let studio: Studio
let env: NodeJS.ProcessEnv
let gateway: ScriptedGateway
let app: RunningApp

const LANTERN = { name: 'brass lantern', role: 'held', usedBy: 'the old man', confidence: 0.9 }

/** What a model sees in the pictures of the film. */
function seen({ messages: [first] }: ChatRequest): object | null {
  const question = String(first?.content)
  if (!first?.images) return null
  // The kind of question is told by the JSON key that its text names in quotes; a question with
  // none of these keys gets the description of the look.
  if (question.includes('"caption"'))
    return { caption: 'An old man wearing a yellow oilskin stands in a harbour.' }
  if (question.includes('"items"')) return { items: [LANTERN] }
  if (question.includes('"content"')) return { content: 'A lighthouse in a storm.' }
  return {
    look: 'Grainy film stock',
    palette: ['rust', 'teal'],
    camera: 'handheld',
    grade: 'cold',
    negative: 'neon',
  }
}

/** How long a model looks at a picture. */
let thinksMs = 0

prepareChain(async () => {
  // Three seconds of one picture and five of another make eight seconds with a cut at 3 s. The
  // tone sounds from 1 s to 3 s, and the rest is silent.
  const scenes = 'testsrc2=s=640x360:r=25:d=3[a];mandelbrot=s=640x360:r=25,trim=duration=5[b]'
  const voice = "aevalsrc='0.5*sin(2000*t)*between(t,1,3)':s=44100:d=8"
  ffmpeg(
    '-f',
    'lavfi',
    '-i',
    voice,
    '-filter_complex',
    `${scenes};[a][b]concat`,
    '-preset',
    'ultrafast',
    ...SCREEN_COLOURS,
    film,
  )
  studio = await startStudio(folder, ADVERT, {
    answer(request) {
      const picture = seen(request)
      // thinksMs is read at each request, so a test can slow the model down while the app is
      // running.
      return picture ? { text: JSON.stringify(picture), waitMs: thinksMs } : undefined
    },
  })
  // With this address, requests meant for Ollama arrive at studio.llm as well, where the tests can
  // look them up.
  env = {
    ...studio.env,
    OLLAMA_BASE_URL: studio.llm.url,
    PYTHONPATH: resolve('platform/standins/speech'),
  }
  app = await startChat(folder, env, { videoeditor_auto_brief: ADVERT.brief })
})

const order = () => say(app, ADVERT.brief.prompt)
/** Orders a film in a chat of its own, and stops it once its script is there. */
const orderScript = async () => {
  const { page } = app
  await order()
  // The script comes after the reading of the reference, so it gets twice the usual wait. Stopping
  // here spares the making of the film.
  await page.waitForSelector('text/Skript: „Rossi gegen Dienstag“', { timeout: 2 * PATIENCE })
  await click(page, 'button ::-p-text(Stoppen)')
  await page.waitForSelector('text/Abgebrochen')
}
const newChat = async () => {
  await click(app.page, 'button ::-p-text(Neuer Chat)')
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
}

/** What the writer of the script was told last. */
const told = () =>
  studio.llm.requests
    .map(({ body }) => String(body?.messages?.[1]?.content))
    .findLast((text) => /REFERENCE FILM|ANGEHÄNGTEN/.test(text))

/** When the film was analysed. */
const analysedAt = () => {
  // Each analysis has a folder with its own vdm2.json. The list changes both when one is added and
  // when one is written anew, so comparing two lists shows whether the film was read again.
  const kept = join(foldersIn(folder).userData, 'vdm2/keep')
  return readdirSync(kept).map(
    (name) => JSON.parse(readFileSync(join(kept, name, 'vdm2.json'), 'utf8')).createdAt,
  )
}

test('a film follows the look, the rhythm, the people and the things of a reference', async () => {
  const { page } = app
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await click(page, '[aria-label="Stil"] ::-p-text(Referenz)')
  // The file is laid ready first, since the click on the upload button is what asks for it.
  app.chooseFiles([film])
  await click(page, 'button[aria-label="Bild oder Video hochladen"]')
  await page.waitForSelector('button[aria-label="Hafen.mp4 ansehen"] img')
  // Whoever looks at the templates has it again afterwards.
  for (const source of ['Vorlage', 'Referenz']) await click(page, `[aria-label="Stil"] ::-p-text(${source})`)
  await page.waitForSelector('button[aria-label="Hafen.mp4 ansehen"] img')
  await order()
  await untilFilm(app, '„Rossi gegen Dienstag“')
  await click(page, 'button ::-p-text(Referenz wird gelesen)')
  await page.waitForSelector('text/Gegenstände der Vorlage: brass lantern (the old man).')
  await page.waitForSelector('text/Palette: rust, teal')
  expect(told()).toContain('yellow oilskin')
  expect(told()).toContain('- brass lantern; the old man')
  expect(studio.generation.seen.graphs.map((graph) => JSON.stringify(graph)).join()).toContain(
    'Grainy film stock',
  )
})

test('the same reference is read once, and again after it has changed', async () => {
  const { page } = app
  const before = analysedAt()
  await newChat()
  await orderScript()
  await click(page, 'button ::-p-text(Referenz wird gelesen)')
  await page.waitForSelector('text/Analyse dieses Videos aus einem früheren Lauf wird verwendet.')
  expect(analysedAt()).toEqual(before)

  // This changes the times of the file and not its content; that alone must be enough for a new
  // analysis.
  utimesSync(film, new Date(), new Date())
  await newChat()
  await orderScript()
  await click(page, 'button ::-p-text(Referenz wird gelesen)')
  await page.waitForSelector('text/Palette: rust, teal')
  expect(await page.$('text/aus einem früheren Lauf')).toBeNull()
  expect(analysedAt()).not.toEqual(before)
})

test('what is said and shown in own videos gets into the script', async () => {
  await newChat()
  await attach(app, film)
  await orderScript()
  expect(told()).toContain('Aus dem Video „Hafen.mp4“ (das wird darin gesagt):\nGuten Tag.')
  expect(told()).toContain('- „Hafen.mp4“: A lighthouse in a storm.')
})

test('stopped while a model looks at pictures, a run ends there too', async () => {
  const { page } = app
  // Ten minutes is far longer than the test waits, so the request has to end by being given up,
  // not by an answer.
  thinksMs = 600_000
  await newChat()
  await attach(app, film)
  // Takes the latest request with pictures. Those of earlier tests have ended already, so the poll
  // below goes on until a new one is open.
  const looking = () => studio.llm.requests.findLast(({ body }) => body?.messages?.[0]?.images)!
  await order()
  await expect.poll(() => looking().end).toBeUndefined()
  await click(page, 'button ::-p-text(Stoppen)')
  await page.waitForSelector('text/Abgebrochen')
  await expect.poll(() => looking().end).toBe('given up')
  // The tests that follow have pictures looked at too and would be held up by this delay.
  thinksMs = 0
})

test('where there is a gateway, it describes the look and tells how the film is built', async () => {
  await app.stop()
  // 0.4 cuts a second is one every 1 / 0.4 = 2.5 s, the figure expected below in what the writer
  // is told.
  const generated = { cuts_per_sec: 0.4 }
  const script = { parts: [{ job: 'Frage', seconds: 3 }], generation: generated }
  gateway = await startGateway({ edits: [{ events: [{ event: 'narration_script', data: script }] }] })
  // The app learns of the gateway through its environment, so it has to be started anew.
  app = await startChat(folder, { ...env, ...gateway.env })
  const { page } = app
  await newChat()
  await attach(app, film)
  await orderScript()
  await click(page, 'button ::-p-text(Referenz wird gelesen)')
  await page.waitForSelector('text/Referenzvideo: VDM2 · Bibel von rules · Palette: #aa7744, #223344')
  expect(told()).toContain('1. Frage (3 s)\n- Schnitttempo: ein Schnitt etwa alle 2,5 s')
  const style = gateway.requests.find(({ path }) => path === '/v1/auto/reference-style')!.edit!
  expect(style.files('style_frames').length).toBeGreaterThan(1)
  expect(gateway.edits()[0]!.text('research')).toContain('Guten Tag.')
})

test('a picture lends its look', async () => {
  const { page } = app
  const picture = join(folder, 'Farben.png')
  ffmpeg('-f', 'lavfi', '-i', 'mandelbrot=s=1200x900', '-frames:v', '1', picture)
  await newChat()
  // The reference video from before is still in the form of the new chat and has to make room for
  // the picture.
  await click(page, 'section[aria-label="Auto-Video"] button[title="Video entfernen"]')
  app.chooseFiles([picture])
  await click(page, 'button[aria-label="Bild oder Video hochladen"]')
  await page.waitForSelector('button[aria-label="Farben.png ansehen"] img')
  await orderScript()
  await click(page, 'button ::-p-text(Referenz wird gelesen)')
  await page.waitForSelector('text/Referenzbild: VDM2 · Bibel von rules · Palette: #aa7744, #223344')
  // The test before sent its video to the same path, so the last such request is the one with the
  // picture.
  const { edit } = gateway.requests.findLast(({ path }) => path === '/v1/auto/reference-style')!
  expect(edit!.text('kind')).toBe('image')
})
