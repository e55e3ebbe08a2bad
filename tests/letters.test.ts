/*
 * Checks that a frame is not taken for finished before the letters in it have their font files.
 * Requests for fonts are held in the browser and answered here: the style sheet at once, the files
 * it names a second later, so that a frame that does not wait is caught.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EditorState } from '@/common/project'
import { type RunningApp, startApp } from './app'
import './preview-page'

/**
 * The names serve as paths of the addresses and as parts of the file names, too.
 */
const SUBSETS = { latin: 'U+0000-00FF', 'latin-ext': 'U+0100-02AF' }
const SLOW_MS = 1000

let app: RunningApp
beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
})
afterAll(() => app?.stop())

/** The service of fonts, whose files with rarer letters come late. */
function answer(url: string): { body: Buffer; contentType: string; afterMs: number } {
  const { pathname, origin } = new URL(url)
  const subset = pathname.slice(1)
  // A path that is no subset, such as that of the style sheet, falls through to the faces below.
  if (subset in SUBSETS) {
    const body = readFileSync(`node_modules/@fontsource/anton/files/anton-${subset}-400-normal.woff2`)
    return { body, contentType: 'font/woff2', afterMs: SLOW_MS }
  }
  const faces = Object.entries(SUBSETS).map(
    ([name, range]) =>
      `@font-face { font-family: "Open Sans"; src: url(${origin}/${name}) format("woff2"); unicode-range: ${range} }`,
  )
  return { body: Buffer.from(faces.join('\n')), contentType: 'text/css', afterMs: 0 }
}

async function answerForFonts(page: Page) {
  const network = await page.createCDPSession()
  network.on('Fetch.requestPaused', ({ requestId, request }) => {
    const { body, contentType, afterMs } = answer(request.url)
    // Browsers load fonts from another origin only if this header allows it.
    const responseHeaders = [
      { name: 'access-control-allow-origin', value: '*' },
      { name: 'content-type', value: contentType },
    ]
    const response = { requestId, responseCode: 200, responseHeaders, body: body.toString('base64') }
    setTimeout(() => network.send('Fetch.fulfillRequest', response), afterMs)
  })
  // Switched on after the handler is in place, since a paused request stays so until it is
  // answered.
  await network.send('Fetch.enable', { patterns: [{ urlPattern: 'https://fonts.googleapis.com/*' }] })
}

test('a frame waits for letters that come with a file of their own', async () => {
  const { page } = app
  await answerForFonts(page)
  const titled = (text: string) => {
    const props = { text, fontFamily: 'Open Sans' }
    const clips = [{ id: text, type: 'text', start: 0, duration: 4, props }]
    return [{ id: 't', name: 't', type: 'video', clips }] as EditorState['tracks']
  }
  await page.waitForFunction('globalThis.preview')
  const show = (text: string) =>
    page.evaluate(async (tracks) => {
      preview.show({ tracks, media: [] }, true)
      await preview.api.settle()
      return [...document.fonts].filter(({ family }) => family.includes('Open')).map(({ status }) => status)
    }, titled(text))
  // In the order of the style sheet. "Boot" needs the first range only; Ł (U+0141) and ź (U+017A)
  // need the second as well.
  expect(await show('Boot')).toEqual(['loaded', 'unloaded'])
  expect(await show('Łódź')).toEqual(['loaded', 'loaded'])
})
