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

interface SliderOptions {
  unit?: string
  keyframeable?: boolean
}

export function slider(
  name: string,
  displayName: string,
  value: number,
  [min, max, step]: [min: number, max: number, step: number],
  description: string,
  { unit, keyframeable = true }: SliderOptions = {},
): SliderParameter {
  return {
    name,
    displayName,
    type: 'slider',
    default: value,
    min,
    max,
    step,
    ...(unit && { unit }),
    keyframeable,
    description,
  }
}

/** For speeds and whatever else a moving effect remembers. */
export const withPast = (parameter: SliderParameter): SliderParameter => ({ ...parameter, hasPast: true })

export function color(name: string, displayName: string, value: string, description: string): TextParameter {
  return { name, displayName, type: 'color', default: value, keyframeable: false, description }
}

export function select(
  name: string,
  displayName: string,
  value: string,
  options: [value: string, label: string][],
  description: string,
): SelectParameter {
  return {
    name,
    displayName,
    type: 'select',
    default: value,
    options: options.map(([value, label]) => ({ value, label })),
    keyframeable: false,
    description,
  }
}

export function toggle(
  name: string,
  displayName: string,
  value: boolean,
  description: string,
): ToggleParameter {
  return { name, displayName, type: 'toggle', default: value, keyframeable: false, description }
}

export function curve(
  name: string,
  displayName: string,
  value: CurveParameter['default'],
  description: string,
): CurveParameter {
  return { name, displayName, type: 'curve', default: value, keyframeable: false, description }
}

export function point(
  name: string,
  displayName: string,
  value: Point,
  description: string,
  unit?: 'px',
): PointParameter {
  const common = { name, displayName, default: value, keyframeable: true, description }
  return { ...common, type: 'point', ...(unit && { unit }) }
}

export function clipReference(name: string, displayName: string, description: string): TextParameter {
  return { name, displayName, type: 'clip-reference', default: '', keyframeable: false, description }
}

/** Has no control: a clip's own settings or a tool set it. */
export const silent = (name: string, value: SilentParameter['default']): SilentParameter => ({
  name,
  displayName: name,
  type: 'hidden',
  default: value,
  keyframeable: false,
  description: '',
})
