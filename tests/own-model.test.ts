import { existsSync, readdirSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { defer } from '@/common/async'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { startServer } from '@/platform/standins/server'
import { type RunningApp, startApp, untilAtRest } from './app'
import { button, click, foldersIn, prepareTests, testFolder } from './helpers'

const folder = testFolder('own-model')
const KEY = 'sk-own-model-key'
let llm: ScriptedLlm
let app: RunningApp

const start = () =>
  startApp({ devPage: 'runs', env: { QWEN_BASE_URL: '', BASE_URL: '' }, ...foldersIn(folder) })

prepareTests(async () => {
  llm = await startLlm()
  app = await start()
})

const field = 'textarea[aria-label="Prompt"]'
const filled = (text: string) =>
  app.page.waitForFunction(
    (selector, part) =>
      (document.querySelector(selector) as { value?: string } | null)?.value?.includes(part),
    {},
    `${field}:focus`,
    text,
  )
const lastKey = () => llm.requests.findLast(({ method }) => method === 'POST')!.headers.authorization
const projects = () => {
  const { projectsRoot } = foldersIn(folder)
  return existsSync(projectsRoot) ? readdirSync(projectsRoot).filter((name) => !name.startsWith('.')) : []
}

test('who has no model yet is led to the settings, and goes on there and then', async () => {
  const { page } = app
  await click(page, 'textarea[aria-label="Video beschreiben"]')
  await page.keyboard.type('Mach einen Titel über Wale')
  await page.keyboard.press('Enter')
  await filled('Wale')
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/Das hat nicht geklappt')
  await page.focus(field)
  await filled('Wale')
  expect(projects()).toEqual([])

  // The notice is gone with the address; its settings are not.
  await click(page, 'button ::-p-text(Neuer Chat)')
  await click(page, 'p[role=alert] button')
  const refusal = '[aria-labelledby=settings-title] [role=alert]'
  await click(page, button('Verbindung testen'))
  await page.waitForSelector(refusal)
  await click(page, 'input[aria-label="Adresse"]')
  await page.keyboard.type(`${llm.url}/v1`)
  await click(page, 'input[aria-label="Adresse des PCs"]')
  await page.waitForSelector(refusal, { hidden: true })
  await page.keyboard.type('x y')
  await page.keyboard.press('Enter')
  await page.waitForSelector(refusal)
  await click(page, 'input[aria-label="Adresse des PCs"]')
  for (const _ of 'x y') await page.keyboard.press('Backspace')
  await click(page, 'input[aria-label="Schlüssel"]')
  await page.waitForSelector(refusal, { hidden: true })
  await page.keyboard.type(KEY)
  await click(page, 'input[aria-label="Modell"]')
  await page.keyboard.type('wal-7b')
  // One that answers late says nothing about the one that was named after it.
  const [asked, corrected] = [defer<void>(), defer<void>()]
  const slow = await startServer(async (_, response) => {
    asked.resolve()
    await corrected.promise
    response.end()
  })
  for (const address of [slow.url, 'localhost:8197']) {
    await click(page, 'input[aria-label="ComfyUI"]', { count: 3 })
    await page.keyboard.type(address)
    await page.keyboard.press('Enter')
    await asked.promise
  }
  await page.waitForSelector('text/antwortet nicht unter http://127.0.0.1:8197')
  corrected.resolve()
  llm.add('Bereit.')
  await click(page, button('Verbindung testen'))
  await page.waitForSelector('text/wal-7b hat in')
  expect(await page.$('text/ComfyUI läuft')).toBeNull()
  expect(lastKey()).toBe(`Bearer ${KEY}`)
  // A letter that was typed by mistake and deleted takes no key along.
  await click(page, 'input[aria-label="Schlüssel"]')
  await page.keyboard.type('x')
  await page.keyboard.press('Backspace')
  // What it answers says nothing about a model that was named meanwhile.
  const later = defer<void>()
  llm.add({ text: 'Bereit.', until: later.promise })
  await click(page, button('Verbindung testen'))
  await expect.poll(() => llm.requests.filter(({ method }) => method === 'POST').length).toBe(2)
  expect(lastKey()).toBe(`Bearer ${KEY}`)
  await click(page, 'input[aria-label="Modell"]', { count: 3 })
  await page.keyboard.type('wal-8b')
  await page.keyboard.press('Enter')
  const known = () => page.evaluate(async () => (await globalThis.desktopApi!.servers.get()).modelName)
  await expect.poll(known).toBe('wal-8b')
  later.resolve()
  await page.waitForSelector('[aria-labelledby=settings-title] [aria-busy]', { hidden: true })
  await page.waitForSelector('text/wal-7b hat in', { hidden: true })
  await click(page, '[aria-labelledby=settings-title] button[title="Schließen"]')

  llm.add('Wale im Meer')
  llm.add({ calls: [{ name: 'add_clip', arguments: { clip: { text: 'Wale' } } }] }, 'Der Titel steht da.')
  await click(page, field)
  await page.keyboard.type('Mach einen Titel über Wale')
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/Der Titel steht da.')
  expect(projects()).toHaveLength(1)

  // A message comes up beside the field, and a click on it leaves people there.
  renameSync(join(foldersIn(folder).projectsRoot, projects()[0]!), join(folder, 'Verschoben'))
  await click(page, 'button ::-p-text(Projekt öffnen)')
  await page.focus(field)
  const message = await page.waitForSelector('.gt-toast')
  await untilAtRest(message!)
  const lowest = (await message!.boundingBox())!
  const typed = (await (await page.$(field))!.boundingBox())!
  expect(lowest.y + lowest.height).toBeLessThanOrEqual(typed.y)
  await message!.click()
  await page.waitForSelector(`${field}:focus`)

  // It is still known after a restart, and its key is nowhere to be read.
  await app.stop()
  const stored = readFileSync(join(foldersIn(folder).userData, 'servers.enc'), 'utf8')
  expect(stored).not.toContain(KEY)
  app = await start()
  llm.add('Bereit.')
  const answer = await app.page.evaluate(() =>
    globalThis.desktopApi!.qwen.chatBlocking({ messages: [{ role: 'user', content: 'Hallo' }] }),
  )
  expect(answer).toMatchObject({ ok: true, model: 'wal-8b' })
  expect(lastKey()).toBe(`Bearer ${KEY}`)
})
