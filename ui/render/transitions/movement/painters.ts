import type { MixingTransition } from '@/common/transitions'
import { diamond, ring, slice, sliceBehind, split, UNDER } from './shapes'
import type { CutMoment, CutPainter, CutPainting, PictureMove } from './types'

const fixed = (value: number) => Number(value.toFixed(4))

/** Lengths are told for a film in HD: in 4K they are twice as long, and look the same. */
const pixelOf = ({ width, height }: CutMoment['frame']) => Math.min(width, height) / 1080

/** Both pictures add up to one at every moment. */
const mixed = (share: number, both: PictureMove = {}): CutPainting => ({
  from: { ...both, opacity: fixed(1 - share) },
  to: { ...both, opacity: fixed(share) },
})

/** The clip that runs, whole. */
const running = ({ p }: CutMoment): CutPainting => (p < 0.5 ? { from: {}, to: null } : { from: null, to: {} })

const partly = ([to, from]: [PictureMove, PictureMove]): CutPainting => ({ from, to })

/** A blurred picture is translucent at its edges: it grows until they lie outside. */
const blurred = (hdRadius: number, frame: CutMoment['frame'], scale = 1): PictureMove => {
  const radius = hdRadius * pixelOf(frame)
  if (radius <= 0.5) return scale === 1 ? {} : { transform: `scale(${fixed(scale)})` }
  const grown = Math.max(scale, 1 + (4 * radius) / Math.min(frame.width, frame.height))
  return { transform: `scale(${fixed(grown)})`, filter: `blur(${fixed(radius / grown)}px)` }
}

const dip =
  (color: 'black' | 'white'): CutPainter =>
  (moment) => ({ ...running(moment), dip: { color, amount: fixed(1 - Math.abs(2 * moment.p - 1)) } })

const shifted = (axis: string, share: number): PictureMove => ({
  transform: `translate${axis}(${fixed(share * 100)}%)`,
})

/** The leaving picture reaches under the coming one: between them nothing shines through. */
const pushing =
  (way: 1 | -1): CutPainter =>
  ({ p, frame }) => ({
    from: { ...shifted('X', way * Math.max(0, p - UNDER / frame.width)), clipPath: 'inset(0)' },
    to: shifted('X', way * (p - 1)),
  })

/** The coming picture covers the leaving one, which stays where it is; around a small one nothing shines through. */
const covering =
  (axis: 'X' | 'Y', way: 1 | -1): CutPainter =>
  ({ p }) => {
    const side = axis === 'X' ? (way < 0 ? 'right' : 'left') : way < 0 ? 'bottom' : 'top'
    return { from: split(side, p)[1], to: shifted(axis, way * (p - 1)) }
  }

const lit = (moment: CutMoment, background: string, least: number, most: number): CutPainting => {
  const glow = Math.sin(Math.PI * moment.p)
  const covers = glow > least ? [{ background, opacity: fixed(most * glow) }] : undefined
  return { ...running(moment), covers }
}

const isUpright = ({ direction }: CutMoment) => direction === 'up' || direction === 'down'
/** A pair of lengths that lies along the transition's direction. */
const along = (moment: CutMoment, length: number): [number, number] =>
  isUpright(moment) ? [0, fixed(length)] : [fixed(length), 0]

/** Both pictures smeared along the direction, with as much growth as hides their edges. */
function smeared(moment: CutMoment, length: number) {
  if (length <= 0.5) return { move: {} }
  const side = isUpright(moment) ? moment.frame.height : moment.frame.width
  const scale = `scale(${fixed(1 + (4 * length) / side)})`
  const filter = { id: moment.filterId, kind: 'blur' as const, stdDeviation: along(moment, length) }
  return { move: { transform: scale }, filter }
}

const motionBlur: CutPainter = (moment) => {
  const { move, filter } = smeared(moment, 15 * pixelOf(moment.frame) * Math.sin(Math.PI * moment.p))
  return { ...mixed(moment.p, move), filter }
}

/** The camera is torn away from one picture and comes to rest on the next, which follows it closely. */
const whip: CutPainter = (moment) => {
  const { p, direction, intensity, frame } = moment
  const way = direction === 'right' || direction === 'down' ? 1 : -1
  const travelled = p < 0.5 ? 2 * p ** 2 : 1 - 2 * (1 - p) ** 2
  const [axis, side] = isUpright(moment) ? ['Y', frame.height] : ['X', frame.width]
  const move = (offset: number) => shifted(axis, way * offset)
  // No more than hides the outer edges; where the pictures meet, their soft edges add up.
  const edge = Math.min(travelled, 1 - travelled) * side
  const length = Math.min(60 * pixelOf(frame) * Math.sin(Math.PI * p) ** 2 * intensity, edge / 2)
  if (length <= 0.5) return { from: move(travelled), to: move(travelled - 1) }
  const filter = { id: moment.filterId, kind: 'blur' as const, stdDeviation: along(moment, length) }
  return { from: move(travelled), to: move(travelled - 1), filter }
}

const rgbSplit: CutPainter = (moment) => {
  const { p, intensity, beat, frame } = moment
  const length =
    28 * pixelOf(frame) * Math.sin(Math.PI * p) * intensity * (0.75 + 0.25 * Math.sin(2.3 * beat))
  const [dx, dy] = along(moment, length)
  const share = Math.min(1, Math.max(0, (p - 0.3) / 0.4))
  if (length < 0.5) return mixed(share)
  const filter = { id: moment.filterId, kind: 'rgb' as const, dx, dy }
  // Each for itself: three colours of something translucent would lie one over the other.
  return { ...mixed(share, { filter: `url(#${filter.id})` }), filter }
}

