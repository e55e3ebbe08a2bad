import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { recordedCut, type ScriptedGateway, startGateway } from '@/platform/standins/gateway'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { click, makeFilm, prepareTests, startWithFilm, testFolder } from './helpers'

const folder = testFolder('pro-editor')
let llm: ScriptedLlm
let gateway: ScriptedGateway
let app: RunningApp

const closeServers = () => Promise.all([llm?.close(), gateway?.close()])
prepareTests(async () => {
  await closeServers()
  ;[llm, gateway] = await Promise.all([startLlm(), startGateway()])
  app = await startWithFilm(folder, { ...gateway.env, QWEN_BASE_URL: llm.url })
  await click(app.page, 'button ::-p-text(KI-Chat)')
})
afterAll(async () => {
  await app?.stop()
  await closeServers()
})

const field = 'aside textarea[aria-label="Prompt"]'
const ask = async (text: string) => {
  await click(app.page, field)
  await app.page.keyboard.type(text)
  await app.page.keyboard.press('Enter')
}
const clips = async () => [
  ...new Set(await app.page.$$eval('[data-clip-id]', (found) => found.map((clip) => clip.textContent))),
]

test('videos sent beside the open editor are cut into its project, and /revert brings back what was there', async () => {
  const { page } = app
  const before = await clips()
  const path = join(folder, 'Hund.mp4')
  makeFilm(path, 5, { hasSound: true })
  app.chooseFiles([path])
  await click(page, 'aside button[aria-label="Zielvideo hochladen"]')
  await page.waitForSelector('aside button[aria-label="Hund.mp4 ansehen"] img')
  const instruction = 'Clip [Hund]: Main Track from 1 for 2 s — Hund.mp4'
  gateway.add({ events: recordedCut({ requestId: 'run-0000-1', instruction, targets: ['Hund.mp4'] }) })
  await ask('Häng den Hund hinten an')
  await page.waitForSelector('text/Render fertig')
  expect(await clips()).toEqual([...before, expect.stringContaining('Hund.mp4')])
  await page.waitForSelector('aside button[aria-label="Generieren stoppen"]', { hidden: true })
  await ask('/revert')
  await expect.poll(clips).toEqual(before)
  await page.waitForSelector('text/vor dem letzten Pro-Lauf')
})
