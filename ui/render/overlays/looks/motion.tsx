/*
 * Looks that move, trail, light or soften the composed picture, worked out from the clip's moment
 * without any state kept between pictures. Movement comes back as a CSS transform string, while
 * light is laid over the picture as sheets. The zoom and its shade both follow `nearness`, so they
 * rise and fall together. The edge glow runs an SVG filter on whatever lies behind its sheet. The
 * bokeh splits its work: its filter part blurs the picture, and its drawn part adds drifting
 * lights on top.
 */
import { Layered } from '../../filters'
import { Sheet } from '../Sheet'
import { type Glow, SoftLight } from '../SoftLight'
import { type LookMoment, look } from '../types'
import { cosineWave, stepped, tint } from '../waves'

/**
 * Sideways and downward shifts as shares of the reach, then the turn as a share of the greatest
 * angle. No share goes beyond 1 either way, and the enlargement in `camera` counts on that.
 */
const CAMERA_SHAKE_STEPS = [
  [0, 0, 0],
  [-0.67, 0.33, -0.42],
  [0.5, -0.5, 0.67],
  [-0.33, 0.67, -0.25],
  [0.83, 0.17, 0.5],
  [-0.5, -0.67, -0.58],
  [0.33, 0.5, 0.33],
  [-0.67, -0.17, -0.42],
  [0.5, 0.33, 0.25],
  [-0.17, -0.5, -0.17],
] as const

export const cameraShake = look('camera-shake', 'Kamerawackler', 'motion', {
  defaults: { intensity: 0.5, speed: 1 },
  // The ten steps share 0.15 seconds at speed 1, so each lasts 0.015. A speed of 0 makes the
  // period infinite, which `stepped` answers with the first entry, and the picture rests.
  camera(params, { t, frame }) {
    const { intensity } = params
    const [x, y, turn] = stepped(CAMERA_SHAKE_STEPS, t, 0.15 / params.speed)
    const reach = Math.round(12 * intensity)
    // Large enough that no edge shows on the way.
    const room = 1 + (2 * reach) / frame.height + 0.04 * intensity
    // The shift stands before the scale, so it stays in plain pixels and isn't enlarged. At
    // intensity 0.5 and a height of 1080 the reach is 6 and the scale 1 + 12 / 1080 + 0.02, about
    // 1.031.
    return `translate(${x * reach}px, ${y * reach}px) rotate(${turn * 1.2 * intensity}deg) scale(${room})`
  },
})

/** How far the camera has come: it starts and ends where the film is, and goes to and fro more often in a long one. */
function nearness({ speed }: { speed: number }, { t, p }: LookMoment): number {
  // `t / p` is the clip's length, and the check of `p` avoids 0 / 0 at the start. Only whole
  // rounds bring the sine back to 0 at the end, or the camera would stop midway. A clip of 12
  // seconds at speed 0.35 gives 2.1, so 2 rounds.
  const rounds = Math.max(1, Math.round(((p && t / p) * speed) / 2))
  return Math.sin(Math.PI * p * rounds) ** 2
}

export const zoom3d = look('zoom-3d', '3D-Zoom', 'motion', {
  defaults: { zoom: 1.15, tilt: 0.8, speed: 0.35 },
  // At its nearest, the default tilt is 3.2 degrees. With 1920 by 1080 the room is 1 + 2040 *
  // 0.0558 / 1000, about 1.114, and with the zoom of 1.15 the scale is about 1.28.
  camera(params, moment) {
    const near = nearness(params, moment)
    const tilt = 4 * params.tilt * near
    const { width, height } = moment.frame
    // As much larger as the side that turns away becomes smaller.
    const room = 1 + ((width / 2 + height) * Math.sin((tilt * Math.PI) / 180)) / 1000
    const scale = room * (1 + (params.zoom - 1) * near)
    // The perspective has to come first to act on the turns after it. Its 1000 is the same
    // distance that `room` divides by, so change both together.
    return `perspective(1000px) scale(${scale}) rotateX(${tilt}deg) rotateY(${-tilt / 2}deg)`
  },
  draw(params, moment) {
    // A zoom of 1.15 darkens the rim by 0.3, and from 1.5 on it is fully black. A zoom below 1
    // gives no shade instead of a negative opacity.
    const extra = Math.max(0, params.zoom - 1)
    return (
      <Sheet
        style={{
          background: `radial-gradient(ellipse, transparent 50%, rgb(0 0 0 / ${Math.min(1, 2 * extra)}))`,
          opacity: nearness(params, moment),
        }}
      />
    )
  },
})

