import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { startGeneration } from '@/platform/standins/generation'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { ADVERT, sampleAnswer } from '@/platform/standins/llm/samples'
import { type RunningApp, startApp } from './app'
import { button, click, foldersIn, importFilm, makeFilm, prepareChain, testFolder } from './helpers'
import { PATIENCE } from './patience'
import { startPc } from './pc'

const folder = testFolder('other-pc')
const { projectsRoot } = foldersIn(folder)
let llm: ScriptedLlm
let generation: Awaited<ReturnType<typeof startGeneration>>
let pc: Awaited<ReturnType<typeof startPc>>
let device: RunningApp

/** A small notebook: nothing heavy runs on it. */
const NOTHING = {
  QWEN_BASE_URL: '',
  COMFYUI_PORT: '9',
  COMFYUI_HOME: '/nowhere',
  ZQ_VOICES_PYTHON: '/nowhere',
}
const startDevice = (devPage: string) => startApp({ devPage, env: NOTHING, ...foldersIn(folder) })

prepareChain(async () => {
  await Promise.all([llm?.close(), generation?.close(), pc?.host.close()])
  generation = await startGeneration({ folder: join(folder, 'server'), lacks: ['upscale-x2', 'foley'] })
  llm = await startLlm([
    (request) => {
      const text = sampleAnswer(ADVERT, request as Parameters<typeof sampleAnswer>[1])
      return text === null ? undefined : { text }
    },
  ])
  pc = await startPc(join(folder, 'pc'), { model: llm.url, generation: generation.url })
  device = await startDevice('runs')
})
afterAll(async () => {
  await device?.stop()
  await pc?.stop()
  await Promise.all([llm?.close(), generation?.close()])
})

const shoot = (name: string) =>
  process.env.ZQ_SHOT && device.page.screenshot({ path: `${process.env.ZQ_SHOT}${name}.png` })

test('a device is given its PC in the settings, and works with it from the next start on', async () => {
  const { page } = device
  await click(page, 'button ::-p-text(Einstellungen)')
  await click(page, 'nav[aria-label="Kategorien"] ::-p-text(KI)')
  await page.waitForSelector('text/Ohne einen anderen PC rechnet dieses Gerät alles selbst.')
  await click(page, 'input[aria-label="Adresse des PCs"]')
  await page.keyboard.type(pc.host.url)
  await click(page, 'input[aria-label="Schlüssel des PCs"]')
  await page.waitForSelector('text/Es fehlt noch der Schlüssel.')
  await page.keyboard.type(pc.host.key)
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/sobald du das Programm neu startest')
  await shoot('settings')
  await device.stop()
  device = await startDevice('runs')
})

test('a request in its chat comes back as a project with its film', async () => {
  const { page } = device
  await page.evaluate(
    (brief) => localStorage.setItem('videoeditor_auto_brief', JSON.stringify(brief)),
    ADVERT.brief,
  )
  await click(page, 'nav[aria-label="Bereiche"] ::-p-text(KI-Chat)')
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  await click(page, 'textarea[aria-label="Prompt"]')
  await page.keyboard.type(ADVERT.brief.prompt)
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/Der PC hat den Lauf übernommen.')
  await shoot('taken')
  await page.waitForSelector('text/In der Timeline: „Rossi gegen Dienstag“ — 6 Clips', {
    timeout: 2 * PATIENCE,
  })
  const projects = () => readdirSync(projectsRoot).filter((name) => !name.startsWith('.'))
  await expect.poll(projects).toHaveLength(1)
  const [name = ''] = projects()
  const films = readdirSync(join(projectsRoot, name, 'Renders'))
  expect(films).toEqual([expect.stringMatching(/\.mp4$/)])
  // Its chat is there, and so is its film.
  await page.waitForSelector(`span[title="Chat zum Projekt „${name}“"]`)
  await page.waitForSelector('video')
  await shoot('project')
})

test('a voice, an analysis and a shot of its editor are made by the PC', async () => {
  await device.stop()
  device = await startDevice('editor-window')
  const { page } = device
  const asked = (operation: string) => pc.host.operations.some((call) => call.operation === operation)

  makeFilm(join(folder, 'Strand.mp4'), 4)
  await importFilm(device, join(folder, 'Strand.mp4'))
  await (await page.waitForSelector('[data-media-id]'))!.click({ button: 'right' })
  await click(page, 'text/Video analysieren')
  await click(page, 'text/Schnell')
  await click(page, '[role=dialog] button::-p-text(nalysieren)')
  await page.waitForSelector('text/eine einzige Einstellung', { timeout: 2 * PATIENCE })
  await shoot('analysis')
  expect(asked('vdm2:analyze')).toBe(true)
  await page.keyboard.press('Escape')

  await click(page, 'text/Stimmen')
  await click(page, '::-p-xpath(//li[contains(., "Piper")]//button)')
  await page.waitForSelector('text/bereit', { timeout: PATIENCE })
  await page.type('textarea[aria-label="Text"]', 'Es war einmal ein König.')
  await click(page, button('Sprechen'))
  await page.waitForSelector('text/Die Aufnahme liegt bei den Medien.', { timeout: PATIENCE })
  await shoot('voice')
  expect(asked('voices:speak')).toBe(true)

  const before = generation.seen.graphs.length
  await click(page, 'nav[aria-label="Medienquellen"] ::-p-text(KI-Video)')
  await click(page, 'button[title="Modell"]')
  await click(page, '[role^=menuitem]::-p-text(lokal)')
  await page.type('textarea[aria-label="KI-Video"]', 'Wellen am Strand')
  await page.keyboard.press('Enter')
  await page.waitForSelector('video[controls]', { timeout: 2 * PATIENCE })
  await shoot('shot')
  expect(generation.seen.graphs.length).toBeGreaterThan(before)
  expect(pc.host.leases.granted).toContain('ComfyUI')
})
