import { expect, test } from 'vitest'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import { BAKERY, sampleAnswer } from '@/platform/standins/llm/samples'
import { type RunningApp, startApp } from './app'
import { prepareTests } from './helpers'

let llm: ScriptedLlm
let app: RunningApp
/** Questions from this one on stay without an answer. */
let silentFrom = Number.POSITIVE_INFINITY

prepareTests(async () => {
  silentFrom = Number.POSITIVE_INFINITY
  llm = await startLlm([
    (request) => ({
      text: sampleAnswer(BAKERY, request as Parameters<typeof sampleAnswer>[1])!,
      waitMs: llm.requests.length > silentFrom ? 600_000 : 0,
    }),
  ])
  app = await startApp({ devPage: 'script', env: { QWEN_BASE_URL: llm.url } })
  await app.page.waitForSelector('textarea')
  await app.page.type('textarea', BAKERY.brief.prompt)
  await app.page.click('button[aria-label="Art"]')
  await app.page.locator('::-p-text(Serie)').click()
})

const press = (label: string) => app.page.locator(`button ::-p-text(${label})`).click()
const said = () => app.page.$eval('main', (main) => main.textContent)

test('a script is written through the host, and can be read', async () => {
  await press('Schreiben')
  await app.page.waitForSelector('article')
  expect(await said()).toContain('Toni (ängstlich)Den dritten Schlüssel hatte nur Vater.')
  expect(await app.page.$('[aria-label="Schwächen"]')).toBeNull()
  expect(llm.requests).toHaveLength(7)
})

test('a run that is stopped while the model thinks ends at once, and the model is let go', async () => {
  silentFrom = llm.requests.length + 4
  await press('Schreiben')
  await app.page.waitForFunction(() =>
    document.querySelector('[role=status]')?.textContent?.startsWith('Bilder 1'),
  )
  await expect.poll(() => llm.requests.length).toBe(silentFrom + 1)
  await press('Abbrechen')
  await app.page.waitForSelector('[role=alert]')
  await expect.poll(said).toContain('Abgebrochen')
  await expect.poll(() => llm.requests.at(-1)!.end).toBe('given up')
})
