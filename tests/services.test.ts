/*
 * Runs the app against local servers that take the place of outside services. One test follows an
 * API key from the settings to the request, over a restart, and then searches output, page and
 * files for it; the other follows a streamed answer of the language model, its cancelling and its
 * logs. Servers are collected in `servers` and closed after each test, once the app that talks to
 * them has stopped.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { Page } from 'puppeteer-core'
import { afterEach, expect, test } from 'vitest'
import { defer } from '@/common/async'
import { type ScriptEntry, startLlm } from '@/platform/standins/llm'
import { type StandInServer, startServer } from '@/platform/standins/server'
import { type RunningApp, startApp } from './app'
import { button, click, foldersIn, prepareTests, testFolder } from './helpers'

const KEY = 'sk-very-secret-4711'

const folder = testFolder('services')
prepareTests()
let app: RunningApp | undefined
const servers: StandInServer[] = []
afterEach(async () => {
  await app?.stop()
  app = undefined
  // `splice(0)` empties the list as well, so the next test doesn't close these again.
  for (const server of servers.splice(0)) await server.close()
})

/**
 * A file can vanish between the listing and the look at it; it then gives `undefined` and is left
 * out instead of throwing.
 */
function filesBelow(path: string): string[] {
  return readdirSync(path, { recursive: true, encoding: 'utf8' })
    .map((name) => join(path, name))
    .filter((file) => statSync(file, { throwIfNoEntry: false })?.isFile())
}

/**
 * Sent from the page without a key: adding it is up to the other side of `apiProxy`.
 */
const ask = (page: Page) =>
  page.evaluate(
    async () =>
      (
        await globalThis.desktopApi!.apiProxy.request({
          service: 'openai-image',
          url: 'https://api.openai.com/v1/images/generations',
          method: 'POST',
          body: '{"n":1}',
        })
      ).body,
  )

test('a key from the settings reaches its service, also after a restart, and lies nowhere in the clear', async () => {
  const service = await startServer(async (request, response) => {
    const { url, headers } = request
    // Tells whether the key came, not the key itself, so the answer can't bring it into the page
    // that is searched for it later.
    response.end(
      JSON.stringify({ url, isKeyed: headers.authorization === `Bearer ${KEY}`, sent: await text(request) }),
    )
  })
  servers.push(service)
  // Both starts use the same folders, so the second one finds what the first one saved.
  const start = () => startApp({ ...foldersIn(folder), env: { ZQ_OPENAI_BASE: service.url } })
  app = await start()
  await app.signIn()
  const { page } = app
  expect(await ask(page)).toEqual({ error: 'No API key configured for service: openai-image' })
  await click(page, '[data-testid=settings-gear-button]')
  await click(page, '::-p-xpath(//nav//button[contains(., "API-Schlüssel")])')
  await click(page, 'input[aria-label=OpenAI]')
  // Quotes and a blank are typed around the key, as happens when it is copied from somewhere. The
  // service has to get it without them. The line break presses Enter.
  await page.keyboard.type(`"${KEY}" \n`)
  await page.waitForSelector('::-p-text(Gespeichert)')
  const answer = { url: '/v1/images/generations', isKeyed: true, sent: '{"n":1}' }
  expect(await ask(page)).toEqual(answer)

  // Another editing backend can't be saved on the answer of the one that was typed before.
  let [asked, goOn] = [defer<void>(), defer<void>()]
  // Says when a request has come and holds the answer until `goOn`. Both variables are read at
  // each request, so a new pair serves for the next round.
  const slow = await startServer(async (_, response) => {
    asked.resolve()
    await goOn.promise
    response.end('{"items":[]}')
  })
  servers.push(slow)
  await page.type('input[aria-label="Base URL"]', slow.url)
  await page.type('input[aria-label="API-Schlüssel des DUZ-Backends"]', 'duz_1')
  await page.keyboard.press('Enter')
  await asked.promise
  // The address changes while the check of the old one is under way; its answer, which comes now,
  // must not allow saving the new one.
  await page.type('input[aria-label="Base URL"]', '/falsch')
  goOn.resolve()
  // The button has this name again once the check is over, so the state below is the final one.
  await page.waitForSelector(button('Verbindung testen'))
  expect(await page.$eval(button('Speichern'), (save) => (save as HTMLButtonElement).disabled)).toBe(true)
  // Nor does one that was deleted while it answered.
  for (const _ of '/falsch') await page.keyboard.press('Backspace')
  await page.keyboard.press('Enter')
  await page.waitForSelector('::-p-text(Jetzt speichern)')
  await click(page, button('Speichern'))
  await page.waitForSelector('::-p-text(Gespeichert.)')
  ;[asked, goOn] = [defer<void>(), defer<void>()]
  await click(page, button('Verbindung testen'))
  // The deletion has to fall between request and answer, so the test waits until the server was
  // asked.
  await asked.promise
  await click(page, button('Löschen'))
  await page.waitForSelector('::-p-text(Gelöscht.)')
  goOn.resolve()
  await page.waitForSelector(button('Verbindung testen'))
  // The late answer hasn't replaced the message about the deletion.
  expect(await page.$('::-p-text(Gelöscht.)')).not.toBeNull()

  // Kept now, since `app` stands for the second start afterwards.
  const first = app.output()
  await app.stop()
  app = await start()
  // The key wasn't typed again: it comes from what was saved.
  expect(await ask(app.page)).toEqual(answer)
  const shown = await app.page.evaluate(
    () => JSON.stringify({ ...localStorage }) + document.documentElement.innerHTML,
  )
  // What still runs removes files while they are read.
  await app.stop()
  expect(first + app.output() + shown).not.toContain(KEY)
  // Compares bytes, so the key would be found in databases and other binary files, too.
  const holders = filesBelow(folder).filter((file) => readFileSync(file).includes(KEY))
  expect(holders).toEqual([])
})

