/*
 * Turns a list of layer styles into changes of a picture's bytes. Each style is looked up in a
 * table of painters, which share one scene: they measure from the alpha the layer had at the
 * start, and either paint on a common float buffer or put shades on a list for beneath. At the end
 * the buffer is written back first, and then the shades are laid under the result.
 */
import { clamp, clamp01 } from '@/common/basics'
import type { Bounds } from '@/common/geometry'
import type { AppliedStyle, BlendMode, LayerStyleName } from '@/common/graphics'
import { layBeneath, type Rgb, rgbOf, type Shade, StyleBuffer } from './buffer'
import {
  blurred,
  type Coverage,
  coverageOf,
  dilated,
  eroded,
  inverted,
  mapped,
  padded,
  shifted,
  spread,
  withMargin,
} from './coverage'

/** The parameters of a style, lengths already in pixels of the picture. */
class StyleParams {
  constructor(
    private readonly params: AppliedStyle['params'],
    private readonly scale: number,
  ) {}

  /**
   * A parameter that is absent or not a finite number counts as 0, so a painter can ask for one
   * its style doesn't have.
   */
  number(name: string): number {
    const value = Number(this.params[name])
    return Number.isFinite(value) ? value : 0
  }
  length = (name: string) => this.number(name) * this.scale
  share = (name: string) => this.number(name) / 100
  color = (name: string) => rgbOf(this.params[name])
  text = (name: string) => String(this.params[name] ?? '')
  isOn = (name: string) => Boolean(this.params[name])

  /** Where a shadow falls; light comes from the angle. */
  get offset(): [number, number] {
    const angle = (this.number('angle') * Math.PI) / 180
    const distance = this.length('distance')
    // At 90 degrees the cosine is about 6e-17 and not 0. Left in, it would make a whole shift a
    // fractional one, for which shifted mixes neighbouring pixels. With a distance of 10 the
    // result is [0, 10], straight down, as y grows downwards.
    const clean = (value: number) => (Math.abs(value) < 1e-9 ? 0 : value)
    return [clean(-Math.cos(angle) * distance), clean(Math.sin(angle) * distance)]
  }
}

interface Scene {
  /** The layer; made when it is first painted on. */
  readonly buffer: StyleBuffer
  /** What lies beneath it, the lowest first. */
  beneath: Shade[]
  /** The layer as it was before all styles. */
  alpha: Coverage
  box: Bounds
}

type Painter = (scene: Scene, params: StyleParams) => void

/**
 * The furthest a shift and a blur together can carry a pixel, with a little to spare.
 */
const roomFor = ([dx, dy]: readonly [number, number], size: number) => Math.abs(dx) + Math.abs(dy) + size + 2

/**
 * The shadow is made in a plane as large as the picture, so what falls beyond its edges is lost;
 * the caller has to leave enough room around the layer.
 */
const dropShadow: Painter = ({ beneath, alpha }, params) => {
  const coverage = spread(shifted(alpha, ...params.offset), params.length('size'), params.number('spread'))
  beneath.push({ color: params.color('color'), coverage, opacity: params.share('opacity') })
}

/**
 * The shadow is cast by what surrounds the layer: the inverse is moved and softened, and paintAtop
 * keeps only what falls on the layer. The edge value 1 makes everything beyond the plane count as
 * surroundings too, so a layer that touches the picture's border is shaded there as well.
 */
const innerShadow: Painter = ({ buffer, alpha }, params) => {
  const { offset } = params
  const size = params.length('size')
  const shadow = padded(alpha, roomFor(offset, size), (plane) =>
    spread(shifted(inverted(plane), ...offset, 1), size, params.number('choke'), 1),
  )
  buffer.paintAtop(params.color('color'), shadow, params.share('opacity'))
}

