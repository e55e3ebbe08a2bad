import { simplifyKeyframeIndices } from '@/common/keyframes'
import type { Keyframe, TimelineClip } from '@/common/project'

interface Place {
  /** Seconds. */
  time: number
  value: number
}

/** Canvas pixels that a followed place may be missed by for the sake of fewer keyframes. */
const TOLERANCE = 0.3

/** Leaves out what a straight line between its neighbours shows as well. */
export const withoutStraights = (places: readonly Place[], tolerance = TOLERANCE): Place[] =>
  simplifyKeyframeIndices(places, tolerance).map((index) => places[index]!)

const MARK = 'tk-'

/** Whether keyframes were found in a film, whose times they belong to. */
export const isWay = (keys: readonly Keyframe<unknown>[] = []) => keys.some(({ id }) => id?.startsWith(MARK))

/** Whether a clip's position follows a place in a film. */
export const isLed = ({ keyframes }: Pick<TimelineClip, 'keyframes'>): boolean => isWay(keyframes?.posX)

/** Keyframes that lead a clip along a way; `name` makes their ids. */
export const followingKeyframes = (places: readonly Place[], name: string): Keyframe[] =>
  places.length
    ? withoutStraights(places).map(({ time, value }, i) => ({
        id: `${MARK}${i}-${name}`,
        time,
        value: Math.round(value * 100) / 100,
        easing: 'linear',
      }))
    : []
