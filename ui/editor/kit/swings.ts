import { tenths } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import type { Laid } from './looks'

const PLACES = ['posX', 'posY', 'translateZ']
/** What tells a formula how far it moves a value. */
const REACHES = ['amplitude', 'bounceHeight', 'overshootAmount']

/** A clip's formulas for a film with so many times as many pixels; null where none moves it by pixels. */
export function swingsAsFine({ props }: TimelineClip, finer: number): Laid | null {
  const formulas = Object.entries(props?.expressions ?? {})
  const moving = formulas.filter(
    ([name, { params }]) => PLACES.includes(name) && REACHES.some((reach) => Number(params?.[reach])),
  )
  if (finer === 1 || !moving.length) return null
  const wider = moving.map(([name, { params, ...formula }]) => {
    const asFine = ([key, value]: [string, unknown]) => [
      key,
      REACHES.includes(key) ? tenths(Number(value) * finer) : value,
    ]
    return [name, { ...formula, params: Object.fromEntries(Object.entries(params!).map(asFine)) }]
  })
  return { props: { expressions: { ...props!.expressions, ...Object.fromEntries(wider) } }, keyframes: {} }
}
