import { COLOUR_LABELS } from '@/common/editing'
import {
  type PropertyRow,
  propertiesOfClip,
  settingOfClip,
  type TimelineClip,
  valueAtPath,
} from '@/common/project'
import { preciseTime } from '@/common/time'

export const number = (value: unknown): string =>
  typeof value === 'number' ? value.toLocaleString('de', { maximumFractionDigits: 2 }) : String(value)

export const seconds = (value: unknown): string => `${number(value)} s`

/** A place in the film. From a minute on people look for it by its minutes. */
export const moment = (value: unknown): string =>
  typeof value === 'number' && value >= 60 ? preciseTime(value) : seconds(value)

/** "Temperatur 20, Sättigung 15": what a colour correction changes. */
export function colourChanges(simpleColor: unknown, before: unknown): string {
  const valueIn = (colour: unknown, path: string) => valueAtPath({ simpleColor: colour }, path)
  const changed = COLOUR_LABELS.flatMap(([path, label]) => {
    const value = valueIn(simpleColor, path) ?? 0
    return value === (valueIn(before, path) ?? 0) ? [] : `${label} ${number(value)}`
  })
  const isLutGone = valueIn(before, 'simpleColor.lut') && !valueIn(simpleColor, 'simpleColor.lut')
  return [...changed, ...(isLutGone ? ['ohne LUT'] : [])].join(', ') || 'angepasst'
}

export interface Setting {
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
