import { expect, test } from 'vitest'
import { BAKERY } from '@/platform/standins/llm/samples'
import type { RunningApp } from './app'
import { say, startChat, untilIdle } from './chat'
import { type Studio, startStudio } from './films'
import { click, prepareTests, testFolder } from './helpers'

const folder = testFolder('script')
let studio: Studio
let app: RunningApp
/** Questions from this one on stay without an answer. */
let silentFrom = Number.POSITIVE_INFINITY

prepareTests(async () => {
  silentFrom = Number.POSITIVE_INFINITY
  studio = await startStudio(folder, BAKERY, {
    answer: () =>
      studio.llm.requests.length > silentFrom ? { text: 'zu spät', waitMs: 600_000 } : undefined,
  })
  app = await startChat(folder, studio.env, { videoeditor_auto_brief: BAKERY.brief })
  await click(app.page, 'button[role=switch] ::-p-text(KI-Videos)')
})

test('stopped while the model writes, a film ends at once, and the model is let go; its script is written later', async () => {
  const { page } = app
  const { requests } = studio.llm
  // Three requests are answered as usual. With the fourth the count is 4, more than 3, so that
  // one, at index 3, waits ten minutes.
  silentFrom = 3
  await say(app, BAKERY.brief.prompt)
  await expect.poll(() => requests.length).toBe(silentFrom + 1)
  await click(page, 'button ::-p-text(Stoppen)')
  await page.waitForSelector('text/Abgebrochen')
  await expect.poll(() => requests[silentFrom]!.end).toBe('given up')
  await untilIdle(app)

  // Lifted before the next message, or its requests would wait as well.
  silentFrom = Number.POSITIVE_INFINITY
  await say(app, 'weiter')
  await page.waitForSelector('text/Skript: „Der dritte Schlüssel“')
})
