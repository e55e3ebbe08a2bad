import type { OWN_FIELDS } from './clipHomes'

/** What a property of a clip can be, and its value as long as nobody changes it. */
export type PropertyValue =
  | {
      kind: 'number'
      unit: PropertyUnit
      initial: number
      range: readonly [min: number, max: number]
      step?: number
    }
  | { kind: 'color'; initial: string }
  | { kind: 'switch'; initial: boolean }
  /** The names of its choices by their values. */
  | { kind: 'choice'; initial: string; choices: Readonly<Record<string, string>> }
  | { kind: 'words'; initial: string }
  /** Has tools of its own: nobody sets it by its name. */
  | { kind: 'record' }

export type PropertyUnit = '' | '%' | 'px' | '°' | '×' | 's'

/** A field of the clip itself, or a path into one of its records; nothing else is written there. */
type PropertyHome = keyof typeof OWN_FIELDS | `${'props' | 'audio' | 'captionData'}.${string}`

export type PropertyRow = PropertyValue & {
  label: string
  /** Where the clip keeps it, unless that is `props` under its own name. */
  at?: PropertyHome
  /** It can be keyed: its keyframes then decide what is seen and heard. */
  moves?: true
  /** What else has to be set for it to show; a value that somebody chose stays. */
  needs?: Readonly<Record<string, unknown>>
}

export const number = (
  label: string,
  unit: PropertyUnit,
  initial: number,
  range: readonly [number, number],
  step?: number,
) => ({ kind: 'number', label, unit, initial, range, ...(step && { step }) }) as const

export const color = (label: string, initial: string) => ({ kind: 'color', label, initial }) as const
export const onOff = (label: string, initial = false) => ({ kind: 'switch', label, initial }) as const
export const words = (label: string, initial = '') => ({ kind: 'words', label, initial }) as const
export const record = (label: string) => ({ kind: 'record', label }) as const

export const choice = <Value extends string>(
  label: string,
  initial: NoInfer<Value>,
  choices: Readonly<Record<Value, string>>,
) => ({ kind: 'choice', label, initial, choices }) as const