const innerGlow: Painter = ({ buffer, alpha }, params) => {
  const edge = spread(inverted(alpha), params.length('size'), params.number('choke'), 1)
  // The softened surroundings are strongest at the outline; their inverse is strongest in the
  // middle.
  const glow = params.text('source') === 'center' ? inverted(edge) : edge
  buffer.paintAtop(params.color('color'), glow, params.share('opacity'))
}

/**
 * Two copies of the layer are moved in opposite directions and softened. Their difference is 0
 * where both cover or both are absent, and shows as folds where only one does.
 */
const satin: Painter = ({ buffer, alpha }, params) => {
  const [dx, dy] = params.offset
  const size = params.length('size')
  const folds = padded(alpha, roomFor([dx, dy], size), (plane) => {
    const one = blurred(shifted(plane, dx, dy), size)
    const other = blurred(shifted(plane, -dx, -dy), size)
    return mapped(one, (value, p) => Math.abs(value - other.data[p]!))
  })
  const shown = params.isOn('invert') ? inverted(folds) : folds
  buffer.paintAtop(params.color('color'), shown, params.share('opacity'))
}

const colorOverlay: Painter = ({ buffer }, params) => {
  const color = params.color('color')
  buffer.overlay(() => color, params.share('opacity'), (params.text('blendMode') || 'normal') as BlendMode)
}

