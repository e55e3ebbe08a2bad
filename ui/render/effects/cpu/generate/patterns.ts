/*
 * Paints generated patterns over a picture: a checkerboard, a grid, a ramp between two colours and
 * a texture of cells. Each effect works out its sizes, colours and points once, then hands `cover`
 * a callback that runs for every pixel. The callback writes its colour into an array that is
 * shared by all pixels and returns an opacity from 0 to 1, so the colour has to be set before a
 * share above 0 is returned.
 */
import { clamp, clamp01 } from '@/common/basics'
import { seededRandom } from '@/common/random'
import { hexToRgb } from '../../colours'
import { layColour } from '../../marks'
import { smoothstep } from '../../pixels'
import type { EffectIn, EffectOf, Pixels } from '../../types'

/** Lays a colour over each pixel, as opaque as `colourAt` answers. */
export function cover(image: Pixels, colourAt: (x: number, y: number, colour: number[]) => number): Pixels {
  const { width, height, data } = image
  const colour = [0, 0, 0]
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      // Patterns are sampled at pixel centres, so the first pixel asks for 0.5, not 0.
      const share = colourAt(x + 0.5, y + 0.5, colour)
      if (share > 0) layColour(data, i, colour, share)
    }
  return image
}

function mix(into: number[], from: readonly number[], to: readonly number[], share: number) {
  for (let c = 0; c < 3; c++) into[c] = from[c]! + (to[c]! - from[c]!) * share
}

export const applyCheckerboard: EffectOf<'checkerboard'> = (image, params) => {
  const size = Math.max(params.size, 1)
  // At least half a pixel of softness keeps the division below valid, and at most half a cell lets
  // the middle still reach full strength.
  const soft = clamp(params.feather, 0.5, size / 2)
  const [first, second] = [hexToRgb(params.color1), hexToRgb(params.color2)]
  /** 1 in the middle of a row or column, -1 in the middle of the next. */
  const sideOf = (at: number) => {
    const cell = Math.floor(at / size)
    const inside = at - cell * size
    // With a size of 10 and a feather of 2, 0.5 into a cell gives 0.25, and from 2 on it gives 1.
    // Cells left of the offset have odd numbers such as -1, whose remainder is -1 and still counts
    // as true, so the pattern goes on unbroken.
    return clamp01(Math.min(inside, size - inside) / soft) * (cell % 2 ? -1 : 1)
  }
  return cover(image, (x, y, colour) => {
    // Equal signs multiply to 1 and show the first colour, unequal ones to -1 and show the second.
    // On a border the product is 0, an even blend.
    const side = sideOf(x - params.offset.x) * sideOf(y - params.offset.y)
    mix(colour, second, first, 0.5 + 0.5 * side)
    return 1
  })
}

export const applyGrid: EffectOf<'gridPattern'> = (image, { size, lineWidth, color, feather, offset }) => {
  const line = hexToRgb(color)
  const step = Math.max(size, 1)
  const awayFrom = (at: number) => Math.abs(at - Math.round(at / step) * step)
  return cover(image, (x, y, colour) => {
    // Copies the line's colour into the shared array; the share of 0 has no effect between two
    // equal colours.
    mix(colour, line, line, 0)
    const away = Math.min(awayFrom(x - offset.x), awayFrom(y - offset.y))
    const reach = lineWidth / 2
    return feather > 0
      ? 1 - smoothstep(Math.max(reach - feather / 2, 0), reach + feather / 2, away)
      : clamp01(reach + 0.5 - away)
  })
}

export const applyGradientRamp: EffectOf<'gradientRamp'> = (image, params) => {
  const { width, height } = image
  const [from, to] = [hexToRgb(params.startColor), hexToRgb(params.endColor)]
  const startX = params.startPoint.x * width
  const startY = params.startPoint.y * height
  const wayX = params.endPoint.x * width - startX
  const wayY = params.endPoint.y * height - startY
  const length = Math.hypot(wayX, wayY)
  const isRadial = params.rampShape === 'radial'
  return cover(image, (x, y, colour) => {
    // The linear share is the projection onto the way from start to end: 25 pixels along a way of
    // 100 gives 0.25. If both points coincide, a linear ramp stays at the start colour, and a
    // radial one runs its course within one pixel.
    const share = isRadial
      ? Math.hypot(x - startX, y - startY) / (length || 1)
      : length && ((x - startX) * wayX + (y - startY) * wayY) / (length * length)
    mix(colour, from, to, clamp01(share))
    return 1
  })
}

/** Light of 0 to 1 by the distances to the nearest point and to the border, and by a random shade of the cell. */
const CELL_TYPES: Record<string, (near: number, border: number, shade: number, second: number) => number> = {
  cells: (near) => near,
  crystals: (_, border) => border,
  plates: (_near, _border, _shade, second) => second,
  bubbles: (near) => Math.sqrt(Math.max(0, 1 - 2 * near * near)),
  hqCrystals: (_, border) => smoothstep(0, 0.5, border),
  mixedCrystals: (_, border, shade) => (0.3 + 0.7 * shade) * smoothstep(0, 0.15, border),
  staticPlate: (_near, _border, shade) => shade,
  tubular: (_, border) => Math.sqrt(Math.max(0, 1 - 9 * border * border)),
}

export const applyCellPattern: EffectIn<'cellPattern'> = (image, params, { time }) => {
  const size = Math.max(params.size, 1)
  // One spare cell on either side, so that the search over three by three cells stays within the
  // array. A width of 100 with a size of 30 gives 6 columns, and the last pixel reads columns 3 to
  // 5.
  const columns = Math.ceil(image.width / size) + 2
  const rows = Math.ceil(image.height / size) + 2
  const points = new Float32Array(columns * rows * 3)
  for (let row = 0, k = 0; row < rows; row++) {
    // Each row by itself: a smaller copy of the picture may have room for one more cell.
    const random = seededRandom(params.randomSeed * 7919 + row)
    for (let column = 0; column < columns; column++, k += 3)
      for (const [axis, cell] of [column - 1, row - 1].entries()) {
        const chance = random()
        const phase = 2 * Math.PI * chance
        // Subtracting the sine of the phase makes the swing 0 at time 0, so points start from
        // their scattered places at whatever speed.
        const swing = params.speed > 0 ? 0.2 * (Math.sin(time * params.speed + phase) - Math.sin(phase)) : 0
        points[k + axis] = cell + params.scatter * chance + swing
        // Overwritten on the second round, so the shade is the chance that also placed the point
        // vertically.
        points[k + 2] = chance
      }
  }
  // A strength of 50 leaves the gap between the two distances as it is; 100 halves it, which
  // widens the borders.
  const edge = Math.max(params.edgeStrength, 1) / 50
  const lightOf = CELL_TYPES[params.type] ?? CELL_TYPES.cells!
  return cover(image, (x, y, colour) => {
    const u = x / size
    const v = y / size
    let first = 8
    let second = 8
    let owner = 0
    // Column 0 of the array holds cell -1, so counting from `floor(v)` and `floor(u)` visits the
    // pixel's own cell and its neighbours on all sides.
    for (let row = Math.floor(v); row < Math.floor(v) + 3; row++)
      for (let column = Math.floor(u); column < Math.floor(u) + 3; column++) {
        const k = (row * columns + column) * 3
        const away = Math.hypot(points[k]! - u, points[k + 1]! - v)
        if (away < first) {
          second = first
          first = away
          owner = k
        } else if (away < second) second = away
      }
    colour.fill(clamp01(lightOf(first, (second - first) / edge, points[owner + 2]!, second)) * 255)
    return params.opacity / 100
  })
}
