import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { TimelineFile } from '@/common/project'
import type { runRegistry } from '@/making/runs'
import { startGeneration } from '@/platform/standins/generation'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { ADVERT, sampleAnswer } from '@/platform/standins/llm/samples'
import { type RunningApp, startApp } from './app'
import { button, click, ffmpeg, foldersIn, prepareChain, testFolder, VOICE_ENV } from './helpers'

const folder = testFolder('film-order')
const { projectsRoot } = foldersIn(folder)
let llm: ScriptedLlm
let generation: Awaited<ReturnType<typeof startGeneration>>
let app: RunningApp

/** What the model finds open in the order. */
const OPEN = {
  topic: { open: true, question: 'Was zeigt die Werbung?', options: ['Der Morgen', 'Der Duft'] },
  text_style: { open: true, ids: ['inter', 'playfair'], sample: 'Rossi weckt dich' },
}

async function start() {
  app = await startApp({
    devPage: 'runs',
    ...foldersIn(folder),
    env: {
      ...VOICE_ENV,
      QWEN_BASE_URL: llm.url,
      COMFYUI_HOME: join(folder, 'server'),
      COMFYUI_PORT: new URL(generation.url).port,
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
      if (String(request.messages[0]?.content).includes('what their request leaves open'))
        return { text: JSON.stringify(OPEN) }
      const text = sampleAnswer(ADVERT, request as Parameters<typeof sampleAnswer>[1])
      return text === null ? undefined : { text }
    },
  ])
  await start()
})
afterAll(async () => {
  await app?.stop()
  await closeServers()
})

const form = 'section[aria-label="Auto-Video"]'
const choose = async (list: string, entry: string) => {
  await click(app.page, `${form} button[aria-label="${list}"]`)
  await click(app.page, `[role=menuitemradio][data-label="${entry}"]`)
}

test('what was ordered last is there after a restart', async () => {
  const { page } = app
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await click(page, 'button[aria-label="Länge in Sekunden"]')
  await page.keyboard.type('900')
  await page.keyboard.press('Enter')
  await page.waitForSelector(`${form} ::-p-text(Clips. Das dauert sehr lange.)`)
  await choose('Art', 'Werbung')
  await choose('Format', '9:16')
  await app.stop()
  await start()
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
  await click(page, 'textarea[aria-label="Prompt"]')
  await page.keyboard.type(ADVERT.brief.prompt)
  await page.keyboard.press('Enter')
  const questions = 'section[aria-label="Fragen der KI"]'
  await page.waitForSelector(`${questions} ::-p-text(Was zeigt die Werbung?)`)
  await click(page, `${questions} [role=option] ::-p-text(Der Duft)`)
  await click(page, button('Übernehmen'))

  await click(page, `${questions} [role=option] ::-p-text(Playfair)`)
  await page.focus(`${questions} [aria-label^="Text im Bild"]`)
  for (let press = 0; press < 10; press++) {
    await page.keyboard.down('Shift')
    await page.keyboard.press('ArrowUp')
    await page.keyboard.up('Shift')
  }
  await page.waitForSelector(`${questions} [aria-valuetext="50 % von links, 32 % von oben"]`)
  await click(page, button('Übernehmen'))
  await page.waitForSelector('text/In der Timeline: „Rossi gegen Dienstag“ — 6 Clips')

  const [project] = readdirSync(projectsRoot)
  const film: TimelineFile = JSON.parse(
    readFileSync(join(projectsRoot, project!, 'timeline/timeline_v1.json'), 'utf8'),
  )
  const caption = film.tracks.flatMap(({ clips }) => clips).find(({ type }) => type === 'text')!
  expect(caption.props).toMatchObject({
    fontFamily: 'Playfair Display, serif',
    responsive: { anchorY: 'top', marginY: 32 },
  })
  const asked = llm.requests.map(({ body }) => String(body?.messages[1]?.content))
  expect(asked.some((text) => text.includes('Thema: Der Duft'))).toBe(true)
})

/** A run that shows two sheets and waits for the user's word. */
function showSheets(picture: string) {
  const { runs } = globalThis as { runs?: typeof runRegistry }
  const chatId = localStorage.getItem('videoeditor_active_chat')!
  const items = ['Anna', 'Boot'].map((title) => ({ id: title, title, images: [{ url: picture }] }))
  runs!.startRun({
    chatId,
    projectPath: picture.slice(0, picture.lastIndexOf('/')),
    async runner({ io }) {
      await io.awaitReview({ title: 'Figuren prüfen', round: 1, items })
      await io.awaitReview({ title: 'Noch einmal', round: 2, items })
      return { outcome: 'done', error: null }
    },
  })
}

test('what a run shows is marked with a word each, and asks nothing any more after a restart', async () => {
  const { page } = app
  const [project] = readdirSync(projectsRoot)
  const picture = join(projectsRoot, project!, 'bild.png')
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=size=320x180', '-frames:v', '1', picture)
  await page.evaluate(showSheets, picture)
  const note = async (title: string, text: string) => {
    await click(page, `article[aria-label="${title}"] input`)
    await page.keyboard.type(text)
  }
  for (const title of ['Anna', 'Boot'])
    await click(page, `article[aria-label="${title}"] button[aria-pressed]`)
  await note('Anna', 'älter')
  const again = '::-p-xpath(//button[.="Markierte neu machen (1)"])'
  await page.waitForSelector('text/Bei jeder Markierung kurz notieren')
  expect(await page.$eval(again, (found) => (found as HTMLButtonElement).disabled)).toBe(true)
  await note('Boot', 'rot')
  // Shortly after the card has come, its buttons take no click.
  await click(page, `::-p-xpath(//button[.="Markierte neu machen (2)" and not(@disabled)])`)
  await page.waitForSelector('text/2 Markierungen gesendet: Anna: älter · Boot: rot')
  await page.waitForSelector('section[aria-label="Noch einmal"] ::-p-text(Freigeben)')

  await app.stop()
  await start()
  await app.page.waitForSelector('text/Durch den Neustart der App unterbrochen')
  expect(await app.page.$(button('Freigeben'))).toBeNull()
})
