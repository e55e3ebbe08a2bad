import { clamp, clamp01, filterValues } from '@/common/basics'
import { DEFAULT_CAPTION_STYLE } from '@/common/captions'
import type { ClipProps } from '@/common/project'
import { type CaptionRequest, colourIn, numberIn } from './request'

/** Letters are about so much of their font's size. */
const GLYPH_SHARE = 0.72

const defined = (props: ClipProps): ClipProps => filterValues(props, (value) => value !== undefined)

const rounded = (value: unknown, least = Number.NEGATIVE_INFINITY) => {
  const number = numberIn(value)
  return number === undefined ? undefined : Math.max(least, Math.round(number))
}

/** A bright core wants more layers of glow. */
export const glowLayersFor = (core: number, radius: number): number =>
  radius > 0 ? Math.max(1, Math.round(2 + (10 * Math.max(0, core)) / radius)) : 1

function fontOf(wish: CaptionRequest): ClipProps {
  const glyph = numberIn(wish.glyph_height_px)
  const size = rounded(wish.font_px || (glyph && glyph / GLYPH_SHARE)) || undefined
  return {
    fontFamily: wish.font_family || undefined,
    fontSize: size,
    fontWeight: wish.font_weight || undefined,
    fontStyle: wish.italic ? 'italic' : undefined,
    // Without a largest size of its own, it follows the size that people set.
    textFit: { fixed: false, autoWrap: false, autoSize: true },
    color: wish.color_hex || undefined,
    letterSpacing: numberIn(wish.letter_spacing_px),
  }
}

function boxOf(wish: CaptionRequest): ClipProps {
  if (!wish.box_hex) return {}
  const padding = rounded(wish.box_padding_px)
  return {
    bgBoxEnabled: true,
    bgBoxColor: wish.box_hex,
    bgBoxOpacity: Math.round(clamp01(numberIn(wish.box_opacity) ?? 1) * 100),
    bgBoxPaddingX: padding,
    bgBoxPaddingY: padding,
    bgBoxRadius: rounded(wish.box_radius_px, 0),
    bgBoxFollowsWords: true,
  }
}

function outlineOf(wish: CaptionRequest): ClipProps {
  // On a box of its own a word needs no edge that the plan doesn't name.
  const isOnBox = wish.box_hex && !wish.outline_hex
  if (wish.no_outline || isOnBox) return { outlineWidth: 0, shadowEnabled: false }
  return {
    ...(wish.outline_hex && {
      outlineColor: wish.outline_hex,
      outlineOpacity: 100,
      outlineWidth: numberIn(wish.outline_px) ? rounded(wish.outline_px, 1) : undefined,
    }),
    ...(wish.inner_line_hex && {
      innerLineEnabled: true,
      innerLineColor: wish.inner_line_hex,
      innerLineWidth: rounded(wish.inner_line_px ?? 1, 1),
    }),
  }
}

function shadowOf(wish: CaptionRequest): ClipProps {
  if (wish.no_shadow || (wish.box_hex && !wish.shadow_hex))
    return { shadowEnabled: false, shadowBlur: 0, shadowOpacity: 0 }
  if (!wish.shadow_hex) return {}
  const opacity = rounded(wish.shadow_opacity_pct)
  return {
    shadowEnabled: true,
    shadowColor: wish.shadow_hex,
    shadowOpacity: opacity === undefined ? undefined : clamp(opacity, 0, 100),
    shadowX: rounded(wish.shadow_dx_px),
    shadowY: rounded(wish.shadow_dy_px),
    shadowBlur: rounded(wish.shadow_blur_px, 0),
  }
}

function glowOf(wish: CaptionRequest): ClipProps {
  if (!wish.glow_hex || wish.box_hex) return {}
  const radius = numberIn(wish.glow_px)
  return {
    glowEnabled: true,
    glowColor: wish.glow_hex,
    glowIntensity: rounded(wish.glow_opacity_pct ?? 100),
    ...(radius && {
      glowRadius: Math.round(radius),
      glowLayers: glowLayersFor(numberIn(wish.glow_core_px) ?? 0, radius),
    }),
    shadowEnabled: false,
  }
}

const gradientOf = ({ fill_top_hex: top, fill_bottom_hex: bottom }: CaptionRequest): ClipProps =>
  top && bottom ? { fillGradientEnabled: true, fillGradientTop: top, fillGradientBottom: bottom } : {}

/** The look that a plan wishes, on top of the usual one. */
export function captionStyle(given: CaptionRequest): ClipProps {
  const colours = Object.entries(given).filter(([name]) => name.endsWith('_hex'))
  const wish = { ...given, ...Object.fromEntries(colours.map(([name, value]) => [name, colourIn(value)])) }
  const parts = [fontOf, boxOf, outlineOf, gradientOf, shadowOf, glowOf]
  const isMeasured = wish.outline_hex || wish.box_hex || wish.glow_hex || wish.shadow_hex || wish.no_outline
  return {
    ...(wish.earlier?.look ?? DEFAULT_CAPTION_STYLE),
    ...Object.assign({}, ...parts.map((part) => defined(part(wish)))),
    ...(isMeasured && { lookMeasured: true }),
  }
}
