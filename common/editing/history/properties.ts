import { type ClipProperty, clipProperty, valueAtPath } from '@/common/project'
import { finiteNumber, formatNumberShort, normalizeColorText } from './names'

type Format = (value: unknown) => string | undefined

const withUnit =
  (unit: string): Format =>
  (value) => {
    const text = formatNumberShort(value)
    return text === undefined ? undefined : text + unit
  }
const fixed =
  (unit: string): Format =>
  (value) => {
    const number = finiteNumber(value)
    return number === undefined ? undefined : number.toFixed(1) + unit
  }

const percent = withUnit('%')
const wholePixels: Format = (value) => {
  const number = finiteNumber(value)
  return number === undefined ? undefined : `${Math.round(number)} px`
}
const FORMATS: Record<ClipProperty['unit'], Format> = {
  '': formatNumberShort,
  '%': percent,
  '°': withUnit('°'),
  px: wholePixels,
  '×': withUnit('×'),
  s: fixed(' s'),
}
const sizePixels = withUnit(' px')
const onOff: Format = (value) => (value ? 'on' : 'off')
const text: Format = (value) => (value == null || value === '' ? undefined : String(value))
const numberOrText: Format = (value) => (Number.isFinite(value) ? String(value) : text(value))
const quoted: Format = (value) => (text(value) ? `"${value}"` : undefined)

/** Beside the numbers that can move over time. */
const PROPERTY_LABELS: Record<string, [label: string, format: Format]> = {
  speed: ['Tempo', withUnit('x')],
  blendMode: ['Mischmodus', text],
  flipH: ['Spiegelung horizontal', onOff],
  flipV: ['Spiegelung vertikal', onOff],
  text: ['Text', quoted],
  color: ['Color', normalizeColorText],
  fontFamily: ['Schriftart', text],
  fontSize: ['Größe', sizePixels],
  fontWeight: ['Schriftschnitt', numberOrText],
  outlineColor: ['Outline', normalizeColorText],
  outlineWidth: ['Outline-Stärke', sizePixels],
  bgBoxColor: ['Hintergrund', normalizeColorText],
  textAlign: ['Ausrichtung', text],
}

/** Searched in this order. */
const PROPERTY_PATH_LABELS: [path: string, label: string, format: Format][] = [
  ['bgBlur.enabled', 'Unscharfer Hintergrund', onOff],
  ['bgBlur.intensity', 'Hintergrund-Unschärfe', percent],
  ['simpleColor.adjust.effects.vignette', 'Vignette', formatNumberShort],
  ['simpleColor.adjust.effects.particles', 'Pixelierung', formatNumberShort],
  ['simpleColor.adjust.effects.fade', 'Verblassen', formatNumberShort],
  ['simpleColor.adjust.effects.sharpen', 'Schärfe', formatNumberShort],
  ['simpleColor.adjust.light.exposure', 'Belichtung', formatNumberShort],
  ['simpleColor.adjust.light.highlightTones', 'Lichter', formatNumberShort],
  ['simpleColor.adjust.light.shadowTones', 'Schatten', formatNumberShort],
  ['simpleColor.adjust.light.whiteTones', 'Weiß', formatNumberShort],
  ['simpleColor.adjust.light.blacks', 'Schwarz', formatNumberShort],
  ['simpleColor.adjust.light.paleTones', 'Dynamik', formatNumberShort],
  ['simpleColor.adjust.light.contrast', 'Kontrast', formatNumberShort],
  ['simpleColor.adjust.light.brightness', 'Helligkeit', formatNumberShort],
  ['simpleColor.adjust.color.temperature', 'Temperatur', formatNumberShort],
  ['simpleColor.adjust.color.tint', 'Farbton', formatNumberShort],
  ['simpleColor.adjust.color.richness', 'Sättigung', formatNumberShort],
  ['responsiveTime.outroDuration', 'Outro', fixed('s')],
  ['audio.fadeIn', 'Einblenden', fixed(' s')],
  ['audio.fadeOut', 'Ausblenden', fixed(' s')],
  ['audio.effects.autoLevel.targetLUFS', 'Ziel LUFS', withUnit(' LUFS')],
  ['animation.out.presetId', 'Ausblend-Animation', text],
  ['animation.in.presetId', 'Einblend-Animation', text],
]

/** Where the simple colours of a clip lie in its properties, and what they are called. */
export const COLOUR_LABELS = PROPERTY_PATH_LABELS.filter(([path]) => path.startsWith('simpleColor.'))

export function propertyChangeLabel(
  key: string,
  value: unknown,
): { label: string; value: string | undefined } | undefined {
  const number = clipProperty(key)
  if (number) return { label: number.label, value: FORMATS[number.unit](value) }
  if (Object.hasOwn(PROPERTY_LABELS, key)) {
    const [label, format] = PROPERTY_LABELS[key]!
    return { label, value: format(value) }
  }
  if (typeof value !== 'object' || value === null) return undefined
  for (const [path, label, format] of PROPERTY_PATH_LABELS) {
    const inner = valueAtPath({ [key]: value }, path)
    const shown = inner == null ? undefined : format(inner)
    if (shown !== undefined) return { label, value: shown }
  }
  return undefined
}