const glitch: CutPainter = (moment) => {
  const { p, beat, filterId: id, frame } = moment
  if (p <= 0.1 || p >= 0.9) return running(moment)
  const pixel = pixelOf(frame)
  const reach = 40 * pixel * Math.sin(Math.PI * p)
  return { ...running(moment), filter: { id, kind: 'bands', reach, seed: beat, pixel, ...frame } }
}

const digital: CutPainter = (moment) => {
  const size = Math.max(2, Math.round((1 - 2 * Math.abs(moment.p - 0.5)) * 30))
  if (size <= 3) return running(moment)
  return { ...running(moment), filter: { id: moment.filterId, kind: 'blocks', size } }
}

const sparkle: CutPainter = (moment) => {
  const { p, frame } = moment
  const dots = Array.from({ length: 20 }, (_, i) => {
    const radius = fixed(Math.abs(1 + 2 * Math.sin(i + 10 * p)))
    const at = `${fixed((137.508 * i) % frame.width)}px ${fixed((73.137 * i) % frame.height)}px`
    return `radial-gradient(circle at ${at}, #fff ${radius}px, transparent ${radius + 0.5}px)`
  })
  return lit(moment, dots.join(', '), 0.1, 0.8)
}

const fade: CutPainter = ({ p }) => mixed(p)
const clock: CutPainter = ({ p, frame }) => ({ from: sliceBehind(frame, p), to: slice(frame, 0, p) })
const iris: CutPainter = ({ p, frame }) => partly(ring(frame, p))

const lensFlare: CutPainter = (moment) => {
  const radius = 0.6 * Math.max(moment.frame.width, moment.frame.height)
  const stops = 'rgb(255 240 200 / 60%), rgb(255 200 100 / 30%) 30%, transparent'
  return lit(moment, `radial-gradient(circle ${radius}px at 30% 30%, ${stops})`, 0.05, 1)
}

export const CUT_PAINTERS: Readonly<Record<string, CutPainter>> = {
  fade,
  crossfade: fade,
  dissolve: fade,
  'dip-black': dip('black'),
  fadeblack: dip('black'),
  'dip-white': dip('white'),
  'flash-white': dip('white'),
  'white-flash': dip('white'),
  'zoom-white': dip('white'),
  'zoom-in': ({ p }) => {
    const { from, to } = mixed(p)
    return { from: { ...from, transform: `scale(${fixed(1 + 2 * p)})` }, to }
  },
  'zoom-out': ({ p }) => {
    const { from, to } = mixed(p)
    return { from, to: { ...to, transform: `scale(${fixed(1.5 - 0.5 * p)})` } }
  },
  'zoom-blur': ({ p, frame }) => {
    const { from, to } = mixed(p)
    return { from: { ...from, ...blurred(10 * p, frame, 1 + 1.5 * p) }, to }
  },
  'zoom-rotate': ({ p }) => ({
    from: { opacity: fixed(1 - p), transform: `scale(${fixed(1 + 2 * p)}) rotate(${fixed(p * 90)}deg)` },
    to: {},
    isLayered: true,
  }),
  'slide-left': covering('X', -1),
  'slide-right': covering('X', 1),
  'slide-up': covering('Y', -1),
  'slide-down': covering('Y', 1),
  'push-left': pushing(-1),
  'push-right': pushing(1),
  'wipe-left': ({ p }) => partly(split('left', p)),
  'wipe-right': ({ p }) => partly(split('right', p)),
  'wipe-up': ({ p }) => partly(split('top', p)),
  'wipe-down': ({ p }) => partly(split('bottom', p)),
  clock,
  'clock-wipe': clock,
  iris,
  'iris-wipe': iris,
  'iris-diamond': ({ p, frame }) => partly(diamond(frame, p)),
  // The coming picture gets sharp as it appears, the leaving one blurs as it goes: neither jumps at its end.
  'blur-in': ({ p, frame }) => {
    const { from, to } = mixed(p)
    return { from, to: { ...to, ...blurred(20 * (1 - p), frame) } }
  },
  'blur-out': ({ p, frame }) => {
    const { from, to } = mixed(p)
    return { from: { ...from, ...blurred(20 * p, frame) }, to }
  },
  'motion-blur': motionBlur,
  'whip-pan': whip,
  'glitch-1': glitch,
  'glitch-2': glitch,
  'rgb-split': rgbSplit,
  digital,
  strobe: (moment) => ({
    ...running(moment),
    ...(Math.floor(8 * moment.p) % 2 === 1 && { dip: { color: 'white', amount: 1 } }),
  }),
  flash: (moment) => {
    const light = Math.sin(Math.PI * moment.p)
    return {
      ...running(moment),
      ...(light > 0.1 && { dip: { color: 'white', amount: fixed(0.8 * light) } }),
    }
  },
  'lens-flare': lensFlare,
  sparkle,
  morphCut: ({ p }) => mixed(p < 0.5 ? 2 * p ** 2 : 1 - 2 * (1 - p) ** 2),
} satisfies Record<MixingTransition, CutPainter> & Record<string, CutPainter>
