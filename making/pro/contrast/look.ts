/*
 * Decides what a text needs to stand out from its ground, given its props and weighted samples of
 * brightness. The samples become shares of ground too close to the text's colour and to that of a
 * possible edge. Few bad places change nothing; otherwise a look that is there is strengthened,
 * and a text without one gets outline and shadow, plus a box where the edge would be lost too. The
 * props passed in stay untouched.
 */
import type { ClipProps } from '@/common/project'
import { contrastRatio, luminance } from './colours'
import type { LuminanceSample } from './samples'
import { DEFAULT_FONT_SIZE } from './textBox'

/**
 * White text falls below this on ground brighter than 0.3: 1.05 / 0.35 = 3.
 */
export const MIN_CONTRAST = 3
/** Shares of a text's box and time in which its ground is too close to a colour. */
export const CLEAR_SHARE = 0.1
export const MIXED_SHARE = 0.25
const LIGHT_TEXT = 0.18

export interface ReadableLook {
  level: 'clear' | 'stated' | 'outline' | 'box'
  /** What the text needs besides what it has. */
  props: ClipProps
  measured: { behind: number; closeToText: number; closeToOutline: number } | null
}

const number = (value: unknown) => Number(value) || 0

/** The look that somebody gave a text, if any. */
export function statedLook(props: ClipProps) {
  const outline = number(props.outlineWidth) > 0
  const shadow = props.shadowEnabled === true
  const card = Boolean(props.measuredLook || props.referenceCard)
  return outline || shadow || card ? { outline, shadow, card } : null
}

function measure(samples: readonly LuminanceSample[], text: number, edge: number) {
  const total = samples.reduce((sum, { weight }) => sum + weight, 0)
  // Without samples there is nothing to divide by; the text then counts as clear.
  if (!(total > 0)) return null
  const share = (of: (lum: number) => number) =>
    samples.reduce((sum, { lum, weight }) => sum + of(lum) * weight, 0) / total
  const closeTo = (colour: number) => share((lum) => Number(contrastRatio(lum, colour) < MIN_CONTRAST))
  return { behind: share((lum) => lum), closeToText: closeTo(text), closeToOutline: closeTo(edge) }
}

/**
 * Leaves out what the text has already, so strengthening it a second time yields nothing and ends
 * as clear.
 */
const changed = (props: ClipProps, wanted: ClipProps): ClipProps =>
  Object.fromEntries(Object.entries(wanted).filter(([name, value]) => props[name] !== value))

/** What makes a text readable on its ground. A look that it has is only strengthened. */
export function readableLook(props: ClipProps, samples: readonly LuminanceSample[]): ReadableLook {
  const text = luminance(props.color ?? '#fff')
  // Near 0.18 black and white contrast about equally, so the edge differs from the text by at
  // least 4.5 to 1.
  const edge = text > LIGHT_TEXT ? '#000000' : '#FFFFFF'
  const measured = measure(samples, text, luminance(edge))
  const clear: ReadableLook = { level: 'clear', props: {}, measured }
  if (!measured || measured.closeToText < CLEAR_SHARE || props.lookMeasured === true) return clear

  const size = props.fontSize || DEFAULT_FONT_SIZE
  const outline = {
    outlineWidth: Math.max(number(props.outlineWidth), 2, Math.round(size * 0.04)),
    outlineOpacity: 100,
    paintOrder: 'stroke fill',
  }
  const shadow = {
    shadowEnabled: true,
    shadowOpacity: Math.max(number(props.shadowOpacity), 85),
    shadowBlur: Math.max(number(props.shadowBlur), Math.round(size * 0.12)),
  }
  const stated = statedLook(props)
  // A card without outline or shadow adds nothing here and comes out as clear.
  if (stated) {
    const stronger = changed(props, {
      ...((stated.outline || stated.shadow) && outline),
      ...(!stated.outline && stated.shadow && { outlineColor: edge }),
      ...(stated.shadow && shadow),
    })
    return Object.keys(stronger).length > 0 ? { level: 'stated', props: stronger, measured } : clear
  }
  const edged = { ...outline, outlineColor: edge, ...shadow, shadowColor: edge }
  // On white ground, white text has shares 1 and 0: the outline is enough. Half white, half black
  // gives 0.5 twice and leads to the box.
  if (Math.min(measured.closeToText, measured.closeToOutline) < MIXED_SHARE)
    return { level: 'outline', props: edged, measured }
  const box = {
    bgBoxEnabled: true,
    bgBoxColor: edge,
    bgBoxOpacity: 70,
    bgBoxPaddingX: Math.round(size * 0.2),
    bgBoxPaddingY: Math.round(size * 0.08),
  }
  return { level: 'box', props: { ...edged, ...box }, measured }
}
