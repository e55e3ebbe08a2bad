/*
 * Clips are drawn in the preview page of a running app, and single pixels of a screenshot are
 * compared with the expected colours. One app serves all tests: it starts once, and each call of
 * `coloursAt` shows a new timeline in the same page, so calls must be awaited one after another.
 * Where colours say too little, a test calls `coloursAt` with no places, just to draw, and then
 * measures the SVG left in the page. The block under `describe.each` runs with export mode off and
 * on.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { EditorState, TimelineClip } from '@/common/project'
import { SHAPE_PRESETS, shapePresetProps } from '@/ui/render/shapes'
import { type RunningApp, startApp } from './app'
import './preview-page'

let app: RunningApp
beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  // The page sets this global itself, and `coloursAt` uses it inside the page, so no test may
  // begin before it is there.
  await app.page.waitForFunction('globalThis.preview')
})
afterAll(() => app.stop())

const SQUARE = {
  shape: { shapeType: 'rectangle', width: 200, height: 200 },
  fill: { type: 'solid', color: '#ff0000' },
}

/**
 * Puts each clip on a track of its own, with ids from its index, so clips may overlap in time. The
 * spread comes last, so a clip can replace its type, its start at 0 or its 4 seconds.
 */
const timelineOf = (clips: Partial<TimelineClip>[]): Partial<EditorState> => ({
  fps: 30,
  tracks: clips.map((clip, i) => ({
    id: `t${i}`,
    name: `t${i}`,
    type: 'video',
    clips: [{ id: `c${i}`, type: 'shape', start: 0, duration: 4, ...clip }],
  })),
})

/** Draws the clips and answers the colours at places of the canvas, counted from its middle. */
async function coloursAt(
  clips: Partial<TimelineClip>[],
  places: [x: number, y: number][],
  { time = 0, exportMode = false } = {},
) {
  // Runs in the page and returns where the canvas lies. A CSS transform changes the measured width
  // but not `offsetWidth`, so their quotient is the factor from canvas units to screen.
  const scale = await app.page.evaluate(
    async (state, time, exportMode) => {
      preview.show(state, exportMode)
      preview.seek(time)
      await preview.api.settle()
      await preview.onScreen()
      const canvas = document.querySelector<HTMLElement>('[data-preview-container]')!
      const { left, top, width } = canvas.getBoundingClientRect()
      return { left, top, scale: width / canvas.offsetWidth }
    },
    timelineOf(clips),
    time,
    exportMode,
  )
  // Base64, since arguments reach the page as serialised values. The page then decodes the PNG
  // itself, which spares a decoder in Node.
  const picture = await app.page.screenshot({ encoding: 'base64' })
  return app.page.evaluate(
    async (picture, { left, top, scale }, places) => {
      const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob())
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!
      context.drawImage(bitmap, 0, 0)
      // Screenshot pixels per CSS pixel, 2 on a display of double density.
      const ratio = bitmap.width / innerWidth
      return places.map(([x, y]) => {
        // 960 and 540 are the middle of a 1920×1080 canvas. With left and top 0, scale 0.5 and
        // ratio 1, the place [20, 0] is read at pixel (490, 270).
        const at = [left + (960 + x) * scale, top + (540 + y) * scale].map((place) => place * ratio)
        const [r, g, b] = context.getImageData(Math.round(at[0]!), Math.round(at[1]!), 1, 1).data
        // Each channel becomes f above 127 and 0 otherwise, so small differences in rendering
        // don't matter: #ff0000 reads as f00.
        return [r, g, b].map((code) => (code! > 127 ? 'f' : '0')).join('')
      })
    },
    picture,
    scale,
    places,
  )
}

