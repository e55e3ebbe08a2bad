/*
 * Compares what the preview shows with what an export draws, and checks when the preview draws
 * anew and when it leaves a picture alone. The tests share one colourful film and one page. They
 * build a timeline around a single clip, hand it to the page, seek, and wait until it has settled
 * before pixels are read. Some read the canvas itself; others take a screenshot, because colours
 * can also be laid on by the page outside the canvas. The last test crashes the graphics process
 * of the browser they share.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EditorState, EffectInstance, MediaItem } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'

let app: RunningApp
let path: string

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
  const folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  path = join(folder, 'colours.mp4')
  const source = ['-f', 'lavfi', '-i', 'testsrc2=s=960x540:r=25:d=2']
  // Names the colour space in the file, so that no reader has to guess it from the size of the
  // picture.
  const colours = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709']
  ffmpeg(...source, '-pix_fmt', 'yuv420p', ...colours, path)
})
afterAll(() => app?.stop())

/**
 * The effect id doubles as the instance id, so a stack built with this should hold an effect just
 * once.
 */
const effect = (effectId: string, params: Record<string, unknown>): EffectInstance => ({
  instanceId: effectId,
  effectId,
  name: effectId,
  enabled: true,
  params,
  keyframes: {},
})

/**
 * Builds new clips and tracks at each call; tests below change the clip they get without touching
 * another test's state.
 */
const timelineOf = (effectInstances: EffectInstance[]): Partial<EditorState> => ({
  fps: 25,
  canvasWidth: 960,
  canvasHeight: 540,
  tracks: [
    {
      id: 't',
      name: 'Main Track',
      type: 'video',
      clips: [{ id: 'c', type: 'video', mediaId: 'm', start: 0, duration: 2, effectInstances }],
    },
  ],
  media: [
    { id: 'm', name: 'm', type: 'video', path, fps: 25, duration: 2, width: 960, height: 540 } as MediaItem,
  ],
})

const STACK = [
  effect('exposure', { exposure: 0.4 }),
  effect('tint', { amount: 30 }),
  effect('hue-saturation', { masterHue: 40 }),
]

test.each([
  ['effects', STACK],
  ['channels', [effect('channel-mixer', { redRed: 90 })]],
])('a film shows a clip’s %s as the preview does', async (_, effects) => {
  // Counts inside the page and hands back five numbers, instead of sending two pictures of about
  // two million codes each.
  const differences = await app.page.evaluate(async (state) => {
    const pictures: Uint8ClampedArray[] = []
    // The order gives the two pictures their names below: first the preview, then the export.
    for (const isExport of [false, true]) {
      preview.show(state, isExport)
      preview.seek(0.8)
      await preview.api.settle()
      const canvas = document.querySelector<HTMLCanvasElement>('canvas[data-frame-ready]')!
      pictures.push(canvas.getContext('2d')!.getImageData(0, 0, 960, 540).data)
    }
    const [shown, exported] = pictures as [Uint8ClampedArray, Uint8ClampedArray]
    const counts = [0, 0, 0, 0, 0]
    // Sorts the codes by how far they lie apart: 0, 1, 2, 3, and all from 4 upwards in the last
    // place. Alpha is counted as well.
    for (const [i, code] of shown.entries()) counts[Math.min(4, Math.abs(code - exported[i]!))]!++
    return counts
  }, timelineOf(effects))
  // Player and decoder round differently, mostly where a colour is as strong as it can be.
  const [same, next, , , far] = differences as [number, number, number, number, number]
  // Of 2,073,600 codes at most 207 may be off by 4 or more, and over 99 in a hundred must be equal
  // or next to each other.
  expect(far).toBeLessThan(960 * 540 * 4 * 0.0001)
  expect(same + next).toBeGreaterThan(960 * 540 * 4 * 0.99)
})

test('a moved slider changes the picture at once', async () => {
  const states = [0, 10, 20, 30].map((amount) => timelineOf([effect('fade', { amount })]))
  const greys = await app.page.evaluate(async (states) => {
    preview.show(states[0]!)
    preview.seek(0.8)
    await preview.api.settle()
    return states.map((state) => {
      // Nothing is awaited between showing the state and reading the pixel, so the canvas must be
      // drawn before show returns.
      preview.show(state)
      const canvas = document.querySelector<HTMLCanvasElement>('canvas[data-frame-ready]')!
      return canvas.getContext('2d')!.getImageData(480, 270, 1, 1).data[0]!
    })
  }, states)
  // Each grey less the one before it: every move of the slider has to lighten the middle pixel by
  // more than 4 codes.
  const steps = greys.slice(1).map((grey, i) => grey - greys[i]!)
  for (const step of steps) expect(step).toBeGreaterThan(4)
})

