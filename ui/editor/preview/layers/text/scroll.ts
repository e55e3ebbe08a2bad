import type { CSSProperties } from 'react'
import type { ClipProps } from '@/common/project'

interface RollCrawl {
  type?: 'roll' | 'crawl'
  /** Pixels a second. */
  speed?: number
  easeIn?: number
  easeOut?: number
  direction?: 'up' | 'down' | 'left' | 'right'
  startOffscreen?: boolean
}

/**
 * How long a title has moved at full speed to come as far as it is: it picks up speed, keeps it, and slows down to
 * a stop without a jump.
 */
export function movedSeconds(time: number, duration: number, easeIn = 0, easeOut = 0): number {
  const speedingUp = time < easeIn ? time ** 2 / (2 * easeIn) : time - easeIn / 2
  const slowing = time - (duration - easeOut)
  return slowing > 0 && easeOut > 0 ? speedingUp - slowing ** 2 / (2 * easeOut) : speedingUp
}

export const rollCrawlOf = (props: ClipProps) => {
  const scroll = props.rollCrawl as RollCrawl | undefined
  return scroll?.type ? scroll : null
}

export function rollCrawlTransform(
  scroll: RollCrawl,
  time: number,
  duration: number,
  canvas: { width: number; height: number },
): string {
  const direction = scroll.direction ?? (scroll.type === 'roll' ? 'up' : 'left')
  const way = direction === 'up' || direction === 'left' ? -1 : 1
  const isVertical = direction === 'up' || direction === 'down'
  const size = isVertical ? canvas.height : canvas.width
  const distance = movedSeconds(time, duration, scroll.easeIn, scroll.easeOut) * (scroll.speed ?? 50)
  const offset = (scroll.startOffscreen ? -way * size : 0) + way * distance
  return `${isVertical ? 'translateY' : 'translateX'}(${Number(offset.toFixed(3))}px)`
}

export const titleModeOf = (props: ClipProps) =>
  props.titleMode === 'roll' || props.titleMode === 'crawl' ? props.titleMode : null

/** Titles that pass once over the clip's length, from below or from the right. */
export function titleScrollStyle(mode: 'roll' | 'crawl', progress: number): CSSProperties {
  const shift = Number(((1 - 2 * progress) * 100).toFixed(4))
  return { transform: `${mode === 'roll' ? 'translateY' : 'translateX'}(${shift}%)` }
}