test('a page hears the language model word by word, and its stop reaches the server', async () => {
  // One answer for each request, in this order. Pieces of 6 make „Guten “ and „Tag“. The second
  // answer pauses 20 seconds between its pieces, which leaves time to stop it after the first.
  const script: ScriptEntry[] = [
    { text: 'Guten Tag', pieceLength: 6 },
    { text: 'eins zwei drei', pieceLength: 5, pieceMs: 20_000 },
    { calls: [{ name: 'split', arguments: { at: 2 } }] },
  ]
  const llm = await startLlm(script)
  servers.push(llm)
  app = await startApp({ env: { QWEN_BASE_URL: llm.url, QWEN_API_KEY: KEY } })
  // Collects the pieces and stops at the one that equals `stopAt`. No piece is empty, so with an
  // empty string the answer runs to its end.
  const stream = (streamId: string, stopAt: string) =>
    app!.page.evaluate(
      async (id, last) => {
        const { qwen } = globalThis.desktopApi!
        const heard: string[] = []
        qwen.onChunk(id, ({ text: piece }) => {
          heard.push(piece)
          if (piece === last) void qwen.cancel(id)
        })
        // Set up before the stream starts, or a short answer could end unheard.
        const ended = new Promise((resolve) => qwen.onDone(id, ({ reason }) => resolve(reason)))
        const answer = await qwen.stream({ streamId: id, messages: [{ role: 'user', content: 'Hallo' }] })
        return { heard, reason: await ended, answer }
      },
      streamId,
      stopAt,
    )
  expect(await stream('a', '')).toEqual({
    heard: ['Guten ', 'Tag'],
    reason: 'done',
    answer: { ok: true, totalChars: 9, fullText: 'Guten Tag' },
  })
  expect(await stream('b', 'eins ')).toEqual({
    heard: ['eins '],
    reason: 'aborted',
    answer: { ok: true, aborted: true },
  })
  // The page was told of the stop already; this shows that the connection to the server was given
  // up as well.
  await expect.poll(() => llm.requests[1]!.end).toBe('given up')
  const whole = await app.page.evaluate(() =>
    globalThis.desktopApi!.qwen.chatBlocking({ messages: [{ role: 'user', content: 'Schneide' }] }),
  )
  expect(whole).toMatchObject({ ok: true, toolCalls: [{ function: { name: 'split' } }] })
  expect(llm.requests[2]!.headers.authorization).toBe(`Bearer ${KEY}`)
  const logs = ['qwen.log', 'qwen-transcript.jsonl'].map((name) =>
    readFileSync(join(app!.userData, name), 'utf8'),
  )
  expect(logs[0]).toContain('finish reason=done')
  // Parsing the whole file works for a single line, so the request made in one go is in the
  // transcript and the two streams are not.
  expect(JSON.parse(logs[1]!)).toMatchObject({ ask: 'Schneide', msgCount: 1 })
  // The key went out with the requests but must not turn up in what was written about them.
  expect(logs.join() + app.output()).not.toContain(KEY)
})