test.each([
  ['film', 'blur'],
  // Another picture at each moment.
  ['film', 'grain'],
  ['title', 'glow'],
])('a title that is written over a standing %s doesn’t draw its effects anew: %s', async (kind, id) => {
  const film = timelineOf([effect(id, {})])
  // The clip below becomes a title of its own and keeps its effect, so a standing text is tested
  // like a standing film.
  if (kind === 'title') Object.assign(film.tracks![0]!.clips[0]!, { type: 'text', props: { text: 'Unten' } })
  // The states are what the timeline holds after each letter somebody types.
  const states = ['G', 'Gr', 'Grü', 'Grün'].map((text) => {
    const title = { id: 'title', type: 'text' as const, start: 0, duration: 2, props: { text } }
    return {
      ...film,
      tracks: [{ id: 'over', name: 'Text', type: 'text' as const, clips: [title] }, ...film.tracks!],
    }
  })
  const drawn = await app.page.evaluate(async (states) => {
    preview.show(states[0]!)
    preview.seek(0.8)
    await preview.api.settle()
    const canvas = document.querySelector<HTMLCanvasElement>(
      'canvas[data-frame-ready], canvas[layoutsubtree]',
    )!
    const context = canvas.getContext('2d')!
    // Whoever draws it begins by emptying it.
    const isMarked = () => [...context.getImageData(4, 4, 1, 1).data].join() === '255,0,0,255'
    // Paints a red corner and looks again after 700 milliseconds, until no late drawing has wiped
    // it away. From then on a lost mark can only come from the changes that follow.
    do {
      context.fillStyle = '#f00'
      context.fillRect(0, 0, 9, 9)
      await new Promise((resolve) => setTimeout(resolve, 700))
    } while (!isMarked())
    for (const state of states.slice(1)) {
      preview.change(state)
      await preview.onScreen()
    }
    // The text goes back with the mark: an untouched canvas proves something only if the new
    // titles really arrived.
    return { isMarked: isMarked(), text: document.querySelector('[data-preview-container]')!.textContent }
  }, states)
  expect(drawn.text).toContain('Grün')
  expect(drawn.isMarked).toBe(true)
})

test('a slow effect on a standing film comes to an end while the page goes on changing', async () => {
  const film = timelineOf([effect('time-displacement', { frames: 10 })])
  const drawn = await app.page.evaluate(async (film) => {
    preview.show(film)
    preview.seek(0.8)
    await preview.api.settle()
    const canvas = document.querySelector<HTMLCanvasElement>('canvas[data-frame-ready]')!
    const context = canvas.getContext('2d')!
    // This time nothing waits for the page to settle, so the slow effect is still to be drawn when
    // the titles begin to change.
    preview.seek(1.2)
    let drawn = 0
    for (let i = 0; i < 30; i++) {
      // The mark is set afresh in each round, so a round counts only if the film's canvas was
      // drawn during it.
      context.fillStyle = '#f00'
      context.fillRect(0, 0, 9, 9)
      const title = { id: 'title', type: 'text' as const, start: 0, duration: 2, props: { text: `${i}` } }
      const over = { id: 'over', name: 'Text', type: 'text' as const, clips: [title] }
      preview.change({ ...film, tracks: [over, ...film.tracks!] })
      await preview.onScreen()
      if ([...context.getImageData(4, 4, 1, 1).data].join() !== '255,0,0,255') drawn++
    }
    return drawn
  }, film)
  // Drawing the film again for every title would bring the count towards 30. Fewer than half is
  // allowed, for the rounds until it has come to its end.
  expect(drawn).toBeLessThan(15)
})

