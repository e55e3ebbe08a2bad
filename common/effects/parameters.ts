/*
 * Builds the parameter descriptions that effect definitions are made of. `slider` and `point`
 * yield values that can be keyframed; the kinds made by `fixed` hold one value per clip. `still`
 * and `withPast` return changed copies of a slider and leave the one passed in as it was.
 */
import type { Point } from '@/common/project'
import type {
  CurveParameter,
  EffectParameter,
  PointParameter,
  SelectParameter,
  SilentParameter,
  SliderParameter,
} from './types'

/**
 * Without a `unit` the key is absent altogether, since spreading undefined adds nothing.
 */
export const slider = <Name extends string>(
  name: Name,
  displayName: string,
  value: number,
  [min, max, step]: [min: number, max: number, step: number],
  description: string,
  unit?: string,
): SliderParameter<Name> => ({
  name,
  displayName,
  type: 'slider',
  default: value,
  min,
  max,
  step,
  ...(unit && { unit }),
  keyframeable: true,
  description,
})

/** One value for the whole clip. */
export const still = <Name extends string>(parameter: SliderParameter<Name>): SliderParameter<Name> => ({
  ...parameter,
  keyframeable: false,
})

export const DIRECTIONS = { horizontal: 'Horizontal', vertical: 'Vertikal' }

/** For speeds and whatever else a moving effect remembers. */
export const withPast = <Name extends string>(parameter: SliderParameter<Name>) =>
  ({ ...parameter, hasPast: true }) as const

/** Of a kind with one value for the whole clip. */
const fixed =
  <Type extends EffectParameter['type'], Value>(type: Type) =>
  <Name extends string>(name: Name, displayName: string, value: Value, description: string) => ({
    name,
    displayName,
    type,
    default: value,
    keyframeable: false,
    description,
  })

export const color = fixed<'color', string>('color')
export const toggle = fixed<'toggle', boolean>('toggle')
/**
 * The default's type is taken from `CurveParameter`, so the two cannot drift apart.
 */
export const curve = fixed<'curve', CurveParameter['default']>('curve')

/**
 * Lacks the `options` that a select needs; `select` adds them.
 */
const choice = fixed<'select', string>('select')

export const CORNERS = {
  'top-left': 'Oben links',
  'top-right': 'Oben rechts',
  'bottom-left': 'Unten links',
  'bottom-right': 'Unten rechts',
}

/**
 * Turns `{ horizontal: 'Horizontal' }` into `[{ value: 'horizontal', label: 'Horizontal' }]`. The
 * type does not tie `value` to the keys of `options`, so a mistyped default compiles.
 */
export const select = <Name extends string>(
  name: Name,
  displayName: string,
  value: string,
  description: string,
  /** Their names by their values. */
  options: Readonly<Record<string, string>>,
): SelectParameter<Name> => ({
  ...choice(name, displayName, value, description),
  options: Object.entries(options).map(([value, label]) => ({ value, label })),
})

export function point<Name extends string>(
  name: Name,
  displayName: string,
  value: Point,
  description: string,
  unit?: 'px',
): PointParameter<Name> {
  const common = { name, displayName, default: value, keyframeable: true, description }
  // `type` is written here because in `common` it would widen to string and no longer match
  // `PointParameter`.
  return { ...common, type: 'point', ...(unit && { unit }) }
}

const reference = fixed<'clip-reference', string>('clip-reference')

export const clipReference = <Name extends string>(name: Name, displayName: string, description: string) =>
  reference(name, displayName, '', description)

/**
 * The base of `silent`, which passes the name as the label too.
 */
const hidden = fixed<'hidden', SilentParameter['default']>('hidden')

/** Has no control: a clip's own settings or a tool set it. */
export const silent = <Name extends string>(name: Name, value: SilentParameter['default']) =>
  hidden(name, name, value, '')
