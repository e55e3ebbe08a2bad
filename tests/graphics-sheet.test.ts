import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'

declare global {
  var compareCompositors: (() => Record<string, number>) | undefined
}

let app: RunningApp
beforeAll(async () => {
  app = await startApp({ devPage: 'graphics-sheet' })
  await app.page.waitForSelector('figure canvas')
})
afterAll(() => app.stop())

test('every blend mode looks the same with and without a graphics card', async () => {
  const differences = await app.page.evaluate(() => compareCompositors!())
  expect(Object.keys(differences)).toHaveLength(38)
  expect(Object.entries(differences).filter(([, most]) => most > 2)).toEqual([])
})
