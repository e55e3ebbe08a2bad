import { tenths } from '@/common/basics'
import { type ClipExpression, FRAME_PLACES, type TimelineClip } from '@/common/project'
import type { Laid } from './looks'
import type { NewFormat } from './newFormat'

const PLACES = ['posX', 'posY', 'translateZ']
/** What tells a formula how far it moves a value. */
const REACHES = ['amplitude', 'bounceHeight', 'overshootAmount']

/** A clip's formulas in another frame, with so many times as many pixels; null where none moves it by pixels. */
export function swingsInFormat({ props }: TimelineClip, { from, to, finer }: NewFormat): Laid | null {
  const changed = Object.entries(props?.expressions ?? {}).flatMap(
    ([name, formula]): [string, ClipExpression][] => {
      const { type, params = {}, reach = 1 } = formula
      const along = FRAME_PLACES.find((place) => place.name === name)?.along
      if (type === 'custom' && along && to[along] !== from[along])
        return [[name, { ...formula, reach: (reach * to[along]) / from[along] }]]
      if (finer === 1 || !PLACES.includes(name) || !REACHES.some((key) => Number(params[key]))) return []
      const asFine = ([key, value]: [string, unknown]) => [
        key,
        REACHES.includes(key) ? tenths(Number(value) * finer) : value,
      ]
      return [[name, { ...formula, params: Object.fromEntries(Object.entries(params).map(asFine)) }]]
    },
  )
  if (!changed.length) return null
  return { props: { expressions: { ...props!.expressions, ...Object.fromEntries(changed) } }, keyframes: {} }
}
