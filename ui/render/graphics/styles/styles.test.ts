/*
 * Applies styles to a small picture in memory and looks at single pixels of the result. The
 * picture is a grey square, or nothing, in a field with room on all sides for shadows and strokes;
 * styled changes its bytes in place and returns a reader for them.
 */
import { describe, expect, test } from 'vitest'
import { type AppliedStyle, LAYER_STYLE_DEFS, type LayerStyleName } from '@/common/graphics'
import { applyLayerStyles } from './painters'
import { styleReach } from './reach'

const SIZE = 60

/** A grey square of twenty pixels in the middle, or nothing. */
function picture(isEmpty = false) {
  const bytes = new Uint8ClampedArray(SIZE * SIZE * 4)
  for (let y = 20; y < 40; y++)
    for (let x = 20; x < 40; x++) if (!isEmpty) bytes.set([128, 128, 128, 255], (y * SIZE + x) * 4)
  return bytes
}

/**
 * Starts from the defaults of the style's definition, so a test names only the parameters it is
 * about.
 */
const styleOf = (style: LayerStyleName, params: AppliedStyle['params'] = {}): AppliedStyle => {
  const defaults = LAYER_STYLE_DEFS.find(({ name }) => name === style)!.params
  return { style, params: { ...Object.fromEntries(defaults.map((p) => [p.name, p.default])), ...params } }
}

function styled(bytes: Uint8ClampedArray, ...styles: AppliedStyle[]) {
  applyLayerStyles(bytes, SIZE, SIZE, styles, 1, { x0: 20, y0: 20, x1: 40, y1: 40 })
  return (x: number, y: number) => [...bytes.subarray((y * SIZE + x) * 4).subarray(0, 4)]
}

// The inverse of an empty layer covers everything, so inner shadows and glows stay away only
// because paintAtop skips clear pixels.
test.each(LAYER_STYLE_DEFS.map(({ name }) => name))('%s leaves an empty layer empty', (name) => {
  const bytes = picture(true)
  styled(bytes, styleOf(name))
  expect(bytes.every((value) => value === 0)).toBe(true)
})

describe('a drop shadow', () => {
  const shadow = (params: AppliedStyle['params']) =>
    styleOf('dropShadow', { color: '#ff0000', opacity: 100, angle: 90, distance: 10, size: 0, ...params })

  // The square covers rows 20 to 39 and its shadow rows 30 to 49. Row 45 shows the shadow alone,
  // row 30 the square on top of it, and row 15 neither.
  test('falls away from the light, beneath the layer', () => {
    const at = styled(picture(), shadow({}))
    expect([at(30, 45), at(30, 30), at(30, 15)]).toEqual([
      [255, 0, 0, 255],
      [128, 128, 128, 255],
      [0, 0, 0, 0],
    ])
  })

  test('is soft, or as wide and hard', () => {
    const soft = styled(picture(), shadow({ size: 6 }))
    const hard = styled(picture(), shadow({ size: 6, spread: 100 }))
    // Row 49 is the last one of the shadow, fully covered if it had no size.
    expect(soft(30, 49)[3]).toBeLessThan(170)
    // A spread of 100 leaves no blur, only growth: 6 more rows end at 55, so 54 is full and 57
    // clear.
    expect([hard(30, 54)[3]! > 250, hard(30, 57)[3]]).toEqual([true, 0])
  })
})

test('a centred stroke lies half outside and half inside', () => {
  const at = styled(picture(), styleOf('stroke', { color: '#0000ff', size: 4, position: 'center' }))
  // Two pixels on each side of the edge at 20 are columns 18 to 21. The grey of the square has a
  // blue of 128 and can't pass for the stroke.
  const row = [17, 18, 19, 20, 21, 22].map((x) => at(x, 30)[2]! > 200 && at(x, 30)[3]! > 200)
  expect(row).toEqual([false, true, true, true, true, false])
  expect(styleReach(styleOf('stroke', { size: 4, position: 'center' }))).toBe(2)
})

test('a gradient runs over the layer from one side to the other', () => {
  const at = styled(picture(), styleOf('gradientOverlay', { colorA: '#000000', colorB: '#ffffff', angle: 0 }))
  expect([at(20, 30)[0]! < 10, Math.abs(at(30, 30)[0]! - 128) < 12, at(39, 30)[0]! > 245]).toEqual([
    true,
    true,
    true,
  ])
})

// With the light from above, row 21 near the top must be brighter than the grey of 128 and row 38
// near the bottom darker.
test('an edge is bright towards the light and dark away from it', () => {
  const at = styled(picture(), styleOf('bevelEmboss', { angle: 90, altitude: 30, size: 6 }))
  expect(at(30, 21)[0]).toBeGreaterThan(150)
  expect(at(30, 38)[0]).toBeLessThan(110)
})

// The overlay itself returns at once, but the bytes still go into the buffer and back, so this
// also shows that the way there and back is exact.
test('an overlay of nothing changes no byte', () => {
  const bytes = picture()
  styled(bytes, styleOf('colorOverlay', { opacity: 0 }))
  expect(bytes).toEqual(picture())
})
