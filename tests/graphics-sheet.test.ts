import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'

declare global {
  var compareBlur: (() => Record<string, number>) | undefined
  var compareCompositors: (() => Record<string, number>) | undefined
  var compareEnlarged: (() => Record<string, number>) | undefined
  var compareFarLetters: (() => Record<string, number>) | undefined
  var compareParts: (() => Record<string, number>) | undefined
  var compareSharpness: (() => Record<string, number>) | undefined
  var compareWithLottie: (() => Record<string, { difference: number; warnings: string[] }>) | undefined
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

test('texts and shapes are as sharp as if they were drawn straight into the picture', async () => {
  const differences = await app.page.evaluate(() => compareSharpness!())
  expect(Object.entries(differences).filter(([, most]) => most > 8)).toEqual([])
})

test('a small composition is as sharp in an enlarged graphic as its layers alone', async () => {
  const differences = await app.page.evaluate(() => compareEnlarged!())
  expect(Object.entries(differences).filter(([, most]) => most > 8)).toEqual([])
})

test('a blurred movement is the mean of its moments, however it goes', async () => {
  const differences = await app.page.evaluate(() => compareBlur!())
  expect(Object.keys(differences).length).toBeGreaterThan(6)
  expect(Object.entries(differences).filter(([, most]) => most > 5)).toEqual([])
})

test('what is seen of an enlarged graphic looks the same as in all of it', async () => {
  const differences = await app.page.evaluate(() => compareParts!())
  expect(Object.keys(differences).length).toBeGreaterThan(6)
  expect(Object.entries(differences).filter(([, most]) => most > 3)).toEqual([])
})

test('styles stay whole on letters that are far from their layer', async () => {
  const differences = await app.page.evaluate(() => compareFarLetters!())
  expect(Object.entries(differences).filter(([, most]) => most > 2)).toEqual([])
})

test('an adjustment layer above nothing changes nothing', async () => {
  const scene = await app.page.$('::-p-xpath(//figure[contains(., "über nichts")]//canvas)')
  const colour = await scene!.evaluate((drawn) => {
    const copy = new OffscreenCanvas(1, 1).getContext('2d')!
    copy.drawImage(drawn as HTMLCanvasElement, 0, 0, 1, 1)
    return [...copy.getImageData(0, 0, 1, 1).data]
  })
  expect(colour).toEqual([0x22, 0x26, 0x2e, 255])
})

test('graphics look the same after they were handed out as Lottie and taken in again', async () => {
  const scenes = await app.page.evaluate(() => compareWithLottie!())
  const whole = Object.entries(scenes).filter(([, { warnings }]) => warnings.length === 0)
  expect(whole.length).toBeGreaterThan(6)
  expect(whole.filter(([, { difference }]) => difference > 2)).toEqual([])
})
