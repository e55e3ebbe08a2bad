import type { CutMoment, PictureMove } from './types'

type Frame = CutMoment['frame']

const px = (value: number) => `${Number(value.toFixed(2))}px`

/** Cuts a frame along a line: the share before it and the rest. */
export function split(side: 'left' | 'right' | 'top' | 'bottom', share: number): [PictureMove, PictureMove] {
  const sides = ['top', 'right', 'bottom', 'left']
  const opposite = { left: 'right', right: 'left', top: 'bottom', bottom: 'top' }[side]
  const cut = (from: string, amount: number): PictureMove => ({
    clipPath: `inset(${sides.map((name) => (name === from ? `${Number((amount * 100).toFixed(4))}%` : '0')).join(' ')})`,
  })
  return [cut(opposite, 1 - share), cut(side, share)]
}

/** A slice of a clock's face that begins at the top, as wide as a share of the whole round. */
export function slice({ width, height }: Frame, from: number, to: number): PictureMove {
  const radius = Math.max(width, height)
  const steps = Math.max(1, Math.ceil((to - from) * 16))
  const points = Array.from({ length: steps + 1 }, (_, i) => {
    const angle = 2 * Math.PI * (from + ((to - from) * i) / steps)
    return `${px(width / 2 + radius * Math.sin(angle))} ${px(height / 2 - radius * Math.cos(angle))}`
  })
  return { clipPath: `polygon(${px(width / 2)} ${px(height / 2)}, ${points.join(', ')})` }
}

/** A shape and all around it. */
const cutOut = ({ width, height }: Frame, outline: string): [PictureMove, PictureMove] => [
  { clipPath: `path("${outline}")` },
  { clipPath: `path(evenodd, "M0 0H${width}V${height}H0Z${outline}")` },
]

/** A circle in the middle that grows until it holds the frame. */
export function ring(frame: Frame, share: number): [PictureMove, PictureMove] {
  const r = Number(Math.max(0.01, (share * Math.hypot(frame.width, frame.height)) / 2).toFixed(2))
  const arcs = `a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`
  return cutOut(frame, `M${frame.width / 2 - r} ${frame.height / 2}${arcs}Z`)
}

export function diamond(frame: Frame, share: number): [PictureMove, PictureMove] {
  const [x, y] = [frame.width * share, frame.height * share].map((reach) => Number(reach.toFixed(2)))
  const top = `M${frame.width / 2} ${frame.height / 2 - y!}`
  return cutOut(frame, `${top}l${x} ${y}l${-x!} ${y}l${-x!} ${-y!}Z`)
}

/** All of a frame, but in its middle only as much as a smaller picture leaves. */
export const behind = (size: number, opacity: number): PictureMove => ({
  maskImage: `linear-gradient(#000 0 0), linear-gradient(rgb(0 0 0 / ${Number(opacity.toFixed(4))}) 0 0)`,
  maskSize: `100% 100%, ${size * 100}% ${size * 100}%`,
  maskPosition: 'center',
  maskRepeat: 'no-repeat',
  maskComposite: 'exclude',
})
