/*
 * Short effects that flash, invert, tear or shake the picture. Most strengths follow `p`, the
 * passed share of the clip, so they stretch with its length; the dark strobe counts real seconds
 * instead. `edgeRamp` lets many of them come and go without a jump. In the two glitches the filter
 * part tears rows through `tornRows`, and the drawn part lays split colours and lines over them
 * under the same ramp, so both halves must keep equal ramps.
 */
import { Torn } from '../../filters'
import { ChannelSplit } from '../ChannelSplit'
import { paintGrain } from '../grain'
import { Painted } from '../Painted'
import { Sheet } from '../Sheet'
import { type LookMoment, look } from '../types'
import { edgeRamp, tint } from '../waves'

export const whiteFlash = look('white-flash', 'Weißblitz', 'flash', {
  defaults: { peak: 1, ease: 'fast' },
  /** There at once, gone more slowly. */
  draw(params, { p }) {
    const fall = params.ease === 'fast' ? 3 : 1.5
    // Both branches meet at 1 where `p` is 0.08. Halfway through the fall, at 0.54, the fast flash
    // is down to 0.125 and the slower one to about 0.35.
    const level = p < 0.08 ? p / 0.08 : (1 - (p - 0.08) / 0.92) ** fall
    return <Sheet style={{ background: '#fff', opacity: params.peak * level }} />
  },
})

export const negativeStrobe = look('negative-strobe', 'Negativ-Stroboskop', 'flash', {
  defaults: { rate: 1, duty: 0.5 },
  draw(params, { p }) {
    // Ten beats over the whole clip at rate 1, however long it lasts. With a duty of 0.5, `p` 0.03
    // is on and 0.07 is off. White blended by difference turns each colour into its negative.
    const isOn = (p * 10 * params.rate) % 1 < params.duty
    return (
      isOn && <Sheet style={{ background: '#fff', opacity: edgeRamp(p, 0.1), mixBlendMode: 'difference' }} />
    )
  },
})

export const invertPulse = look('invert-pulse', 'Invert-Puls', 'flash', {
  defaults: { peak: 0.85, hueShift: 0 },
  // A ramp of 0.4 leaves full strength only between 0.4 and 0.6 of the clip. The hue sheet comes
  // second, so it turns the colours that are already inverted.
  draw(params, { p }) {
    const { hueShift: hue } = params
    return (
      <>
        <Sheet
          style={{
            background: '#fff',
            opacity: params.peak * edgeRamp(p, 0.4),
            mixBlendMode: 'difference',
          }}
        />
        {hue > 0 && <Sheet style={{ backdropFilter: `hue-rotate(${hue * edgeRamp(p, 0.4)}deg)` }} />}
      </>
    )
  },
})

export const strobeDark = look('strobe-dark', 'Dunkel-Stroboskop', 'flash', {
  defaults: { perS: 8, low: 0, color: '#000000' },
  /** Dark for half of every beat, down to its lowest light. */
  draw(params, { t }) {
    // At 8 beats a second each lasts 0.125 seconds, light first and dark from the middle on. A
    // rate of 0 stays at the beat's start and never darkens.
    const isDark = (t * params.perS) % 1 >= 0.5
    return isDark && <Sheet style={{ background: tint(params.color, 1 - params.low, '000000') }} />
  },
})

/**
 * The slice count is a free setting, and each slice can become a row of the filter, so it needs a
 * limit.
 */
const MOST_SLICES = 100

export const glitchBurst = look('glitch-burst', 'Glitch-Burst', 'glitch', {
  defaults: { amount: 1, sliceCount: 6 },
  filter(params, { p, frame }) {
    const reach = 40 * params.amount * edgeRamp(p, 0.2)
    const count = Math.min(MOST_SLICES, Math.max(1, Math.round(params.sliceCount)))
    // The remainder less 0.5 spreads the rows over both sides, at most half the reach away. At `p`
    // 0.5 slice 1 gives 0.87 - 0.5, so 14.8 pixels of a reach of 40.
    return tornRows(count, (slice) => (((17 * p + 0.37 * slice) % 1) - 0.5) * reach, frame)
  },
  // The grain's place depends on `p` alone beside a fixed seed, so the same moment gets the same
  // noise again.
  draw({ amount }, { p, id, frame }) {
    const force = edgeRamp(p, 0.2)
    const split = 4 * amount * force
    return (
      <>
        <ChannelSplit id={id} red={[split, 0]} cyan={[-split, 0]} strength={force} />
        <Sheet style={{ opacity: 0.1 * force }}>
          <Painted
            frame={frame}
            coarseness={3}
            paint={(context) => paintGrain(context, { seed: 41, at: [p * 9100, p * 7300] })}
          />
        </Sheet>
        <ScanLines every={4} strength={0.05 * force} frame={frame} />
      </>
    )
  },
})

interface ScanLinesProps {
  /** Pixels. */
  every: number
  strength: number
  frame: LookMoment['frame']
}

