import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { say, startChat } from './chat'
import { click, prepareChain, pressKeys, testFolder } from './helpers'

const folder = testFolder('chat-turns')
let llm: ScriptedLlm
let app: RunningApp

prepareChain(async () => {
  llm = await startLlm()
  app = await startChat(folder, { QWEN_BASE_URL: llm.url }, { videoeditor_agent_review: false })
})

/** The home page lies hidden beneath the editor. */
const shown = (condition: string) => `::-p-xpath(//*[${condition}][not(ancestor::*[@hidden])])`

const clip = (title: string) => shown(`@data-clip-id and contains(., "${title}")`)

/** The model adds a title and says so. */
const willAdd = (text: string, start: number) =>
  llm.add(
    { calls: [{ name: 'add_clip', arguments: { clip: { text, start, duration: 1 } } }] },
    `${text} steht da.`,
  )

const savedTitles = () => {
  const [folder] = readdirSync(app.projectsRoot).filter((name) => !name.startsWith('.'))
  const file = readFileSync(join(app.projectsRoot, folder!, 'timeline/timeline_v1.json'), 'utf8')
  const { tracks } = JSON.parse(file) as { tracks: { clips: { title: string }[] }[] }
  return tracks.flatMap(({ clips }) => clips.map(({ title }) => title)).sort()
}

test('titles asked for on the home page are in the closed project, and the first goes alone', async () => {
  const { page } = app
  llm.add('Wale im Meer')
  willAdd('Eins', 0)
  await say(app, 'Mach einen Titel Eins')
  await page.waitForSelector('text/Eins steht da.')
  await page.waitForSelector('text/Das hat sich geändert')
  await expect.poll(savedTitles).toEqual(['Eins'])
  willAdd('Zwei', 3)
  await say(app, 'Und einen Titel Zwei')
  await page.waitForSelector('text/Zwei steht da.')
  await expect.poll(() => page.$$('::-p-text(Rückgängig)').then((found) => found.length)).toBeGreaterThan(1)
  await expect.poll(savedTitles).toEqual(['Eins', 'Zwei'])
  await click(page, 'button ::-p-text(Rückgängig)')
  await page.waitForSelector('text/ist zurückgenommen.')
  await expect.poll(savedTitles).toEqual(['Zwei'])
})

test('what is written while a project is being made or a run works is done afterwards, in its order', async () => {
  const { page } = app
  await click(page, 'button ::-p-text(Neuer Chat)')
  llm.add({ text: 'Eisberge', waitMs: 1500 })
  willAdd('Drei', 0)
  willAdd('Vier', 3)
  willAdd('Fünf', 6)
  await say(app, 'Mach einen Titel Drei')
  await say(app, 'Dann Vier')
  await say(app, 'Dann Fünf')
  await page.waitForSelector('text/Fünf steht da.')
  const text = await page.evaluate(() => document.body.textContent)
  const order = ['Titel Drei', 'Drei steht da', 'Dann Vier', 'Vier steht da', 'Dann Fünf', 'Fünf steht da']
  const places = order.map((words) => text.lastIndexOf(words))
  expect(places).toEqual(places.toSorted((a, b) => a - b))
  expect(text).not.toContain('Das hat nicht geklappt')
})

test('a film described on the home page is one of its own, also while another one gets its project', async () => {
  const { page } = app
  await click(page, 'button ::-p-text(Neuer Chat)')
  llm.add({ text: 'Robben', waitMs: 1500 })
  willAdd('Sechs', 0)
  await say(app, 'Mach einen Titel Sechs')
  await click(page, 'nav ::-p-text(Startseite)')
  await click(page, shown('self::textarea'))
  await page.keyboard.type('Ein Reel über Bienen')
  await page.keyboard.press('Enter')
  await page.waitForSelector(shown('normalize-space(text())="Sag, was passieren soll"'))
  await click(page, 'button[title="Alle Chats"]')
  await page.locator('[role=dialog] li ::-p-text(Robben)').click()
  await page.waitForSelector('text/Sechs steht da.')
})

