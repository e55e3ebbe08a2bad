import type { ClipProps } from '@/common/project'
import type { TextRoom } from './room'

type RollCrawl = NonNullable<ClipProps['rollCrawl']>
type Direction = NonNullable<RollCrawl['direction']>

/**
 * How long a title has moved at full speed to come as far as it is: it picks up speed, keeps it, and slows down to
 * a stop without a jump.
 */
export function movedSeconds(time: number, duration: number, easeIn = 0, easeOut = 0): number {
  const speedingUp = time < easeIn ? time ** 2 / (2 * easeIn) : time - easeIn / 2
  const slowing = time - (duration - easeOut)
  return slowing > 0 && easeOut > 0 ? speedingUp - slowing ** 2 / (2 * easeOut) : speedingUp
}

export const titleModeOf = (props: ClipProps) =>
  props.titleMode === 'roll' || props.titleMode === 'crawl' ? props.titleMode : null

const px = (value: number) => Number(value.toFixed(3))
const isUpright = (direction: Direction) => direction === 'up' || direction === 'down'
const moved = (direction: Direction, way: string) =>
  `${isUpright(direction) ? 'translateY' : 'translateX'}(${way})`

/** Pixels of the text from its place to where only half of its own length keeps it out of the frame. */
function toEdge(direction: Direction, { canvas, middle, scale }: TextRoom): number {
  const [place, size] = isUpright(direction) ? [middle.y, canvas.height] : [middle.x, canvas.width]
  const isFromEnd = direction === 'up' || direction === 'left'
  return Math.max(0, isFromEnd ? size - place : place) / (scale || 1)
}

const BACK = { up: 'down', down: 'up', left: 'right', right: 'left' } as const

/** Moves a text at a steady speed, from its place or from outside of the frame. */
export function rollCrawlTransform(scroll: RollCrawl, time: number, duration: number, room: TextRoom) {
  const direction = scroll.direction ?? (scroll.type === 'roll' ? 'up' : 'left')
  const way = direction === 'up' || direction === 'left' ? -1 : 1
  const distance = movedSeconds(time, duration, scroll.easeIn, scroll.easeOut) * (scroll.speed ?? 50)
  if (!scroll.startOffscreen) return moved(direction, `${px(way * distance)}px`)
  return moved(direction, `calc(${-way * 50}% + ${px(way * (distance - toEdge(direction, room)))}px)`)
}

/** Moves a title once over the frame in its clip's length, from below or from the right. */
export function titleTransform(mode: 'roll' | 'crawl', progress: number, room: TextRoom): string {
  const direction = mode === 'roll' ? 'up' : 'left'
  const [before, behind] = [toEdge(direction, room), toEdge(BACK[direction], room)]
  const way = before - progress * (before + behind)
  return moved(direction, `calc(${px(50 - 100 * progress)}% + ${px(way)}px)`)
}