/** Dark lines as of an old screen. Where the screen has no dots for them they are one even shade. */
function ScanLines({ every, strength, frame: { dot = 1 } }: ScanLinesProps) {
  const half = every / 2
  // Half of the area would be black, so half the strength gives the same average darkness. With
  // lines every 4 pixels this applies once a dot covers more than 2.
  if (half < dot) return <Sheet style={{ background: '#000', opacity: strength / 2 }} />
  const backgroundImage = `repeating-linear-gradient(transparent 0 ${half}px, #000 ${half}px ${every}px)`
  return <Sheet style={{ backgroundImage, opacity: strength }} />
}

/** The picture with rows that are moved sideways; nothing where all of them stay. */
function tornRows(count: number, shiftOf: (row: number) => number, { width, height }: LookMoment['frame']) {
  // Rows split the height evenly: 6 of them in 1080 pixels are 180 each. Those that move less than
  // half a pixel are dropped, and if none is left no filter part is returned.
  const rows = Array.from({ length: count }, (_, row) => ({
    y: (row / count) * height,
    height: height / count,
    dx: shiftOf(row),
  })).filter(({ dx }) => Math.abs(dx) >= 0.5)
  return rows.length > 0 && <Torn rows={rows} width={width} />
}

export const glitchTransition = look('glitch-transition', 'Glitch-Übergang', 'glitch', {
  defaults: { direction: 'right', amount: 1 },
  filter(params, { p, frame }) {
    const reach = 100 * edgeRamp(p, 0.15) * (params.direction === 'right' ? 1 : -1)
    const shiftOf = (bar: number) => {
      // Each bar starts a little after the one above it. At `p` 0.5 bar 0 has passed 0.75 and
      // stands 25 pixels along, while bar 7 has passed 0.19 and is still 31 pixels behind.
      // `amount` changes how fast bars pass, not how far they go.
      const passed = (1.5 * p - 0.08 * bar) * params.amount
      return passed > 0 && passed < 1 ? (passed - 0.5) * reach : 0
    }
    return tornRows(8, shiftOf, frame)
  },
  draw(params, { p, id, frame }) {
    const { amount } = params
    const force = edgeRamp(p, 0.15)
    const way = params.direction === 'right' ? 1 : -1
    const split = 6 * amount * force * way
    // The inset is given as top, right, bottom, left. The side left on `auto` lets the bar keep
    // its width of 4 while it crosses the picture.
    const edge = way > 0 ? `0 auto 0 ${100 * p}%` : `0 ${100 * p}% 0 auto`
    return (
      <>
        <ChannelSplit id={id} red={[split, 0]} cyan={[-split, 0]} strength={force} />
        <Sheet
          style={{
            backgroundImage:
              'linear-gradient(transparent, rgb(255 255 255 / 10%) 48%, rgb(255 255 255 / 20%) 50%, rgb(255 255 255 / 10%) 52%, transparent)',
            backgroundSize: '100% 50%',
            backgroundPosition: `0 ${200 * p}%`,
            opacity: 0.7 * force,
          }}
        />
        <ScanLines every={6} strength={0.048 * force} frame={frame} />
        <Sheet
          inset={edge}
          style={{
            width: 4,
            background: 'rgb(255 255 255 / 50%)',
            boxShadow: '0 0 20px rgb(255 255 255 / 30%)',
            opacity: force,
          }}
        />
      </>
    )
  },
})

export const flashShake = look('flash-shake', 'Blitz-Wackler', 'motion', {
  defaults: { shakeIntensity: 0.5, flashIntensity: 0.55 },
  camera(params, { p, frame }) {
    // Rises evenly to the clip's middle and falls again, so the camera starts and ends at rest. At
    // a quarter of the clip it is half of the set intensity.
    const force = params.shakeIntensity * (1 - 2 * Math.abs(p - 0.5))
    const beat = 30 * p
    const [x, y] = [Math.sin(2.3 * beat) * 12 * force, Math.sin(3.1 * beat) * 8 * force]
    // 24 is twice the greatest sideways shift of 12, and the last term makes room for the turn.
    // Raise these with the swings above, or edges may show.
    const room = 1 + (24 * force) / frame.height + 0.06 * force
    return `translate(${x}px, ${y}px) rotate(${Math.sin(1.7 * beat) * 1.5 * force}deg) scale(${room})`
  },
  draw(params, { p }) {
    // The default flash holds its full 0.55 from a quarter to three quarters of the clip. The
    // darker rim appears above 0.3, so from about 0.14 to 0.86.
    const flash = params.flashIntensity * edgeRamp(p, 0.25)
    return (
      <>
        <Sheet style={{ background: '#fff', opacity: flash }} />
        {flash > 0.3 && (
          <Sheet
            style={{
              background: 'radial-gradient(ellipse, transparent 50%, rgb(0 0 0 / 15%))',
              opacity: 0.5,
            }}
          />
        )}
      </>
    )
  },
})
