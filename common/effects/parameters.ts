import type { Point } from '@/common/project'
import type {
  CurveParameter,
  PointParameter,
  SelectParameter,
  SilentParameter,
  SliderParameter,
  TextParameter,
  ToggleParameter,
} from './types'

export function slider<Name extends string>(
  name: Name,
  displayName: string,
  value: number,
  [min, max, step]: [min: number, max: number, step: number],
  description: string,
  unit?: string,
): SliderParameter<Name> {
  return {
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
  }
}

/** One value for the whole clip. */
export const still = <Name extends string>(parameter: SliderParameter<Name>): SliderParameter<Name> => ({
  ...parameter,
  keyframeable: false,
})

/** For speeds and whatever else a moving effect remembers. */
export const withPast = <Name extends string>(parameter: SliderParameter<Name>) =>
  ({ ...parameter, hasPast: true }) as const

export function color<Name extends string>(
  name: Name,
  displayName: string,
  value: string,
  description: string,
): TextParameter<Name> {
  return { name, displayName, type: 'color', default: value, keyframeable: false, description }
}

export function select<Name extends string>(
  name: Name,
  displayName: string,
  value: string,
  description: string,
  /** Their names by their values. */
  options: Readonly<Record<string, string>>,
): SelectParameter<Name> {
  return {
    name,
    displayName,
    type: 'select',
    default: value,
    options: Object.entries(options).map(([value, label]) => ({ value, label })),
    keyframeable: false,
    description,
  }
}

export function toggle<Name extends string>(
  name: Name,
  displayName: string,
  value: boolean,
  description: string,
): ToggleParameter<Name> {
  return { name, displayName, type: 'toggle', default: value, keyframeable: false, description }
}

export function curve<Name extends string>(
  name: Name,
  displayName: string,
  value: CurveParameter['default'],
  description: string,
): CurveParameter<Name> {
  return { name, displayName, type: 'curve', default: value, keyframeable: false, description }
}

export function point<Name extends string>(
  name: Name,
  displayName: string,
  value: Point,
  description: string,
  unit?: 'px',
): PointParameter<Name> {
  const common = { name, displayName, default: value, keyframeable: true, description }
  return { ...common, type: 'point', ...(unit && { unit }) }
}

export const clipReference = <Name extends string>(name: Name, displayName: string, description: string) =>
  ({ name, displayName, type: 'clip-reference', default: '', keyframeable: false, description }) as const

/** Has no control: a clip's own settings or a tool set it. */
export const silent = <Name extends string>(
  name: Name,
  value: SilentParameter['default'],
  displayName: string = name,
  description = '',
): SilentParameter<Name> => ({
  name,
  displayName,
  type: 'hidden',
  default: value,
  keyframeable: false,
  description,
})
