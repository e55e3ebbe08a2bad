import { afterAll, expect, test } from 'vitest'
import { ADVERT } from '@/platform/standins/llm/samples'
import { type RunningApp, startApp } from './app'
import { say, startChat } from './chat'
import { clipsOf, projectIn, rendersIn, type Studio, savedFilm, startStudio } from './films'
import { button, click, foldersIn, importFilm, makeFilm, prepareChain, testFolder } from './helpers'
import { PATIENCE } from './patience'
import { startPc } from './pc'

const folder = testFolder('other-pc')
let studio: Studio
let pc: Awaited<ReturnType<typeof startPc>>
let device: RunningApp

/** A small notebook: nothing heavy runs on it. */
const NOTHING = {
  QWEN_BASE_URL: '',
  COMFYUI_PORT: '9',
  COMFYUI_HOME: '/nowhere',
  ZQ_VOICES_PYTHON: '/nowhere',
}

prepareChain(async () => {
  await pc?.host.close()
  studio = await startStudio(folder, ADVERT)
  pc = await startPc(`${folder}/pc`, studio)
  device = await startChat(folder, NOTHING, { videoeditor_auto_brief: ADVERT.brief })
})
afterAll(async () => {
  await device?.stop()
  await pc?.stop()
})

test('a device is given its PC in the settings, and works with it from the next start on', async () => {
  const { page } = device
  await click(page, 'button ::-p-text(Einstellungen)')
  await click(page, 'nav[aria-label="Kategorien"] ::-p-text(KI)')
  await page.waitForSelector('text/Ohne einen anderen PC rechnet dieser Computer alles selbst.')
  await click(page, 'input[aria-label="Adresse des PCs"]')
  await page.keyboard.type(pc.host.url)
  await click(page, 'input[aria-label="Schlüssel des PCs"]')
  await page.waitForSelector('text/Es fehlt noch der Schlüssel.')
  await page.keyboard.type('vertippt')
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/Der PC nimmt den Schlüssel dieses Computers nicht an.')
  await click(page, 'input[aria-label="Schlüssel des PCs"]')
  await page.keyboard.type(pc.host.key)
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/sobald du Zerquill neu startest')
  await device.stop()
  device = await startChat(folder, NOTHING)
})

test('a request in its chat comes back as a project with its film, and the next one changes that', async () => {
  const { page } = device
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(device, ADVERT.brief.prompt)
  await page.waitForSelector('text/Der PC hat den Lauf übernommen.')
  await page.waitForSelector('span[title="Chat zum Projekt „Rossi gegen Dienstag“"]', {
    timeout: 2 * PATIENCE,
  })
  expect(clipsOf(savedFilm(folder))).toHaveLength(6)
  expect(rendersIn(folder)).toHaveLength(1)
  await page.waitForSelector('video')

  const project = projectIn(folder)
  studio.llm.add(
    { calls: [{ name: 'add_clip', arguments: { clip: { text: 'Nur heute' } } }] },
    'Der Titel steht da.',
  )
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await say(device, 'Schreib „Nur heute“ darüber')
  await page.waitForSelector('text/Der Titel steht da.')
  const hasTitle = () => JSON.stringify(savedFilm(folder).tracks).includes('Nur heute')
  await expect.poll(hasTitle).toBe(true)
  expect(projectIn(folder)).toBe(project)
})

test('a voice, an analysis and a shot of its editor are made by the PC', async () => {
  await device.stop()
  device = await startApp({ devPage: 'editor-window', env: NOTHING, ...foldersIn(folder) })
  const { page } = device
  const asked = () => pc.host.operations.map(({ operation }) => operation)

  makeFilm(`${folder}/Strand.mp4`, 4)
  await importFilm(device, `${folder}/Strand.mp4`)
  await page.click('[data-media-id]', { button: 'right' })
  await click(page, 'text/Video analysieren')
  await click(page, 'text/Schnell')
  await click(page, '[role=dialog] button::-p-text(nalysieren)')
  await page.waitForSelector('text/eine einzige Einstellung', { timeout: 2 * PATIENCE })
  expect(asked()).toContain('vdm2:analyze')
  await page.keyboard.press('Escape')

  await click(page, 'text/Stimmen')
  await click(page, '::-p-xpath(//li[contains(., "Piper")]//button)')
  await page.waitForSelector('text/bereit', { timeout: PATIENCE })
  await page.type('textarea[aria-label="Text"]', 'Es war einmal ein König.')
  await click(page, button('Sprechen'))
  await page.waitForSelector('text/Die Aufnahme liegt bei den Medien.', { timeout: PATIENCE })
  expect(asked()).toContain('voices:speak')

  const before = studio.generation.seen.graphs.length
  await click(page, 'nav[aria-label="Medienquellen"] ::-p-text(KI-Video)')
  await click(page, 'button[title="Modell"]')
  await click(page, '[role^=menuitem]::-p-text(lokal)')
  await page.type('textarea[aria-label="KI-Video"]', 'Wellen am Strand')
  await page.keyboard.press('Enter')
  await page.waitForSelector('video[controls]', { timeout: 2 * PATIENCE })
  expect(studio.generation.seen.graphs.length).toBeGreaterThan(before)
  expect(pc.host.leases.granted).toContain('ComfyUI')
})
