import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Layer, writePsdUint8Array } from 'ag-psd'
import type { ElementHandle } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { foldersIn, pressKeys, testFolder, timelineFileIn } from './helpers'

const folder = testFolder('graphics-import')
let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'graphic-window', ...foldersIn(folder) })
  await app.page.waitForFunction('globalThis.graphicWorkbench')
})
afterAll(() => app.stop())

const importFile = async (path: string) => {
  await app.page.locator('::-p-aria(Medien)').click()
  const chooser = await app.page.waitForSelector('input[type=file][accept*=".psd"]')
  await (chooser as ElementHandle<HTMLInputElement>).uploadFile(path)
}

const area = (
  name: string,
  [left, top, width, height]: number[],
  rgb: number[],
  more: Partial<Layer> = {},
) => {
  const data = new Uint8ClampedArray(width! * height! * 4)
  for (let i = 0; i < data.length; i += 4) data.set([...rgb, 255], i)
  const imageData = { width: width!, height: height!, data }
  return { name, left, top, right: left! + width!, bottom: top! + height!, imageData, ...more } as Layer
}

test('a layered picture comes in as clips on tracks of their own, where they were', async () => {
  const { page } = app
  const path = join(folder, 'Plakat.psd')
  const children = [
    area('Grund', [0, 0, 960, 540], [20, 60, 120]),
    area('Licht', [240, 135, 480, 270], [200, 100, 0], { blendMode: 'screen' }),
  ]
  writeFileSync(path, writePsdUint8Array({ width: 960, height: 540, children }))
  await importFile(path)
  await page.waitForFunction(
    () => document.querySelectorAll('[data-track-type=video] [data-clip-id]').length === 2,
  )
  await pressKeys(page, 'Control+KeyS')
  await page.waitForSelector('[title^="Gespeichert um"]')
  const { tracks } = JSON.parse(readFileSync(timelineFileIn(folder), 'utf8'))
  const [light, ground] = tracks.map((track: { name: string; clips: object[] }) => ({
    ...track.clips[0],
    track: track.name,
  }))
  expect(light).toMatchObject({ track: 'Licht', blendMode: 'screen' })
  expect(ground).toMatchObject({ track: 'Grund' })
  expect(light.url).toMatch(/^local-media:/)
})
