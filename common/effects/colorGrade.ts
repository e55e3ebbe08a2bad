/*
 * Turns a clip's simple colour settings into an ordered list of filter parts and offers them in
 * two forms. For the page, `simpleColorCssFilter` joins all parts into one text, SVG filters
 * included. For a canvas, `cssFilter` holds the CSS parts only, and the temperature and curves
 * left out of it are in `pixelOps`, which `applyColorPixelOps` works into the image bytes; a
 * caller needs both. Light tones are not among the parts, so `lightTones` gives them separately
 * and `hasColorAdjustments` asks for them as well.
 */
import { curveTableValues, joinCurveTables, pixelTable } from './curves'
import { LUT_LOOK_FILTERS, type LutProps, resolveLutLook } from './looks'
import type { SimpleColor } from './simpleColor'

/**
 * A missing gain counts as 1. In `curves`, a null channel falls back to `rgb`, while a channel
 * table that is set replaces `rgb` and must therefore contain the master curve.
 */
interface ColorPixelOps {
  rGain?: number
  gGain?: number
  bGain?: number
  curves?: { rgb: string | null; r: string | null; g: string | null; b: string | null } | null
}

type ColorGradePart =
  | { kind: 'css'; value: string }
  /** `ops` does the same to pixels. */
  | { kind: 'svg'; value: string; ops: ColorPixelOps }

interface SimpleColorGrade {
  /** What a 2D drawing context can take. */
  cssFilter: string
  /** Stands for the SVG parts where only pixels can be changed. */
  pixelOps: ColorPixelOps | null
  parts: ColorGradePart[]
}

/**
 * Percent-encoded, with single quotes inside, so that the text fits between the double quotes of
 * `url("...")`. The closing `#` is followed by the filter's id. `simpleColorCssFilter` searches
 * for the encoded start of the filter tag, so a change here must be made there too.
 */
const SVG_START = "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg'%3E%3Cfilter id='"
const SVG_END = '%3C/filter%3E%3C/svg%3E#'

function gainFilter(name: string, rGain: number, gGain: number, bGain: number) {
  // Four rows of five numbers for red, green, blue and alpha. Each gain sits on the diagonal, so
  // no channel mixes into another, and alpha keeps its factor of 1.
  const matrix = `${rGain} 0 0 0 0 0 ${gGain} 0 0 0 0 0 ${bGain} 0 0 0 0 0 1 0`
  return `url("${SVG_START}${name}'%3E%3CfeColorMatrix type='matrix' values='${matrix}'/%3E${SVG_END}${name}")`
}

type Table = string | null
type Channel = 'R' | 'G' | 'B'

/**
 * Gives empty text without a table; `curvesFilter` relies on that to fall through to the identity
 * function.
 */
const tableFunction = (channel: Channel, table: Table) =>
  table ? `<feFunc${channel} type='table' tableValues='${table}'/>` : ''
const identityFunction = (channel: Channel) => `<feFunc${channel} type='identity'/>`
const transfer = (content: string) => `<feComponentTransfer>${content}</feComponentTransfer>`

/**
 * With a master and at least one channel curve, two transfers run in a row: the master for all
 * channels, then the channels' own. Otherwise one transfer is enough, and each channel takes its
 * own table, else the master, else identity.
 */
function curvesFilter(rgb: Table, own: [Channel, Table][]) {
  const hasOwn = own.some(([, table]) => table)
  const primitives =
    rgb && hasOwn
      ? transfer(own.map(([channel]) => tableFunction(channel, rgb)).join('')) +
        transfer(own.map(([channel, table]) => tableFunction(channel, table)).join(' '))
      : transfer(
          own
            .map(([channel, table]) => tableFunction(channel, table ?? rgb) || identityFunction(channel))
            .join(''),
        )
  return `url("${SVG_START}curves'%3E${encodeURIComponent(primitives)}${SVG_END}curves")`
}

