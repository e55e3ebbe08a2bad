/*
 * Builds the small SVG shapes that scenes put together into a picture. They hold no state: place,
 * size and colour come from the caller, and equal props give equal markup. The ground names its
 * gradient through the drawing's `id`, which keeps several drawings on one page apart, but leaves
 * room for only one ground in each.
 */
import type { SVGProps } from 'react'
import { shadeColor } from './color'
import { type Drawing, HEIGHT, times, WIDTH } from './types'

/**
 * `from` and `to` replace the shades made from `color`, each on its own.
 */
interface GroundProps extends Pick<Drawing, 'id'> {
  color: string
  from?: string
  to?: string
}

/** The whole picture in one colour that gets lighter towards the horizon. */
export const Ground = ({ id, color, from, to }: GroundProps) => (
  <>
    <linearGradient id={id('ground')} x1="0" y1="0" x2="0" y2="1">
      <stop offset="0" stopColor={from ?? shadeColor(color, -0.12)} />
      <stop offset="1" stopColor={to ?? shadeColor(color, 0.25)} />
    </linearGradient>
    <rect width={WIDTH} height={HEIGHT} fill={`url(#${id('ground')})`} />
  </>
)

/** What is drawn with a pen: its inside stays empty. */
export const Line = (props: SVGProps<SVGPathElement>) => <path fill="none" {...props} />

/** Circles by their middles and radii. */
export const circles = (...all: [x: number, y: number, radius: number][]) =>
  all.map(([x, y, radius]) => <circle key={`${x}.${y}`} cx={x} cy={y} r={radius} />)

interface PersonProps {
  x: number
  y: number
  /** Height in units. */
  size?: number
  fill: string
}

/** Somebody who stands at a place. */
export function Person({ x, y, size = 16, fill }: PersonProps) {
  // The figure is drawn about 16 units high with its feet at the origin, so `y` is the ground it
  // stands on.
  const unit = size / 16
  return (
    <g transform={`translate(${x} ${y}) scale(${unit})`} fill={fill}>
      <circle cx="0" cy="-14" r="2.2" />
      <path d="M-2.8-11Q0-12.6 2.8-11L3.2-5 1.8-4.6 1.6 0H.3L0-4.4-.3 0H-1.6L-1.8-4.6-3.2-5Z" />
    </g>
  )
}

interface CogProps {
  x: number
  y: number
  radius: number
  teeth?: number
  fill?: string
  stroke?: string
}

export function Cog({ x, y, radius, teeth = 10, fill = 'none', stroke }: CogProps) {
  // Four points a tooth: steps 1 and 2 lie on the full radius, 0 and 3 at 80 % of it. Even steps
  // come a quarter step late, so tops and gaps span 1.25 steps and the flanks 0.75, which makes
  // them slope.
  const outline = times(teeth * 4, (step) => {
    const far = step % 4 === 1 || step % 4 === 2 ? radius : radius * 0.8
    const angle = ((step + (step % 2 ? 0 : 0.25)) / (teeth * 4)) * 2 * Math.PI
    return `${(x + far * Math.cos(angle)).toFixed(2)},${(y + far * Math.sin(angle)).toFixed(2)}`
  })
  return (
    <g fill={fill} stroke={stroke} strokeWidth={stroke ? 0.8 : 0}>
      <polygon points={outline.join(' ')} />
      <circle cx={x} cy={y} r={radius * 0.32} fill={stroke ? 'none' : '#0006'} />
    </g>
  )
}

/** A cloud of three balls. */
export const Cloud = ({ x, y, size = 1, fill }: { x: number; y: number; size?: number; fill: string }) => (
  <g transform={`translate(${x} ${y}) scale(${size})`} fill={fill}>
    {circles([0, 0, 5], [7, -2.5, 6.5], [14, 0, 4.6])}
    <rect x="-1" y="0" width="16" height="4.8" rx="2.4" />
  </g>
)
