/*
 * Measures how much room a text needs, first as the bounds of its layout and then as what is drawn
 * beyond them. For animated text, a cell for each visible letter is moved, turned and blurred as
 * in drawing, and the cells are joined into one box. That box is compared with the bounds, after
 * being cut to the visible part if one is given. Cells are cached for each measurer until the
 * layout generation changes.
 */
import { getOrMake } from '@/common/basics'
import {
  type Bounds,
  type Box,
  cachedGlyphTransforms,
  cssFontString,
  type GlyphTransform,
  glyphInkBox,
  isWhitespaceText,
  layoutTextCached,
  type TextLayerSource,
  type TextLayout,
  type TextLayoutGlyph,
  type TextMeasurer,
  textLayoutGeneration,
  unionBox,
} from '@/common/graphics'

/** How many times its radius a blur can be seen. */
const BLUR_REACH = 3
/**
 * When this many cells are kept, the whole map is emptied before the next lookup.
 */
const MOST_CELLS = 4096

export function textLayerBounds({ doc }: TextLayerSource, measurer: TextMeasurer): Bounds {
  const { bounds, glyphs, lines, lineHeight } = layoutTextCached(doc, measurer)
  if (doc.box) {
    const { w, h } = doc.box
    const frame = { x0: -w / 2, y0: -h / 2, x1: w / 2, y1: h / 2 }
    const { x, y } = bounds
    // Text that runs out of its box widens the bounds: with a box from -50 to 50 and text from -50
    // to 80, the height is 130. Without glyphs the box stands alone.
    const { x0, y0, x1, y1 } =
      glyphs.length > 0 ? unionBox(frame, { x0: x, y0: y, x1: x + bounds.w, y1: y + bounds.h }) : frame
    return { x: x0, y: y0, w: x1 - x0, h: y1 - y0 }
  }
  // Empty lines have a height, so that there is something to select.
  const h = lineHeight * lines.length
  // Two empty lines of 120 give a height of 240 from y -120, less the baseline shift, and no
  // width.
  return glyphs.length > 0 || h === 0 ? bounds : { x: 0, y: -h / 2 - doc.baselineShift, w: 0, h }
}

/**
 * Held weakly by measurer, so the cells can go when it does.
 */
const cells = new WeakMap<TextMeasurer, { generation: number; boxes: Map<string, Box> }>()

/** The room that a letter takes around the middle of its place on the baseline. */
function glyphInkCell(measurer: TextMeasurer, font: string, text: string, w: number): Box {
  let kept = cells.get(measurer)
  if (!kept || kept.generation !== textLayoutGeneration())
    cells.set(measurer, (kept = { generation: textLayoutGeneration(), boxes: new Map() }))
  if (kept.boxes.size >= MOST_CELLS) kept.boxes.clear()
  // The width is part of the key because the cell is laid out around its middle, from -w / 2 to w
  // / 2.
  return getOrMake(kept.boxes, `${font}\0${w}\0${text}`, () => {
    const { ascent, descent } = measurer.metrics(font)
    const cell = { x0: -w / 2, y0: -ascent, x1: w / 2, y1: descent }
    const ink = measurer.ink?.(text, font)
    // Ink can only widen the cell of width, ascent and descent; a measurer without ink leaves it
    // as it is.
    return ink ? unionBox(cell, glyphInkBox(ink, -w / 2, 0)) : cell
  })
}

/**
 * Follows the steps of drawAnimated for the four corners: grow by half the stroke, scale, turn,
 * then move. A point at 30 with a stroke of 10 goes to 35, and with sx 2 to 70. Blur is added
 * last, as it is neither scaled nor turned with the letter; a blur of 4 adds 12 on each side.
 */