/** Filter pieces of a clip's simple colour settings, in the order in which they act. */
export function simpleColorGrade(settings?: SimpleColor | null, props?: LutProps | null): SimpleColorGrade {
  const parts: ColorGradePart[] = []
  if (!settings) return { cssFilter: '', pixelOps: null, parts }
  const css = (value: string) => parts.push({ kind: 'css', value })
  // Missing groups become empty objects. A value that is absent or 0 then fails its check below
  // and adds no part.
  const { color = {}, light = {}, effects = {} } = settings.adjust ?? {}

  if (color.tint) css(`hue-rotate(${color.tint * 0.65}deg)`)
  let gains: Pick<ColorPixelOps, 'rGain' | 'gGain' | 'bGain'> | undefined
  // A temperature of 50 gives a warmth of 0.5 and gains of 1.3 for red, 0.925 for green and 0.7
  // for blue; -50 swaps red and blue and leaves green at 0.925.
  if (color.temperature) {
    const warmth = color.temperature / 100
    const rGain = 1 + warmth * 0.6
    const bGain = 1 - warmth * 0.6
    // White has no more red or blue to gain: with all of its green it would turn yellow or cyan.
    const gGain = 1 - Math.abs(warmth) * 0.15
    gains = { rGain, gGain, bGain }
    parts.push({
      kind: 'svg',
      value: gainFilter(warmth > 0 ? 'warm' : 'cool', rGain, gGain, bGain),
      ops: gains,
    })
  }
  // Upwards the slider acts 1.5 times as strongly: 20 gives 130 %. Downwards it counts singly, so
  // -70 gives 30 % and -100 reaches exactly 0 %.
  if (color.richness) css(`saturate(${100 + color.richness * (color.richness > 0 ? 1.5 : 1)}%)`)
  if (light.exposure) css(`brightness(${100 + light.exposure * 0.8}%)`)
  if (light.contrast) css(`contrast(${100 + light.contrast * 0.7}%)`)
  // At -20, white drops to 0.984 and the contrast of 104 % lifts it back over 1, where it is
  // clamped. At 20, the contrast of 96 % raises black from 0 to 0.02 before the picture is
  // brightened by 2 %.
  if (light.blacks) {
    const contrast = `contrast(${100 - light.blacks * 0.2}%)`
    // Darkened last, white would turn grey.
    if (light.blacks < 0) css(`brightness(${100 + light.blacks * 0.08}%) ${contrast}`)
    else css(`${contrast} brightness(${100 + light.blacks * 0.1}%)`)
  }
  if (effects.clarity) css(`contrast(${100 + effects.clarity * 0.5}%)`)
  // Only positive values fade. At 20, 120 % brightness and 90 % contrast lift black to 0.05.
  if (effects.fade && effects.fade > 0) {
    const fade = effects.fade / 100
    css(`brightness(${100 + fade * 100}%)`)
    css(`contrast(${100 - fade * 50}%)`)
  }
  if (effects.sharpen && effects.sharpen > 0) css(`contrast(${100 + effects.sharpen * 0.2}%)`)
  const correction = (settings.colorCorrection?.strength ?? 0) / 100
  if (correction > 0) {
    css(`contrast(${100 + correction * 25}%)`)
    css(`saturate(${100 + correction * 35}%)`)
  }
  // The look acts on the picture as the sliders left it and before the curves. The lookup relies
  // on `resolveLutLook` giving only names that `LUT_LOOK_FILTERS` has.
  const look = resolveLutLook(settings, props)
  if (look) css(LUT_LOOK_FILTERS[look.name]!(look.intensity))

  const { rgb, rot, gruen, blau } = settings.curves ?? {}
  // Curves that are absent or change nothing become null here, so they cause no SVG part.
  const [all, r, g, b] = [rgb, rot, gruen, blau].map((curve) => curveTableValues(curve?.points)) as Table[]
  let curves: ColorPixelOps['curves'] = null
  if (all || r || g || b) {
    // Pixels take one table a channel, so a channel's own table has the master curve in it already.
    const joined = (own: Table) => own && joinCurveTables(all!, own)
    curves = { rgb: all!, r: joined(r!), g: joined(g!), b: joined(b!) }
    // The page gets the channels' own tables, not the joined ones: `curvesFilter` already runs the
    // master first and would otherwise apply it twice.
    const value = curvesFilter(all!, [
      ['R', r!],
      ['G', g!],
      ['B', b!],
    ])
    parts.push({ kind: 'svg', value, ops: { curves } })
  }

  return {
    cssFilter: parts
      .filter((part) => part.kind === 'css')
      .map((part) => part.value)
      .join(' '),
    pixelOps: gains || curves ? { ...gains, curves } : null,
    parts,
  }
}