test('colour sliders and curves look the same alone and beside an effect', async () => {
  // A curve with fixed ends whose middle is moved: 0.65 lifts the middle tones, 0.4 lowers them.
  const points = (y: number) => [
    { x: 0, y: 0 },
    { x: 0.5, y },
    { x: 1, y: 1 },
  ]
  const simpleColor = {
    adjust: { color: { temperature: 30, richness: 20 }, light: { contrast: 15 } },
    curves: { rgb: { points: points(0.65) }, blau: { points: points(0.4) } },
  }
  const pictures: Buffer[] = []
  // An exposure of 0 changes no colour by itself. The two pictures differ just in whether the clip
  // has an effect beside its sliders and curves.
  for (const effects of [[], [effect('exposure', { exposure: 0 })]]) {
    const state = timelineOf(effects)
    state.tracks![0]!.clips[0]!.props = { simpleColor }
    await app.page.evaluate(async (state) => {
      preview.show(state)
      preview.seek(0.8)
      await preview.api.settle()
      await preview.onScreen()
    }, state)
    const picture = join(app.projectsRoot, 'curves.png')
    // A screenshot shows what the viewer sees, including colours the page lays over the canvas,
    // which its own pixels would lack.
    await (await app.page.$('[data-preview-container]'))!.screenshot({ path: picture as `${string}.png` })
    // Averages the picture down to 96 by 54, so that single pixels along edges don't decide.
    pictures.push(
      ffmpeg('-i', picture, '-vf', 'scale=96:54:flags=area', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'),
    )
  }
  const [filtered, drawn] = pictures as [Buffer, Buffer]
  const differences = [...filtered].map((code, i) => Math.abs(code - drawn[i]!)).sort((a, b) => a - b)
  // There are 96 * 54 * 3 = 15,552 codes. The sorted one at 98 in a hundred, number 15,240, must
  // be below 8, which leaves about 300 for outliers.
  expect(differences[Math.floor(differences.length * 0.98)]).toBeLessThan(8)
})

test.each<[string, object, EffectInstance[]]>([
  ['sliders', { simpleColor: { adjust: { color: { richness: -100 } } } }, []],
  ['effects', {}, [effect('grayscale', { amount: -100 })]],
])('what fills the frame beside a picture has its colours: %s', async (_, props, effects) => {
  // Half the height makes the frame 960 by 270. The film fits into it 480 wide, which leaves a
  // quarter of the width free on either side.
  const state = { ...timelineOf(effects), canvasHeight: 270 }
  state.tracks![0]!.clips[0]!.props = { ...props, bgBlur: { enabled: true } }
  for (const isExport of [false, true]) {
    await app.page.evaluate(
      async (state, isExport) => {
        preview.show(state, isExport)
        preview.seek(0.8)
        await preview.api.settle()
        await preview.onScreen()
      },
      state,
      isExport,
    )
    const picture = join(app.projectsRoot, 'ground.png')
    await (await app.page.$('[data-preview-container]'))!.screenshot({ path: picture as `${string}.png` })
    // The left fifth lies within that free quarter, so nothing of the film itself is measured.
    const side = ['-vf', 'crop=iw/5:ih:0:0,scale=8:8:flags=area', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
    const codes = [...ffmpeg('-i', picture, ...side)]
    // Black would pass as grey below, so first something bright has to be there.
    expect(Math.max(...codes)).toBeGreaterThan(60)
    // Compares each code with the red of its own pixel, for code 5 that is code 3. Colours taken
    // away fully leave all three nearly equal.
    for (const [i, code] of codes.entries()) expect(Math.abs(code - codes[i - (i % 3)]!)).toBeLessThan(4)
  }
})

test('a film that is larger than its project keeps the pixels of footage with effects', async () => {
  const small = { ...timelineOf([effect('sharpen', { amount: 20 })]), canvasWidth: 240, canvasHeight: 135 }
  const widths = await app.page.evaluate(async (state) => {
    const widths: number[] = []
    // Film first, then monitor: the names below rely on this order.
    for (const isExport of [true, false]) {
      preview.show(state, isExport)
      preview.seek(0.8)
      await preview.api.settle()
      widths.push(document.querySelector<HTMLCanvasElement>('canvas[data-frame-ready]')!.width)
    }
    return [...widths, document.querySelector('[data-preview-container]')!.getBoundingClientRect().width]
  }, small)
  const [film, monitor, shown] = widths as [number, number, number]
  // The page must show the picture at more than twice the project's 240 pixels, or the next line
  // would prove little.
  expect(shown).toBeGreaterThan(480)
  // The film needs as many pixels as are shown, but no more than the footage has: shown 700 wide
  // it must exceed 698, shown 1200 wide 958.
  expect(film).toBeGreaterThan(Math.min(shown, 960) - 2)
  expect(monitor).toBe(240)
})

test('a picture that stands is seen again when the graphics card was away', async () => {
  const { page } = app
  await page.evaluate(async (state) => {
    preview.show(state, false)
    preview.seek(0.8)
    await preview.api.settle()
  }, timelineOf(STACK))
  const light = () =>
    page.evaluate(() => {
      // Shrinks the picture into one pixel of a separate canvas and takes its strongest colour;
      // alpha is left out.
      const copy = new OffscreenCanvas(1, 1).getContext('2d')!
      copy.drawImage(document.querySelector('canvas[data-frame-ready]')!, 0, 0, 1, 1)
      return Math.max(...copy.getImageData(0, 0, 1, 1).data.slice(0, 3))
    })
  const before = await light()
  const browser = await page.browser().target().createCDPSession()
  // Listens before the crash, so the event can't slip by. It doesn't bubble, hence the capturing
  // listener on the window.
  const isBack = page.evaluate(
    () => new Promise((resolve) => addEventListener('contextrestored', () => resolve(true), true)),
  )
  await browser.send('Browser.crashGpuProcess')
  await isBack
  // The event only says that the canvas can be drawn on again; the picture may come later, so this
  // asks until the light is back.
  await expect.poll(light).toBe(before)
})