describe.each([
  ['the window', false],
  ['a film', true],
])('in %s', (_, exportMode) => {
  test('code moves a shape', async () => {
    const leftWith = async (customCode: string) => {
      const expressions = { posX: { type: 'custom', customCode } }
      await coloursAt([{ props: { ...SQUARE, expressions } }], [], { time: 0.5, exportMode })
      return app.page.$eval('svg[role=img] path', (shape) => {
        const canvas = shape.closest<HTMLElement>('[data-preview-container]')!
        // Divided by the scale to get canvas units. The canvas's own distance from the window edge
        // stays in, but drops out when two results are subtracted.
        return (
          shape.getBoundingClientRect().left / (canvas.getBoundingClientRect().width / canvas.offsetWidth)
        )
      })
    }
    const place = await leftWith('0')
    // At 0.5 seconds this is sin(1) · 20 = 16.83. One digit of precision allows a difference below
    // 0.05.
    expect((await leftWith('return Math.sin(time * 2) * 20;')) - place).toBeCloseTo(16.83, 1)
  })

  test('a shape is stretched around its own point, then turned, and follows its keyframes', async () => {
    const keyframes = {
      'shape.width': [
        { time: 0, value: 0 },
        { time: 2, value: 400 },
      ],
    }
    // The edges at -100 and 100 lie 100 and 300 from the anchor; doubled, that is 200 and 600,
    // hence 0 and 400. The height stays 200, so y = 90 is still inside.
    const props = { ...SQUARE, anchorX: -200, scaleX: 200 }
    // Half way the square is 200 wide; doubled around x = -200 it reaches from 0 to 400.
    const places: [number, number][] = [
      [-20, 0],
      [20, 0],
      [380, 90],
      [420, 0],
    ]
    expect(await coloursAt([{ props, keyframes }], places, { time: 1, exportMode })).toEqual([
      '000',
      'f00',
      'f00',
      '000',
    ])
  })

  test('trims, copies, modifiers, gradients and effects show', async () => {
    const ring = {
      shape: { shapeType: 'ellipse', radiusX: 100, radiusY: 100 },
      fill: { type: 'none' },
      stroke: { color: '#00ff00', width: 20, lineCap: 'butt' },
      trimPaths: { start: 0, end: 50, offset: 0 },
      posX: -600,
    }
    // The copies have their middles at -200, 100 and 400 and reach 100 to each side, so -50 falls
    // in the gap between the first two.
    const copies = {
      ...SQUARE,
      repeater: { copies: 3, transform: { posX: 300, posY: 0, startOpacity: 100, endOpacity: 100 } },
      posX: -200,
    }
    const gradient = {
      ...SQUARE,
      fill: {
        type: 'linear-gradient',
        gradient: {
          angle: 0,
          stops: [
            { offset: 0, color: '#0000ff' },
            { offset: 1, color: '#00ff00' },
          ],
        },
      },
      effects: [{ type: 'stroke', params: { color: '#ffffff', width: 20 } }],
      posY: 300,
    }
    // The first two places are the top and bottom of the ring, of which half is trimmed away. The
    // last lies 17 beyond the corner (-100, 200) both ways, so 24 from it and outside an outline
    // of 20.
    const places: [number, number][] = [
      [-600, -100],
      [-600, 100],
      [-200, 0],
      [400, 0],
      [-50, 0],
      [-90, 300],
      [90, 300],
      [-110, 300],
      // An outline is as wide round a corner as beside it.
      [-117, 183],
    ]
    const clips = [ring, copies, gradient].map((props) => ({ props }))
    expect(await coloursAt(clips, places, { exportMode })).toEqual([
      '0f0',
      '000',
      'f00',
      'f00',
      '000',
      '00f',
      '0f0',
      'fff',
      '000',
    ])
  })

  test('a shape sends out particles', async () => {
    const props = {
      ...SQUARE,
      fill: { type: 'none' },
      particleEmitter: {
        rate: 20,
        lifetime: 2,
        speed: 200,
        speedVariance: 0,
        direction: 0,
        spread: 0,
        gravity: 0,
        size: 50,
        sizeVariance: 0,
        color: '#ff0000',
        colorEnd: '#ff0000',
        opacityEnd: 100,
      },
    }
    // At 200 a second and 20 particles a second they follow each other at a distance of 10, and
    // after 1.5 seconds the first is 300 away. Being 50 in size, they leave no gap at 150; with no
    // spread, none goes left.
    const places: [number, number][] = [
      [150, 0],
      [-150, 0],
    ]
    expect(await coloursAt([{ props }], places, { time: 1.5, exportMode })).toEqual(['f00', '000'])
  })
})

test('script in a project runs nowhere, and the shape is drawn without it', async () => {
  // Closes an attribute and its tag, so wherever it were inserted as markup, the image's error
  // handler or the script would set `wasRun`.
  const evil = '"/><img src=x onerror="globalThis.wasRun=true"><script>globalThis.wasRun=true</script>'
  const props = {
    shape: { shapeType: 'path', pathData: `M-100,-100 L100,-100 L100,100 L-100,100 Z ${evil}` },
    fill: { type: 'solid', color: `url(http://strange.example/)${evil}` },
    stroke: { color: evil, width: 4, lineCap: evil, dashArray: [evil] },
    effects: [{ type: 'glow', params: { color: evil } }],
  }
  expect(await coloursAt([{ props }], [[0, 0]])).toEqual(['fff'])
  expect(await app.page.evaluate('globalThis.wasRun')).toBeUndefined()
})

test('every ready-made shape draws something', async () => {
  const clips = SHAPE_PRESETS.map((preset) => ({ props: shapePresetProps(preset) }))
  await coloursAt(clips, [])
  const drawn = await app.page.$$eval('svg[role=img]', (pictures) =>
    pictures.map((picture) => {
      // The sum, not the product, so a straight line with no height still counts as drawn.
      const { width, height } = picture.querySelector('path')!.getBBox()
      return width + height > 0
    }),
  )
  // Comparing whole lists also checks that there is one picture for each preset.
  expect(drawn).toEqual(SHAPE_PRESETS.map(() => true))
})