export const motionBlur = look('motion-blur', 'Bewegungsunschärfe', 'motion', {
  defaults: { intensity: 0.55, samples: 6, scale: 0.5 },
  // The samples include the present picture, so 6 of them mean 5 earlier ones. One sample or less
  // leaves no trail, and more than 11 still give 10.
  trail: (params) => ({
    count: Math.max(0, Math.min(10, Math.round(params.samples) - 1)),
    strength: Math.min(1, Math.max(0, params.intensity)),
  }),
})

/**
 * One row of a colour matrix: weights for red, green and blue, then alpha and offset. The weights
 * add up to 1, so white keeps its full brightness.
 */
const LUMA = '.299 .587 .114 0 0'
/** Steps of the edges' strength: nothing glows below the threshold, and little just above. */
const thresholded = (threshold: number) =>
  Array.from({ length: 33 }, (_, i) =>
    Math.max(0, (i / 32 - threshold) / (1 - threshold || 1)).toFixed(3),
  ).join(' ')

export const edgeGlow = look('edge-glow', 'Kantenleuchten', 'atmosphere', {
  defaults: { intensity: 0.7, threshold: 0.25, blur: 3, scale: 0.5, glowColor: '#00ffff' },
  draw(params, { id, frame }) {
    // As wide as two dots of a usual monitor: it can't show less, and the film must not look thinner.
    const usual = frame.height / 432 / Math.max(0.1, params.scale)
    // With a height of 1080 and a scale of 0.5 the usual width is 5 pixels. It grows further only
    // where one dot of the screen covers more than 2.5 of them.
    const reach = Math.max(usual, 2 * (frame.dot ?? 1))
    // The glow is cut off two reaches inside the frame, here 10 pixels, because blur and offsets
    // mix with emptiness at the rim and would draw a false outline there. `x` serves as the top
    // margin too.
    const [x, width, height] = [2 * reach, frame.width - 4 * reach, frame.height - 4 * reach]
    /** How much brightness differs between both sides of a dot. */
    const slope = (name: string, axis: 'dx' | 'dy') => (
      <>
        <feOffset in="luma" {...{ [axis]: reach / 2 }} result={`${name}1`} />
        <feOffset in="luma" {...{ [axis]: -reach / 2 }} result={`${name}2`} />
        <feBlend mode="difference" in={`${name}1`} in2={`${name}2`} result={name} />
      </>
    )
    // Brightness differences sit in the colour channels, but the threshold table and the cut-out
    // work on alpha, so a matrix first moves them there, five times as strong. A difference of 0.1
    // becomes 0.5, and a threshold of 0.25 leaves about 0.33 of it. The glow is then screened on
    // twice, soft and sharp.
    return (
      <>
        <svg aria-hidden="true" width="0" height="0" className="absolute">
          <filter id={id} x="0" y="0" width="1" height="1" colorInterpolationFilters="sRGB">
            <feColorMatrix type="matrix" values={`${LUMA} ${LUMA} ${LUMA} 0 0 0 1 0`} />
            {/* Grass, rock and pores are no outlines. */}
            <feGaussianBlur stdDeviation={reach} result="luma" />
            {slope('across', 'dx')}
            {slope('down', 'dy')}
            <feBlend mode="lighten" in="across" in2="down" result="edges" />
            <feColorMatrix
              in="edges"
              type="matrix"
              values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 5 0 0 0 0"
              result="strength"
            />
            <feComponentTransfer in="strength" result="lines">
              <feFuncA type="table" tableValues={thresholded(params.threshold)} />
            </feComponentTransfer>
            <feFlood floodColor={tint(params.glowColor, params.intensity, '00ffff')} result="color" />
            {/* The picture's own edge is none. */}
            <feComposite in="color" in2="lines" operator="in" result="glow" {...{ x, y: x, width, height }} />
            <feGaussianBlur in="glow" stdDeviation={params.blur} result="soft" />
            <feBlend mode="screen" in="soft" in2="SourceGraphic" result="lit" />
            <feBlend mode="screen" in="glow" in2="lit" />
          </filter>
        </svg>
        <Sheet style={{ backdropFilter: `url(#${id})` }} />
      </>
    )
  },
})

