import { readFileSync } from 'node:fs'
import type { HTTPRequest } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EditorState } from '@/common/project'
import { type RunningApp, startApp } from './app'
import './preview-page'

const SUBSETS = { latin: 'U+0000-00FF', 'latin-ext': 'U+0100-02AF' }
const SLOW_MS = 1000

let app: RunningApp
beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
})
afterAll(() => app?.stop())

/** The service of fonts, whose files with rarer letters come late. */
function answer(request: HTTPRequest) {
  const { hostname, pathname, origin } = new URL(request.url())
  if (hostname !== 'fonts.googleapis.com') return request.continue()
  const headers = { 'access-control-allow-origin': '*' }
  const subset = pathname.slice(1)
  if (subset in SUBSETS) {
    const body = readFileSync(`node_modules/@fontsource/anton/files/anton-${subset}-400-normal.woff2`)
    return setTimeout(() => request.respond({ body, headers, contentType: 'font/woff2' }), SLOW_MS)
  }
  const faces = Object.entries(SUBSETS).map(
    ([name, range]) =>
      `@font-face { font-family: "Open Sans"; src: url(${origin}/${name}) format("woff2"); unicode-range: ${range} }`,
  )
  return request.respond({ body: faces.join('\n'), headers, contentType: 'text/css' })
}

test('a frame waits for letters that come with a file of their own', async () => {
  const { page } = app
  await page.setRequestInterception(true)
  page.on('request', answer)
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
  expect(await show('Boot')).toEqual(['loaded', 'unloaded'])
  expect(await show('Łódź')).toEqual(['loaded', 'loaded'])
})