test('edits by hand during a run stay when the run is taken back', async () => {
  const { page } = app
  await click(page, 'nav ::-p-text(Startseite)')
  await click(page, '::-p-xpath(//*[@data-project][contains(., "Wale im Meer")])')
  await page.waitForSelector('[data-clip-id]')
  await click(page, shown('normalize-space(text())="KI-Chat"'))
  await page.waitForSelector(shown('normalize-space(text())="Zwei steht da."'))
  llm.add({ calls: [{ name: 'add_clip', arguments: { clip: { text: 'Neu', start: 6, duration: 1 } } }] })
  llm.add({ text: 'Neu steht da.', waitMs: 2500 })
  await say(app, 'Noch einer')
  await page.waitForSelector(clip('Neu'))
  await click(page, clip('Zwei'))
  await page.keyboard.press('Delete')
  await page.waitForSelector(shown('normalize-space(text())="Neu steht da."'))
  await page.waitForSelector(clip('Zwei'), { hidden: true })
  await say(app, '/undo')
  await page.waitForSelector('text/Strg+Z macht das wieder rückgängig.')
  await page.waitForSelector(clip('Neu'), { hidden: true })
  await page.waitForSelector(clip('Zwei'), { hidden: true })
  await say(app, '/revert')
  await page.waitForSelector('text/nichts verändert')
  expect(await page.$(clip('Zwei'))).toBeNull()
})

async function goHome() {
  await click(app.page, '[title="Zurück zum Dashboard"]')
  await app.page.waitForSelector('[title="Zurück zum Dashboard"]', { hidden: true })
  await app.page.waitForSelector('nav ::-p-text(KI-Chat)', { visible: true })
}

test('a graphic that the chat asks for is drawn in a project of its own', async () => {
  const { page } = app
  await goHome()
  await click(page, 'nav ::-p-text(KI-Chat)')
  llm.add(
    { calls: [{ name: 'create_graphic', arguments: { prompt: 'Ein roter Kreis', name: 'Kreis' } }] },
    { text: 'Nichts zu zeichnen.', times: 3 },
  )
  await say(app, 'Mach ein Logo als eigene Grafik')
  await page.waitForSelector(shown('normalize-space(text())="Ein roter Kreis"'))
  const kinds = await page.evaluate(async () =>
    (await desktopApi!.projectAPI.listAll()).projects.map(
      ({ name, projectType }) => `${name} ${projectType}`,
    ),
  )
  expect(kinds).toContain('Kreis graphic')
})

test('a graphic described on the home page opens, drawn, with its chat', async () => {
  const { page } = app
  await click(page, 'nav ::-p-text(Grafiken)')
  const star = { text: 'Stern', x: 960, y: 540 }
  llm.add('Blauer Stern', { calls: [{ name: 'add_text', arguments: star }] }, 'Der Stern steht da.')
  await click(page, shown('self::textarea'))
  await page.keyboard.type('Ein blauer Stern')
  await page.keyboard.press('Enter')
  await page.waitForSelector(shown('normalize-space(text())="Der Stern steht da."'))
  await page.waitForSelector(shown('@data-layer and contains(., "Stern")'))

  // Only the chats of films take videos.
  const videos = shown('@aria-label="Zielvideo hochladen"')
  expect(await page.$(videos)).toBeNull()
  await click(page, shown('@title="Alle Chats"'))
  // What is told of other runs may lie over it.
  const film = await page.waitForSelector(shown('self::button[ancestor::li][contains(., "Wale im Meer")]'))
  await film!.evaluate((button) => (button as HTMLButtonElement).click())
  await page.waitForSelector(videos)
  // The graphic is no part of what is talked about there.
  await page.focus(shown('@aria-label="Prompt"'))
  await pressKeys(page, 'Control+KeyZ')
  await new Promise((done) => setTimeout(done, 300))
  expect(await page.$(shown('@data-layer and contains(., "Stern")'))).not.toBeNull()
})