/** All pieces as one filter text for an element of the page. */
export function simpleColorCssFilter(settings?: SimpleColor | null, props?: LutProps | null): string {
  // SVG filters work in linear light unless told otherwise; the pixel operations don't.
  return simpleColorGrade(settings, props)
    .parts.map(({ kind, value }) =>
      kind === 'svg'
        ? value.replace("%3Cfilter id='", "%3Cfilter color-interpolation-filters='sRGB' id='")
        : value,
    )
    .join(' ')
}

/** The sliders that tell dark from light: the values of the effect `highlightsShadows`, which draws them. */
export function lightTones(settings?: SimpleColor | null) {
  // Null when all three are 0, so a caller can tell at once that there is nothing to draw.
  const { highlightTones = 0, shadowTones = 0, whiteTones = 0 } = settings?.adjust?.light ?? {}
  return highlightTones || shadowTones || whiteTones
    ? { highlights: highlightTones, shadows: shadowTones, whites: whiteTones }
    : null
}

export function hasColorAdjustments(clip: { props?: Readonly<Record<string, unknown>> | null }): boolean {
  const props: { simpleColor?: SimpleColor | null } & LutProps = clip.props ?? {}
  if (!props.simpleColor) return Boolean(props.lutPreset) && props.lutPreset !== 'none'
  const { cssFilter, pixelOps } = simpleColorGrade(props.simpleColor, props)
  // `paleTones` is neither a filter part nor one of the `lightTones`, so it has to be asked for by
  // itself.
  return (
    cssFilter !== '' ||
    pixelOps !== null ||
    lightTones(props.simpleColor) !== null ||
    Boolean(props.simpleColor.adjust?.light?.paleTones)
  )
}

/** Changes the image's own bytes. */
export function applyColorPixelOps<Image extends { data: Uint8ClampedArray | Uint8Array } | null | undefined>(
  image: Image,
  ops?: ColorPixelOps | null,
): Image {
  if (!image || !ops) return image
  const { rGain = 1, gGain = 1, bGain = 1, curves } = ops
  const gained = rGain !== 1 || gGain !== 1 || bGain !== 1
  const all = pixelTable(curves?.rgb)
  const red = pixelTable(curves?.r) ?? all
  const green = pixelTable(curves?.g) ?? all
  const blue = pixelTable(curves?.b) ?? all
  if (!gained && !red && !green && !blue) return image

  const { data } = image
  // A second view of the same bytes, not a copy. Writing 286 into a plain `Uint8Array` would wrap
  // to 30, while this view stops at 255. The offset matters where `data` is only a section of a
  // larger buffer.
  const clamped = new Uint8ClampedArray(data.buffer, data.byteOffset, data.byteLength)
  // Steps by whole pixels; an incomplete one at the end is left alone, and alpha at `i + 3` is
  // never written.
  for (let i = 0; i + 3 < clamped.length; i += 4) {
    if (gained) {
      clamped[i]! *= rGain
      clamped[i + 1]! *= gGain
      clamped[i + 2]! *= bGain
    }
    // Runs after the gains, whose result is by now a whole number from 0 to 255 and so a valid
    // index into the 256 entries.
    if (red) clamped[i] = red[clamped[i]!]!
    if (green) clamped[i + 1] = green[clamped[i + 1]!]!
    if (blue) clamped[i + 2] = blue[clamped[i + 2]!]!
  }
  return image
}