const gradientOverlay: Painter = ({ buffer, box }, params) => {
  const [w, h] = [box.x1 - box.x0, box.y1 - box.y0]
  const angle = (params.number('angle') * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  // Half the extent of the box along the gradient's direction, so that t runs from 0 to 1 between
  // its outermost corners. For a box 20 wide at angle 0 it is 10, and the first pixel, 9.5 left of
  // the middle, gets t = 0.025. An empty box takes 1 to avoid a division by 0.
  const reach = (Math.abs(cos) * w) / 2 + (Math.abs(sin) * h) / 2 || 1
  const radius = Math.hypot(w, h) / 2 || 1
  const [from, to] = [params.color('colorA'), params.color('colorB')]
  const isRadial = params.text('type') === 'radial'
  const colorAt = (px: number, py: number): Rgb => {
    const x = px + 0.5 - (box.x0 + box.x1) / 2
    const y = py + 0.5 - (box.y0 + box.y1) / 2
    const t = clamp01(isRadial ? Math.hypot(x, y) / radius : ((x * cos - y * sin) / reach + 1) / 2)
    return [from[0] + (to[0] - from[0]) * t, from[1] + (to[1] - from[1]) * t, from[2] + (to[2] - from[2]) * t]
  }
  buffer.overlay(colorAt, params.share('opacity'))
}

/** Light and shadow on a picture that is taken for a hill. */
function relief({ width, height: rows, data }: Coverage, depth: number, params: StyleParams) {
  const light = coverageOf(width, rows)
  const shade = coverageOf(width, rows)
  const angle = (params.number('angle') * Math.PI) / 180
  const altitude = (clamp(params.number('altitude'), 0, 90) * Math.PI) / 180
  const [cos, sin] = [Math.cos(altitude), Math.sin(altitude)]
  // Negative because y grows downwards: at 90 degrees the light comes from above.
  const [lx, ly] = [cos * Math.cos(angle), -cos * Math.sin(angle)]
  const at = (x: number, y: number) => data[clamp(y, 0, rows - 1) * width + clamp(x, 0, width - 1)]!
  for (let y = 0; y < rows; y++)
    for (let x = 0; x < width; x++) {
      const gx = ((at(x + 1, y) - at(x - 1, y)) / 2) * depth
      const gy = ((at(x, y + 1) - at(x, y - 1)) / 2) * depth
      if (gx === 0 && gy === 0) continue
      const length = Math.hypot(gx, gy, 1)
      // The brightness of the slope less that of flat ground, which is sin. With angle 90,
      // altitude 30 and a slope of gy = 1, it is (0.866 + 0.5) / 1.414 - 0.5, about 0.47, which
      // becomes a light of 0.93. The opposite slope gives about -0.76 and full shade.
      const value = (-gx * lx - gy * ly + sin) / length - sin
      const p = y * width + x
      if (value > 0) light.data[p] = clamp01(value / Math.max(1e-6, 1 - sin))
      else shade.data[p] = clamp01(-value / Math.max(1e-6, sin))
    }
  return { light, shade }
}

const bevelEmboss: Painter = ({ buffer, alpha }, params) => {
  const size = params.length('size')
  if (!(size > 0)) return
  const isOuter = params.text('style') === 'outer'
  const room = Math.ceil(size) + 4
  // The margin is empty, so a layer that reaches the picture's border slopes down there too.
  const plane = withMargin(alpha, room)
  const hill = isOuter ? blurred(dilated(plane, size / 2), size / 2) : blurred(plane, size)
  // A wider blur makes the hill flatter in proportion; multiplying by the size keeps the relief
  // about equally strong at any size.
  const { light, shade } = relief(hill, size * params.share('depth'), params)
  const paint = (color: Rgb, lit: Coverage, opacity: number) => {
    const own = withMargin(lit, -room)
    if (!isOuter) return buffer.paintAtop(color, own, opacity)
    // An outer bevel lies around the layer, so its colour fades out as the layer's own coverage
    // rises.
    buffer.paintOver(
      color,
      mapped(own, (value, p) => value * (1 - alpha.data[p]!)),
      opacity,
    )
  }
  paint(params.color('highlightColor'), light, params.share('highlightOpacity'))
  paint(params.color('shadowColor'), shade, params.share('shadowOpacity'))
}

/**
 * A centred stroke of 4 puts 2 on either side of the outline. The inner part is what erosion takes
 * from the layer, the outer part what dilation adds to it. Any other position than the three known
 * ones paints nothing.
 */
const stroke: Painter = ({ buffer, alpha }, params) => {
  const size = params.length('size')
  if (!(size > 0)) return
  const position = params.text('position')
  const widthOn = (side: string) => (position === side ? size : position === 'center' ? size / 2 : 0)
  const color = params.color('color')
  const opacity = params.share('opacity')
  const inside = widthOn('inside')
  const outside = widthOn('outside')
  if (inside > 0) buffer.paintAtop(color, inverted(eroded(alpha, inside)), opacity)
  if (outside <= 0) return
  const ring = mapped(dilated(alpha, outside), (value, p) => Math.max(0, value - alpha.data[p]!))
  buffer.paintOver(color, ring, opacity)
}

const STYLE_PAINTERS: Readonly<Record<LayerStyleName, Painter>> = {
  dropShadow,
  // It falls nowhere.
  outerGlow: dropShadow,
  innerShadow,
  innerGlow,
  satin,
  colorOverlay,
  gradientOverlay,
  bevelEmboss,
  stroke,
}

/** Styles in a picture's own bytes. */
export function applyLayerStyles(
  bytes: Uint8ClampedArray,
  width: number,
  height: number,
  styles: readonly AppliedStyle[],
  scale: number,
  box: Bounds,
): void {
  if (styles.length === 0 || width <= 0 || height <= 0) return
  const alpha = coverageOf(width, height)
  for (let p = 0; p < alpha.data.length; p++) alpha.data[p] = bytes[4 * p + 3]! / 255
  let painted: StyleBuffer | undefined
  const scene: Scene = {
    get buffer() {
      // Painters that name the buffer in their parameters call this as they start. If only shadows
      // and glows from beneath are applied, it is never made and the bytes skip the way through
      // floats.
      painted ??= StyleBuffer.of(bytes, width, height)
      return painted
    },
    beneath: [],
    alpha,
    box,
  }
  // Styles are painted in the order of the list, later ones over earlier ones. A style without a
  // painter is passed over.
  for (const { style, params } of styles)
    STYLE_PAINTERS[style as LayerStyleName]?.(scene, new StyleParams(params, scale))
  painted?.writeTo(bytes)
  if (scene.beneath.length > 0) layBeneath(bytes, scene.beneath)
}