/** Place in percent, size in pixels, delay in seconds. */
const BOKEH_ORBS = [
  [15, 20, 60, 0],
  [75, 15, 45, 0.5],
  [85, 70, 70, 1],
  [25, 80, 50, 1.5],
  [50, 50, 40, 0.3],
  [10, 55, 35, 0.8],
  [65, 35, 55, 1.2],
  [40, 85, 45, 0.6],
  [90, 40, 30, 1.8],
  [30, 40, 38, 0.2],
] as const

export const bokehBlur = look('bokeh-blur', 'Bokeh-Unschärfe', 'atmosphere', {
  defaults: { blurPx: 6, bokehIntensity: 0.55, driftSpeed: 0.35 },
  filter: (params) => (
    <>
      <feGaussianBlur in="SourceGraphic" stdDeviation={params.blurPx} result="soft" />
      {/* At the edges, where the blur has nothing to mix with, the picture itself is seen below it. */}
      <Layered parts={['SourceGraphic', 'soft']} />
    </>
  ),
  draw(params, { t, frame }) {
    const { blurPx: blur, bokehIntensity: light } = params
    // About 23 seconds at the default speed. A speed of 0 gives an endless period, for which
    // `cosineWave` stays at 0, so the lights stand still.
    const period = 8 / params.driftSpeed
    const wave = cosineWave(t, 1.5 * period)
    const white = (alpha: number) => tint('#ffffff', alpha * light)
    const orbs = BOKEH_ORBS.map(([x, y, size, delay], n): Glow => {
      const f = cosineWave(t, period, delay)
      // `f` runs from 0 to 1 and back, and this swing is 0 at both ends and 15 pixels at `f` 0.5.
      // Orbs with an even index go right, the others left.
      const across = (n % 2 ? -1 : 1) * 15 * (f < 0.5 ? 2 * f : 2 * (1 - f))
      // Each orb ends its rise 20 pixels above its place. Every third one, from the first on,
      // starts 15 pixels above it, the others 15 below.
      const down = -20 * f + (n % 3 ? 1 : -1) * 15 * (1 - f)
      // At most 5% larger, halfway through the rise: 60 becomes 63. Dividing by width and height
      // separately below keeps the orb round in a wide frame.
      const radius = size * (1 + 0.1 * Math.min(f, 1 - f))
      return {
        x: x / 100 + across / frame.width,
        y: y / 100 + down / frame.height,
        rx: radius / frame.width,
        ry: radius / frame.height,
        alpha: 0.5 + 0.3 * Math.sin(Math.PI * f),
        stops: [
          [0, white(0.6)],
          [0.7, white(0.45)],
          [0.88, white(0.55)],
          [1, white(0)],
        ],
      }
    })
    // Wide, faint lights that share one slower wave, so they move together while the orbs each
    // keep their own delay.
    const glint = (x: number, y: number, reach: number, alpha: number): Glow => ({
      x: x + 0.03 * wave,
      y: y - 0.02 * wave,
      rx: reach,
      ry: reach,
      stops: [
        [0, white(alpha)],
        [1, white(0)],
      ],
    })
    return (
      <>
        <Sheet style={{ background: `rgb(255 255 255 / ${0.01 * blur})` }} />
        <SoftLight
          glows={[
            ...orbs,
            glint(0.1, 0.22, 0.28, 0.15),
            glint(0.92, 0.78, 0.35, 0.12),
            glint(0.64, 0.08, 0.2, 0.1),
          ]}
        />
      </>
    )
  },
})
