import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startWeb, THINGS } from '@/platform/standins/web'
import { type RunningApp, startApp } from './app'
import { ffmpeg, foldersIn, prepareTests, testFolder } from './helpers'
import '@/ui/app/lookups.dev'

const folder = testFolder('lookups')
let web: Awaited<ReturnType<typeof startWeb>>
let app: RunningApp
prepareTests(async () => {
  web = await startWeb()
  app = await startApp({ devPage: 'lookups', ...foldersIn(folder), env: web.env })
  await app.page.waitForFunction('globalThis.lookups')
})

const HARBOUR = THINGS[0]!
const FORMATS = ['png', 'jpg', 'gif', 'webp', 'bmp', 'avif', 'svg', 'heic'] as const

/** The colour in the middle of a picture, as the page decodes it. */
const colourOf = (address: string) =>
  app.page.evaluate(async (from) => {
    // Moves the picture so that its middle falls on the only pixel of the canvas: one of 1600 ×
    // 900 is drawn at -800, -450. The fourth byte, its opacity, is dropped.
    const picture = await createImageBitmap(await (await fetch(from)).blob())
    const context = new OffscreenCanvas(1, 1).getContext('2d')!
    context.drawImage(picture, -picture.width / 2, -picture.height / 2)
    return [...context.getImageData(0, 0, 1, 1).data].slice(0, 3)
  }, address)

test('pictures of any format become ones that a model sees and a project keeps', async () => {
  const { page } = app
  const created = await page.evaluate(() => desktopApi!.projectAPI.create('Funde', {}))
  const { projectPath } = created as { projectPath: string }
  const kept: Record<string, unknown> = {}
  for (const format of FORMATS) {
    const address = web.pictureOf(HARBOUR, format, '1600x900')
    const seen = await page.evaluate((from) => lookups.readPicture(from), address)
    // A failure is turned into its message inside the page, so `saved` is either a picture or a
    // string. HEIC is the one format for which the string is expected.
    const saved = await page.evaluate(
      (path, from) => lookups.downloadPicture(path, from).catch((error: Error) => error.message),
      projectPath,
      address,
    )
    if (format === 'heic') {
      expect(saved).toBe('Bild ist HEIC, kein Rasterbild, und konnte nicht umgewandelt werden')
      continue
    }
    expect(seen).toMatch(/^data:image\/jpeg/)
    // What the model sees is a JPEG, which does not keep colours exactly. So each channel may be
    // up to 23 off: for 0xa0, which is 160, anything from 137 to 183 passes.
    const [red, green, blue] = await colourOf(seen)
    for (const [level, meant] of [
      [red, 0xa0],
      [green, 0x62],
      [blue, 0x2d],
    ])
      expect(Math.abs(level! - meant!)).toBeLessThan(24)
    const { path, width, height } = saved as { path: string; width: number; height: number }
    kept[format] = [path.split('.').at(-1), width, height]
  }
  // PNG, JPEG, GIF and WebP keep their format, the others end as PNG. The SVG comes out 1920 wide
  // although 1600 was asked for. HEIC is missing because the loop goes on before noting it.
  expect(kept).toEqual({
    png: ['png', 1600, 900],
    jpg: ['jpg', 1600, 900],
    gif: ['gif', 1600, 900],
    webp: ['webp', 1600, 900],
    bmp: ['png', 1600, 900],
    avif: ['png', 1600, 900],
    svg: ['png', 1920, expect.any(Number)],
  })
})

test('a script’s things are looked up through the host', async () => {
  // The answer is keyed by the `id` handed in, not by the name.
  const found = await app.page.evaluate(() =>
    lookups.researchEntities([{ id: 'tower', name: 'Eiffel Tower', kind: 'object', real: true }]),
  )
  expect(found.tower).toMatchObject({ title: 'Eiffel Tower', photo: { source: 'commons.wikimedia.org' } })
})

test('a stretch is laid on one shot, and all its frames at once say the same as one by one', async () => {
  mkdirSync(join(folder, 'projects'), { recursive: true })
  const film = join(folder, 'projects/cut.mp4')
  // Two plain shots of 3.2 and 6.8 seconds make a film of 10 seconds with its one cut at 3.2.
  const shots = ['red:s=320x180:r=25:d=3.2', 'navy:s=320x180:r=25:d=6.8'].flatMap((shot) => [
    ...['-f', 'lavfi', '-i', `color=${shot}`],
  ])
  // Noise that changes over time keeps the frames of a shot from being identical, as in a real
  // film.
  ffmpeg(...shots, '-filter_complex', 'concat=n=2,noise=alls=8:allf=t', '-pix_fmt', 'yuv420p', film)
  // Four seconds from the preferred second 2 would run to 6, across the cut. 40 frames over 10
  // seconds lie 0.25 apart, so the first one after 3.2 is at 3.25, and the stretch ends at 7.25.
  const wanted = { from: 0, to: 10, seconds: 4, prefer: 2 }
  // Both ways of reading the frames have to meet the very same expectation.
  for (const isWhole of [true, false]) {
    const found = await app.page.evaluate(
      (file, span, whole) => lookups.steadySection(file, span, whole),
      film,
      wanted,
      isWhole,
    )
    expect(found).toEqual({ startS: 3.25, endS: 7.25, clean: true, cuts: 1, frames: 40 })
  }
})