function movedCell(cell: Box, glyph: TextLayoutGlyph, transform: GlyphTransform, stroke: number): Box {
  const grow = stroke > 0 && Number.isFinite(stroke) ? stroke / 2 : 0
  const turn = (transform.rot * Math.PI) / 180
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  const x = glyph.x + glyph.w / 2 + transform.trackingPx + transform.dx
  const y = glyph.y + transform.dy
  const blur = transform.blur * BLUR_REACH
  let box: Box | undefined
  for (const px of [cell.x0 - grow, cell.x1 + grow])
    for (const py of [cell.y0 - grow, cell.y1 + grow]) {
      const [sx, sy] = [px * transform.sx, py * transform.sy]
      const at = { x: x + sx * cos - sy * sin, y: y + sx * sin + sy * cos }
      box = unionBox(box, { x0: at.x - blur, y0: at.y - blur, x1: at.x + blur, y1: at.y + blur })
    }
  return box!
}

/** The box around all drawn letters, wherever their animators have put them. */
function animatedTextInk(source: TextLayerSource, measurer: TextMeasurer): Box | undefined {
  const { doc: style } = source
  const layout: TextLayout = layoutTextCached(style, measurer)
  const transforms = cachedGlyphTransforms(source, layout)
  if (!transforms) return layout.ink
  let ink: Box | undefined
  for (const glyph of layout.glyphs) {
    const transform = transforms[glyph.index]!
    // The same letters are left out as in drawing, so the result is undefined when none can be
    // seen.
    if (isWhitespaceText(glyph.text) || !(transform.opacity > 0)) continue
    const font = glyph.scale === 1 ? layout.font : cssFontString(style, style.size * glyph.scale)
    const cell = glyphInkCell(measurer, font, glyph.text, glyph.w)
    // The stroke of each letter is already in its box here, while the layout ink returned above
    // has none.
    ink = unionBox(ink, movedCell(cell, glyph, transform, transform.strokeWidth ?? style.strokeWidth))
  }
  return ink
}

export interface Sides {
  l: number
  r: number
  t: number
  b: number
}

const NO_SIDES: Sides = { l: 0, r: 0, t: 0, b: 0 }

/**
 * For bounds from -100 to 100 and ink from -130 to 90, l is 30 and r is 0: ink that stays inside
 * gives no negative room.
 */
const beyond = ({ x0, y0, x1, y1 }: Box, { x, y, w, h }: Bounds): Sides => {
  const reach = (side: number) => (side > 0 && Number.isFinite(side) ? side : 0)
  return { l: reach(x - x0), r: reach(x1 - x - w), t: reach(y - y0), b: reach(y1 - y - h) }
}

/** How far a text is drawn beyond its box, as far as anybody can see it. */
export function textOverflowSides(
  source: TextLayerSource,
  measurer: TextMeasurer,
  bounds: Bounds,
  clip?: Box | null,
): { sides: Sides; clipped: boolean } {
  const ink = animatedTextInk(source, measurer)
  if (!ink) return { sides: NO_SIDES, clipped: false }
  if (!source.animators?.length) {
    const { strokeWidth } = source.doc
    const half = strokeWidth > 0 && Number.isFinite(strokeWidth) ? strokeWidth / 2 : 0
    const grown = { x0: ink.x0 - half, y0: ink.y0 - half, x1: ink.x1 + half, y1: ink.y1 + half }
    // Text without animators gets the largest overhang on all four sides, so its room stays even
    // around the bounds.
    const most = Math.max(...Object.values(beyond(grown, bounds)))
    return { sides: { l: most, r: most, t: most, b: most }, clipped: false }
  }
  if (!clip) return { sides: beyond(ink, bounds), clipped: false }
  const cut = {
    x0: Math.max(ink.x0, clip.x0),
    y0: Math.max(ink.y0, clip.y0),
    x1: Math.min(ink.x1, clip.x1),
    y1: Math.min(ink.y1, clip.y1),
  }
  // Tells the caller that the sides depend on the clip; planLayer then puts the clip into the
  // cache key.
  const clipped = (Object.keys(cut) as (keyof Box)[]).some((side) => cut[side] !== ink[side])
  // Ink wholly outside the clip needs no room, but still counts as clipped, since another clip
  // could show it.
  const isEmpty = cut.x1 <= cut.x0 || cut.y1 <= cut.y0
  return { sides: isEmpty ? NO_SIDES : beyond(cut, bounds), clipped }
}
