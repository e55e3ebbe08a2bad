import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { startGeneration } from '@/platform/standins/generation'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { ADVERT, sampleAnswer } from '@/platform/standins/llm/samples'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, prepareChain, testFolder, VOICE_ENV } from './helpers'

const folder = testFolder('film-review')
let llm: ScriptedLlm
let generation: Awaited<ReturnType<typeof startGeneration>>
let app: RunningApp

const ROOM = {
  room: { width: 5, depth: 6, height: 2.6 },
  objects: [{ id: 'tisch', name: 'Tisch', shape: 'table', size: [1.6, 0.8, 0.9], pos: [0, 3.5] }],
  people: [{ id: 'mia', pos: [0.2, 2.5], facing: 0 }],
}

const BETTER = 'Schmecken deine Nudeln nach nichts?'
const REWRITTEN = { lines: [{ id: 'sc1_l1', speaker: 'narrator', kind: 'line', text: BETTER }] }

async function start() {
  app = await startApp({
    devPage: 'runs',
    ...foldersIn(folder),
    env: {
      ...VOICE_ENV,
      QWEN_BASE_URL: llm.url,
      OLLAMA_BASE_URL: llm.url,
      COMFYUI_HOME: join(folder, 'server'),
      COMFYUI_PORT: new URL(generation.url).port,
      ZQ_BLOCKOUT_BLENDER: resolve('platform/standins/blockout/blender.py'),
    },
  })
  await click(app.page, 'nav[aria-label="Bereiche"] ::-p-text(KI-Chat)')
}

const closeServers = () => Promise.all([llm?.close(), generation?.close()])
prepareChain(async () => {
  await closeServers()
  generation = await startGeneration({ folder: join(folder, 'server'), lacks: ['upscale-x2', 'foley'] })
  llm = await startLlm([
    (request) => {
      const question = String(request.messages.at(-1)?.content)
      if (question.includes('rough 3D blockout')) return { text: JSON.stringify(ROOM) }
      if (question.includes('"userNote": "ohne Papier"')) return { text: JSON.stringify(REWRITTEN) }
      const text = sampleAnswer(ADVERT, request as Parameters<typeof sampleAnswer>[1])
      return text === null ? undefined : { text }
    },
  ])
  await start()
  await app.page.evaluate(
    (brief) => localStorage.setItem('videoeditor_auto_brief', JSON.stringify(brief)),
    // An upright advert would speak by itself, clip by clip.
    { ...ADVERT.brief, ratioId: '16:9' },
  )
})
afterAll(async () => {
  await app?.stop()
  await closeServers()
})

/** What was said by any voice, line by line. */
const spoken = () => {
  const log = join(foldersIn(folder).userData, 'voices/models/spoken.txt')
  return existsSync(log) ? readFileSync(log, 'utf8').trim().split('\n') : []
}

async function order(chatType: string) {
  const { page } = app
  await click(page, 'button[aria-label="Art des Chats"]')
  await click(page, `[role=menuitemradio][data-label="${chatType}"]`)
  await click(page, 'textarea[aria-label="Prompt"]')
  await page.keyboard.type(ADVERT.brief.prompt)
  await page.keyboard.press('Enter')
}

const SHEETS = 'Schritt 1 von 2'
const SCRIPT = 'Schritt 2 von 2'
const inCard = (stage: string, round: number, path = '') =>
  `::-p-xpath(//section[starts-with(@aria-label, "${stage}") and .//span="Runde ${round}"]${path})`
/** Shortly after a card has come, its buttons take no click. */
const press = (stage: string, round: number, text: string) =>
  click(app.page, inCard(stage, round, `//button[.="${text}" and not(@disabled)]`))
const DONE = 'text/In der Timeline: „Rossi gegen Dienstag“ — 6 Clips'

test('while the user looks at what a film will show, another one is made', async () => {
  const { page } = app
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await order('Advanced AI')
  await page.waitForSelector(inCard(SHEETS, 1))
  await click(page, 'button ::-p-text(Neuer Chat)')
  await click(page, 'button[role=switch][aria-checked=false] ::-p-text(KI-Videos)')
  await order('Auto Edit')
  await page.waitForSelector(DONE)
})

test('another voice costs one request for a voice and no picture, another sentence one recording', async () => {
  const { page } = app
  await click(page, 'button[title="Alle Chats"]')
  await click(page, 'li button[title^="/"]:not([aria-current])')
  const [said, drawn] = [spoken().length, generation.seen.graphs.length]
  await click(page, 'button[title="Im Fenster ansehen, markieren oder löschen"] ::-p-text(Mia)')
  const large = '[role=dialog][aria-label="Zwischenstand ansehen"]'
  await page.waitForSelector(`${large} img`)
  await click(page, `${large} button ::-p-text(Markieren)`)
  await page.keyboard.type('Stimme tiefer')
  await page.keyboard.press('Escape')
  await press(SHEETS, 1, 'Markierte neu machen (1)')
  await page.waitForSelector(inCard(SHEETS, 2))
  expect(spoken()).toHaveLength(said + 1)
  await press(SHEETS, 2, 'Freigeben')

  const sentence = inCard(SCRIPT, 1, '//article[@aria-label="Szene 1 · Küche — Satz 1"]')
  await page.waitForSelector(sentence)
  await click(page, inCard(SCRIPT, 1, '//article[1]//button[.="Markieren" or @aria-pressed]'))
  await click(page, inCard(SCRIPT, 1, '//article[1]//input'))
  await page.keyboard.type('ohne Papier')
  await press(SCRIPT, 1, 'Markierte neu machen (1)')
  await page.waitForSelector(inCard(SCRIPT, 2, `//article[.//span="neu"]//p[contains(., "${BETTER}")]`))
  expect(spoken().slice(said + 1)).toEqual([BETTER])
  expect(generation.seen.graphs).toHaveLength(drawn)
  await press(SCRIPT, 2, 'Freigeben')
  await page.waitForSelector(DONE)
})
