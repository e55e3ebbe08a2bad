import { isRecord } from '@/common/basics'
import {
  type PropertyRow,
  propertiesOfClip,
  settingOfClip,
  type TimelineClip,
  valueAtPath,
} from '@/common/project'

export const number = (value: unknown): string =>
  typeof value === 'number' ? value.toLocaleString('de', { maximumFractionDigits: 2 }) : String(value)

export const seconds = (value: unknown): string => `${number(value)} s`

const COLOURS: Readonly<Record<string, string>> = {
  temperature: 'Temperatur',
  tint: 'Farbton',
  saturation: 'Sättigung',
  richness: 'Sättigung',
  paleTones: 'Dynamik',
  exposure: 'Belichtung',
  brightness: 'Helligkeit',
  contrast: 'Kontrast',
  highlightTones: 'Lichter',
  shadowTones: 'Schatten',
  whiteTones: 'Weiß',
  blacks: 'Schwarz',
  vignette: 'Vignette',
  particles: 'Pixelierung',
  fade: 'Verblassen',
  sharpen: 'Schärfe',
}

/** "Temperatur 20, Sättigung 15": what a colour correction sets. */
export function colourValues(value: unknown): string {
  const adjust = isRecord(value) && isRecord(value.adjust) ? Object.values(value.adjust) : []
  return adjust
    .flatMap((group) => (isRecord(group) ? Object.entries(group) : []))
    .filter(([name, amount]) => amount !== 0 && Object.hasOwn(COLOURS, name))
    .map(([name, amount]) => `${COLOURS[name]} ${number(amount)}`)
    .join(', ')
}

interface Setting {
  name: string
  row: PropertyRow
  value: unknown
}

/** What a change sets of a clip, as its properties are called. Records hold several, of which only other values count. */
export function settingsIn(clip: TimelineClip, change: Readonly<Record<string, unknown>>): Setting[] {
  const isSet = ({ value }: Setting) => value !== undefined
  const found = Object.entries(propertiesOfClip(clip)).map(([name, row]): Setting => {
    const value = valueAtPath({ ...change, props: change }, row.at ?? `props.${name}`)
    return { name, row, value: change[name] ?? value }
  })
  const set = found.filter((setting) => isSet(setting) && setting.row.kind !== 'record')
  const changed = set.filter(({ name, value }) => value !== settingOfClip(clip, name))
  return changed.length > 0 ? changed : set.length > 0 ? set : found.filter(isSet)
}

/** "40 %", "Fett": as people choose it; empty for what is more than a value. */
export function shownValue({ row, value }: Pick<Setting, 'row' | 'value'>): string {
  if (row.kind === 'number') return `${number(value)}${row.unit && row.unit !== '°' ? ' ' : ''}${row.unit}`
  if (row.kind === 'switch') return value ? 'ja' : 'nein'
  if (row.kind === 'choice') return row.choices[String(value)] ?? ''
  if (row.kind === 'words') return `„${value}“`
  return row.kind === 'color' ? String(value) : ''
}
