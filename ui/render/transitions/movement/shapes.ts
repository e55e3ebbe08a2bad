import type { CutMoment, PictureMove } from './types'

type Frame = CutMoment['frame']

const px = (value: number) => `${Number(value.toFixed(2))}px`

/**
 * The picture behind reaches under the edge of the one in front: browsers cut videos along whole pixels, and where both
 * ended at the same line, it would be twice as bright or dark.
 */
export const UNDER = 2

/** Cuts a frame along a line: the share before it, in front, and the rest behind. */
export function split(side: 'left' | 'right' | 'top' | 'bottom', share: number): [PictureMove, PictureMove] {
  const sides = ['top', 'right', 'bottom', 'left']
  const opposite = { left: 'right', right: 'left', top: 'bottom', bottom: 'top' }[side]
  const percent = (amount: number) => `${Number((amount * 100).toFixed(4))}%`
  const cut = (from: string, inset: string): PictureMove => ({
    clipPath: `inset(${sides.map((name) => (name === from ? inset : '0')).join(' ')})`,
  })
  return [cut(opposite, percent(1 - share)), cut(side, `calc(${percent(share)} - ${UNDER}px)`)]
}

/** A slice of a clock's face that begins at the top, as wide as a share of the whole round; wider by some pixels. */
export function slice({ width, height }: Frame, from: number, to: number, wider = 0): PictureMove {
  const radius = Math.max(width, height)
  const steps = Math.max(1, Math.ceil((to - from) * 16))
  /** From the middle, and pushed sideways. */
  const point = (share: number, way: number, aside = 0) => {
    const [sin, cos] = [Math.sin(2 * Math.PI * share), Math.cos(2 * Math.PI * share)]
    return `${px(width / 2 + way * sin + aside * cos)} ${px(height / 2 - way * cos + aside * sin)}`
  }
  const rim = Array.from({ length: steps + 1 }, (_, i) => {
    const aside = i === 0 ? -wider : i === steps ? wider : 0
    return point(from + ((to - from) * i) / steps, radius, aside)
  })
  const corners = [point(from, 0, -wider), ...rim, ...(wider ? [point(to, 0, wider)] : [])]
  return { clipPath: `polygon(${corners.join(', ')})` }
}

/** What a clock's hand has not passed yet, behind what it has. */
export const sliceBehind = (frame: Frame, from: number) => slice(frame, from, 1, UNDER)

/** A shape, and all around it behind. */
const cutOut = (
  { width, height }: Frame,
  outlineOf: (less: number) => string,
): [PictureMove, PictureMove] => [
  { clipPath: `path("${outlineOf(0)}")` },
  { clipPath: `path(evenodd, "M0 0H${width}V${height}H0Z${outlineOf(UNDER)}")` },
]

/** A circle in the middle that grows until it holds the frame. */
export const ring = (frame: Frame, share: number) =>
  cutOut(frame, (less) => {
    const reach = (share * Math.hypot(frame.width, frame.height)) / 2 - less
    const r = Number(Math.max(0.01, reach).toFixed(2))
    const arcs = `a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`
    return `M${frame.width / 2 - r} ${frame.height / 2}${arcs}Z`
  })

export const diamond = (frame: Frame, share: number) =>
  cutOut(frame, (less) => {
    const [x, y] = [frame.width, frame.height].map((length) =>
      Number(Math.max(0, length * share - 2 * less).toFixed(2)),
    )
    const top = `M${frame.width / 2} ${frame.height / 2 - y!}`
    return `${top}l${x} ${y}l${-x!} ${y}l${-x!} ${-y!}Z`
  })
