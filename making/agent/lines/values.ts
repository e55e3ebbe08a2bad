import { COLOUR_LABELS } from '@/common/editing'
import { valuesEqual } from '@/common/graphics'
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
  typeof value === 'number' && value >= 60 ? preciseTime(value).replace('.0', '') : seconds(value)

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

/** What is other of a clip now, as its properties are called, or what a change sets to the value that it had. */
export function settingsIn(clip: TimelineClip, before: TimelineClip, change: object): Setting[] {
  const all = Object.entries(propertiesOfClip(clip)).map(
    ([name, row]): Setting => ({ name, row, value: settingOfClip(clip, name) }),
  )
  // A first ground or shadow is often black, as it would have been before.
  const isColour = ({ name, row }: Setting) => row.kind === 'color' && name in change
  const changed = all.filter(
    (one) => isColour(one) || !valuesEqual(one.value, settingOfClip(before, one.name)),
  )
  const values = changed.filter(({ row }) => row.kind !== 'record')
  return [values, changed].find(({ length }) => length > 0) ?? all.filter(({ name }) => name in change)
}

/** "40 %", "Fett": as people choose it; empty for what is more than a value. */
export function shownValue({ row, value }: Pick<Setting, 'row' | 'value'>): string {
  if (row.kind === 'number') return `${number(value)}${row.unit && row.unit !== '°' ? ' ' : ''}${row.unit}`
  if (row.kind === 'switch') return value ? 'ja' : 'nein'
  if (row.kind === 'choice') return row.choices[String(value)] ?? ''
  if (row.kind === 'words') return `„${value}“`
  return row.kind === 'color' ? String(value) : ''
}
