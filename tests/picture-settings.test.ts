import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import type { RunningApp } from './app'
import { onPicture, prepareTests, pressKeys, startWithFilm, testFolder } from './helpers'

const folder = testFolder('picture')
let app: RunningApp
let page: Page

prepareTests(async () => {
  app = await startWithFilm(folder)
  page = app.page
})

const at = (x: number, y: number) => onPicture(page, x, y)
const layer = (property: string) =>
  page.$eval(
    '[data-preview-container] [data-clip-id] [data-mask-box] > [style*=transform]',
    (element, name) => getComputedStyle(element).getPropertyValue(name),
    property,
  )
const handle = (name: string) =>
  page.$eval(`[data-crop-handle=${name}]`, (grip): [number, number] => {
    const { x, y, width, height } = grip.getBoundingClientRect()
    return [x + width / 2, y + height / 2]
  })
const press = (text: string) => page.locator(`aside ::-p-text(${text})`).click()

test('two quick presses crop the film on the picture, in one step back', async () => {
  await page.mouse.click(...(await at(70, 70)))
  await page.mouse.click(...(await at(70, 70)), { count: 2, delay: 20 })
  await page.waitForSelector('[data-testid=crop-tool]')
  await page.mouse.move(...(await handle('tl')))
  await page.mouse.down()
  await page.mouse.move(...(await at(25, 10)), { steps: 8 })
  await page.mouse.up()
  expect(await layer('clip-path')).toBe('none')
  await page.keyboard.press('Escape')
  await vi.waitFor(async () =>
    expect(await layer('clip-path')).toMatch(/^inset\((9|10)[.\d]*% 0% 0% 2[45][.\d]*%\)$/),
  )
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect(await layer('clip-path')).toBe('none'))
})

test('what is cropped on the picture is cropped of all chosen films', async () => {
  await pressKeys(page, 'Control+KeyD')
  await page.waitForFunction(
    () => document.querySelectorAll('[data-track-type=video] [data-clip-id]').length === 2,
  )
  await pressKeys(page, 'Control+KeyA')
  await press('Frame')
  await press('Im Bild zuschneiden')
  await page.waitForSelector('[data-testid=crop-tool]')
  await page.mouse.move(...(await handle('ml')))
  await page.mouse.down()
  await page.mouse.move(...(await at(25, 50)), { steps: 8 })
  await page.mouse.up()
  await page.keyboard.press('Escape')
  const isCropped = async () => expect(await layer('clip-path')).toMatch(/^inset\(0% 0% 0% 2[45][.\d]*%\)$/)
  const shown = () =>
    page.$eval('[data-preview-container] [data-clip-id]', (one) => one.getAttribute('data-clip-id'))
  const clips = await page.$$eval('[data-track-type=video] [data-clip-id]', (all) =>
    all
      .sort((one, other) => one.getBoundingClientRect().x - other.getBoundingClientRect().x)
      .map((clip) => clip.getAttribute('data-clip-id')),
  )
  for (const [key, clip] of [
    ['Home', clips[0]],
    ['ArrowDown', clips[1]],
  ] as const) {
    await page.keyboard.press(key)
    await vi.waitFor(async () => expect(await shown()).toBe(clip))
    await vi.waitFor(isCropped)
  }
  for (const _ of ['crop', 'copy']) await pressKeys(page, 'Control+KeyZ')
  await page.keyboard.press('Home')
  await vi.waitFor(async () => expect(await layer('clip-path')).toBe('none'))
})

test('the inspector gives a clip another format, mixes it and makes it livelier', async () => {
  if (!(await page.$('aside [role=tablist][aria-label=Kategorie]')))
    await page.locator('[data-track-type=video] [data-clip-id]').click()
  await press('Frame')
  await page.click('button[aria-label="Bildformat dieses Clips"]')
  await page.locator('[role^=menuitem]::-p-text(1:1), [role=option]::-p-text(1:1)').click()
  await vi.waitFor(async () => expect(await layer('clip-path')).toBe('inset(0% 21.88%)'))
  await page.click('button[aria-label="Oben rechts"]')
  await page.click('button[aria-label="Auf Box begrenzen"]')
  await press('Layer')
  await page.click('button[aria-label=Mischmodus]')
  await page
    .locator(
      '[role^=menuitem]::-p-text(Negativ multiplizieren), [role=option]::-p-text(Negativ multiplizieren)',
    )
    .click()
  const mixed = '[data-preview-container] [data-clip-id][style*="mix-blend-mode: screen"]'
  await page.waitForSelector(mixed)
  await press('Qualität')
  const seen = async () =>
    String(await (await page.$('[data-preview-container]'))!.screenshot({ encoding: 'base64' }))
  const before = await seen()
  await page.click('button[aria-label="Verbessern"]')
  await vi.waitFor(async () => expect(await seen()).not.toBe(before))
})
