/*
 * Works out how animators move, scale, turn and colour each letter of a layout. Each letter starts
 * from a neutral transform; for each animator the selectors give an amount per letter, and a table
 * of functions adds that share of each property. Limits and the spreading of tracking come last,
 * since they need the finished sums. The result for the latest layout is remembered per list of
 * animators.
 */
import { clamp01 } from '@/common/basics'
import { mixHexColors } from '../model/mixColors'
import type { TextAnimator, TextAnimatorValues } from '../text/animators'
import type { TextStyle } from '../text/style'
import { isWhitespaceText } from './graphemes'
import { animatorAmounts, type UnitsCache } from './selectorAmounts'
import type { TextLayout } from './types'

/** What animators make of one letter. */
export interface GlyphTransform {
  dx: number
  dy: number
  /**
   * Factors, with 1 leaving the size alone.
   */
  sx: number
  sy: number
  /** Degrees. */
  rot: number
  /** 0 to 1. */
  opacity: number
  /** Pixels by which the letters before it push it away. */
  trackingPx: number
  blur: number
  /**
   * Stays undefined until an animator touches it, as do the two colours below; additions then
   * start from the style's own value.
   */
  strokeWidth?: number
  fill?: string
  stroke?: string
}

/**
 * The amounts a and b belong to the first and second dimension; they differ only for wiggly
 * selectors that are not locked.
 */
type Apply<Value> = (glyph: GlyphTransform, value: Value, a: number, b: number, style: TextStyle) => void

const APPLY: { readonly [Name in keyof TextAnimatorValues]-?: Apply<NonNullable<TextAnimatorValues[Name]>> } =
  {
    position(glyph, [x, y], a, b) {
      glyph.dx += x * a
      glyph.dy += y * b
    },
    scale(glyph, [x, y], a, b) {
      // At 200 percent and an amount of 0.5 the factor is 1 + (2 - 1) * 0.5 = 1.5. Several
      // animators multiply.
      glyph.sx *= 1 + (x / 100 - 1) * a
      glyph.sy *= 1 + (y / 100 - 1) * b
    },
    rotation(glyph, degrees, a) {
      glyph.rot += degrees * a
    },
    opacity(glyph, percent, a) {
      // Limited for each animator, so a negative amount cannot make a letter more opaque than it
      // was. At 50 percent and an amount of 0.5, 0.75 is left.
      glyph.opacity *= clamp01(1 + (percent / 100 - 1) * a)
    },
    tracking(glyph, tracking, a, _b, { size }) {
      glyph.trackingPx += (tracking / 1000) * size * a
    },
    blur(glyph, radius, a) {
      glyph.blur += radius * a
    },
    strokeWidth(glyph, width, a, _b, style) {
      glyph.strokeWidth = (glyph.strokeWidth ?? style.strokeWidth) + width * a
    },
    fillColor(glyph, color, a, _b, style) {
      // A colour has no opposite direction, so a negative amount mixes as much as a positive one.
      const share = clamp01(Math.abs(a))
      if (share > 0) glyph.fill = mixHexColors(glyph.fill ?? style.color, color, share)
    },
    strokeColor(glyph, color, a, _b, style) {
      const share = clamp01(Math.abs(a))
      if (share > 0) glyph.stroke = mixHexColors(glyph.stroke ?? style.strokeColor, color, share)
    },
  }

/** Turns what each letter adds into how far it is pushed, and keeps the line where its alignment wants it. */
function pushApart({ lines, glyphs }: TextLayout, transforms: GlyphTransform[], isBoxed: boolean) {
  for (const { glyphStart, glyphEnd, hAlign } of lines) {
    let pushed = 0
    for (let i = glyphStart; i < glyphEnd; i++) {
      // A letter's own tracking moves those after it, not itself: 10, 10, 10 becomes 0, 10, 20.
      const added = transforms[i]!.trackingPx
      transforms[i]!.trackingPx = pushed
      pushed += added
    }
    let last = glyphEnd - 1
    // In a frame, trailing spaces hang over the edge and must not shift the aligned letters. A
    // line of nothing but spaces has no reach.
    while (isBoxed && last >= glyphStart && isWhitespaceText(glyphs[last]!.text)) last--
    const reach = last >= glyphStart ? transforms[last]!.trackingPx : 0
    // Right-aligned lines take back the whole push, centred ones half of it; others keep their
    // beginning in place.
    const back = hAlign === 'right' ? reach : hAlign === 'center' ? reach / 2 : 0
    if (back !== 0) for (let i = glyphStart; i < glyphEnd; i++) transforms[i]!.trackingPx -= back
  }
}

const hasSecondDimension = ({ properties, selectors }: TextAnimator) =>
  (properties.position || properties.scale) &&
  selectors.some((selector) => selector.kind === 'wiggly' && !selector.lockDimensions)

export function glyphTransforms(
  layout: TextLayout,
  animators: readonly TextAnimator[],
  style: TextStyle,
): GlyphTransform[] {
  const transforms = layout.glyphs.map(
    (): GlyphTransform => ({ dx: 0, dy: 0, sx: 1, sy: 1, rot: 0, opacity: 1, trackingPx: 0, blur: 0 }),
  )
  // Shared by the animators of this call, which work on the same layout.
  const units: UnitsCache = new Map()
  for (const animator of animators) {
    const { properties, selectors, tSeconds } = animator
    const a = animatorAmounts(layout, selectors, tSeconds, false, units)
    const b = hasSecondDimension(animator) ? animatorAmounts(layout, selectors, tSeconds, true, units) : a
    for (const [name, value] of Object.entries(properties)) {
      const apply = APPLY[name as keyof TextAnimatorValues] as Apply<unknown>
      for (const [i, glyph] of transforms.entries()) apply(glyph, value, a[i]!, b[i]!, style)
    }
  }
  for (const glyph of transforms) {
    // Limited after the last animator, so that negative and positive shares can cancel out first.
    glyph.blur = Math.max(0, glyph.blur)
    if (glyph.strokeWidth !== undefined) glyph.strokeWidth = Math.max(0, glyph.strokeWidth)
  }
  pushApart(layout, transforms, Boolean(style.box))
  return transforms
}

/**
 * Found by the identity of the list, so changes made inside it go unnoticed. The transforms are
 * shared between callers and must not be altered.
 */
const kept = new WeakMap<readonly TextAnimator[], { layout: TextLayout; transforms: GlyphTransform[] }>()

/** Bounds, overflow and drawing of one frame ask for the same. */
export function cachedGlyphTransforms(
  { doc, animators }: { doc: TextStyle; animators?: readonly TextAnimator[] },
  layout: TextLayout,
): GlyphTransform[] | null {
  if (!animators?.length) return null
  const known = kept.get(animators)
  if (known?.layout === layout) return known.transforms
  const transforms = glyphTransforms(layout, animators, doc)
  kept.set(animators, { layout, transforms })
  return transforms
}
