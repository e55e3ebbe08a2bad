import { isRecord } from '@/common/basics'
import { clipProperty, clipPropertyLabel } from '@/common/project'

export const number = (value: unknown): string =>
  typeof value === 'number' ? value.toLocaleString('de', { maximumFractionDigits: 2 }) : String(value)

export const seconds = (value: unknown): string => `${number(value)} s`

/** Beside the numbers that can move over time. */
const PROPERTIES: Readonly<Record<string, string>> = {
  text: 'Text',
  title: 'Name',
  color: 'Farbe',
  fontFamily: 'Schriftart',
  fontSize: 'Schriftgröße',
  fontWeight: 'Schriftstärke',
  fontStyle: 'Schriftstil',
  lineHeight: 'Zeilenabstand',
  letterSpacing: 'Zeichenabstand',
  textAlign: 'Ausrichtung',
  outlineColor: 'Umrissfarbe',
  outlineWidth: 'Umrissstärke',
  bgBoxColor: 'Hintergrundfarbe',
  backgroundColor: 'Hintergrundfarbe',
  shadowColor: 'Schattenfarbe',
  shadowBlur: 'Schattenweichheit',
  blendMode: 'Mischmodus',
  fitMode: 'Bild im Rahmen',
  flipH: 'Waagerecht spiegeln',
  flipV: 'Senkrecht spiegeln',
  clipRect: 'Sichtbarer Bereich',
  bgBlur: 'Unscharfer Hintergrund',
  cropTop: 'Zuschnitt oben',
  cropRight: 'Zuschnitt rechts',
  cropBottom: 'Zuschnitt unten',
  cropLeft: 'Zuschnitt links',
  cornerRadius: 'Eckenradius',
  fill: 'Füllfarbe',
  stroke: 'Linienfarbe',
  strokeWidth: 'Linienstärke',
}

const COLOURS: Readonly<Record<string, string>> = {
  temperature: 'Temperatur',
  tint: 'Farbton',
  saturation: 'Sättigung',
  vibrance: 'Dynamik',
  exposure: 'Belichtung',
  brightness: 'Helligkeit',
  contrast: 'Kontrast',
  highlights: 'Lichter',
  shadows: 'Schatten',
  whites: 'Weiß',
  blacks: 'Schwarz',
  vignette: 'Vignette',
  particles: 'Pixelierung',
  fade: 'Verblassen',
  sharpen: 'Schärfe',
}

const WORDS: Readonly<Record<string, string>> = {
  left: 'links',
  center: 'Mitte',
  right: 'rechts',
  bold: 'fett',
  italic: 'kursiv',
  normal: 'normal',
  contain: 'ganz',
  cover: 'ausgefüllt',
}

export const isNamed = (property: string): boolean =>
  Boolean(clipProperty(property)) || Object.hasOwn(PROPERTIES, property)

export const propertyName = (property: string): string =>
  clipProperty(property)
    ? clipPropertyLabel(property)
    : (Object.hasOwn(PROPERTIES, property) && PROPERTIES[property]) || `Einstellung „${property}“`

/** "Temperatur 20, Sättigung 15": what a colour correction sets. */
export function colourValues(value: unknown): string {
  const adjust = isRecord(value) && isRecord(value.adjust) ? Object.values(value.adjust) : []
  return adjust
    .flatMap((group) => (isRecord(group) ? Object.entries(group) : []))
    .filter(([name, amount]) => amount !== 0 && Object.hasOwn(COLOURS, name))
    .map(([name, amount]) => `${COLOURS[name]} ${number(amount)}`)
    .join(', ')
}

export function shownValue(property: string, value: unknown): string {
  const unit = clipProperty(property)?.unit
  if (unit !== undefined) return `${number(value)}${unit && unit !== '°' ? ' ' : ''}${unit}`
  if (typeof value === 'boolean') return value ? 'ja' : 'nein'
  if (typeof value === 'number') return number(value)
  if (isRecord(value) && typeof value.enabled === 'boolean') return value.enabled ? 'ja' : 'nein'
  if (typeof value !== 'string') return ''
  if (property === 'text' || property === 'title') return `„${value}“`
  return Object.hasOwn(WORDS, value) ? WORDS[value]! : value
}
