import { clamp, mapValues, numberOr, pick, tenths } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import type { ClipProps, TimelineClip } from '@/common/project'
import { titleWidth, WIDEST } from '@/common/titles'
import type { Laid } from './looks'
import type { NewFormat } from './newFormat'
import { titleInside } from './titleInside'

const WAYS = ['scale', 'posX', 'posY'] as const

/** Of its width: a title that lacks no more can be read. */
const LITTLE = 0.1

/**
 * Where something comes from that moves into a frame: as far outside of another one, however wide both are. Null for what
 * is seen already.
 */
export function fromOutside(
  place: number,
  [from, to]: readonly [frame: number, frame: number],
  [before, after]: readonly [width: number, width: number],
): number | null {
  const beyond = Math.abs(place) - (before + from) / 2
  return beyond > -1 ? Math.sign(place) * ((to + after) / 2 + Math.max(0, beyond)) : null
}

/** A title that moves or grows, in another frame: whole and outside where it was so, and at rest in `place` if that is known. */
export function movingTitle(clip: TimelineClip, format: NewFormat, place: ClipProps = {}): Laid {
  const { from, to, finer, measure } = format
  const { props = {}, keyframes = {} } = clip
  const at = (name: (typeof WAYS)[number], time: number) =>
    numberOr(keyframeValueAt(keyframes, name, time, numberOr(props[name], name === 'scale' ? 100 : 0)))
  const stillAt = (time: number): TimelineClip => ({
    ...clip,
    keyframes: {},
    props: { ...props, scale: at('scale', time), posX: at('posX', time) },
  })
  const times = [0, ...WAYS.flatMap((name) => keyframes[name]?.map(({ time }) => time) ?? [])]
  const canBeRead = (title: TimelineClip) =>
    Math.abs(title.props!.posX!) + (0.5 - LITTLE) * titleWidth(title, measure) <= from.width / 2
  const stills = times.map(stillAt).toSorted((one, other) => other.props!.scale! - one.props!.scale!)
  // What flies through the frame larger than that isn't read there.
  const read = stills.find(canBeRead)
  const still = read && titleInside(read, format)
  const growth = still?.scale ? still.scale / read!.props!.scale! : finer
  const { textWidth, wrapToWidth, textHeight } = still?.scale ? still : props
  const placeAt = {
    scale: (time: number) => at('scale', time) * growth,
    posY: (time: number) => (at('posY', time) * to.height) / from.height,
    posX(time: number) {
      const old = stillAt(time)
      const x = old.props!.posX!
      const scale = old.props!.scale! * growth
      const now = { ...old, props: { ...old.props, textWidth, wrapToWidth, scale } }
      const widths = [titleWidth(old, measure), titleWidth(now, measure)] as const
      const way = (x * to.width) / from.width
      const room = Math.max(0, (WIDEST * to.width - widths[1]) / 2)
      const inside = canBeRead(old) ? clamp(way, -room, room) : way
      return fromOutside(x, [from.width, to.width], widths) ?? inside
    },
  }
  const valueAt = (name: (typeof WAYS)[number], time: number) => {
    const [value, rest] = [placeAt[name](time), placeAt[name](clip.duration / 2)]
    const isOutside = Math.abs(value) >= (name === 'posY' ? to.height : to.width) / 2
    return tenths(isOutside ? value : value + numberOr(place[name], rest) - rest)
  }
  const atRest = Object.fromEntries(WAYS.map((name) => [name, valueAt(name, clip.duration / 2)]))
  return {
    props: { textWidth, wrapToWidth, textHeight, ...atRest },
    keyframes: mapValues(pick(keyframes, WAYS), (list, name) =>
      list?.map((one) => ({ ...one, value: valueAt(name, one.time) })),
    ),
  }
}
