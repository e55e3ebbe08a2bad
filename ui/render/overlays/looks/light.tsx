/*
 * Lays moving light over the film: a rainbow, a neon glow, a sweeping band and a light leak. Each
 * draw works out its positions and opacities from the clip's time and the look's parameters, with
 * periodic waves whose periods shrink as the speed grows. The results go into the styles of Sheets
 * or, for neon, into the glows of a SoftLight. Most layers are mixed by screen, which can only
 * brighten the picture; the sweep's main band uses overlay.
 */
import { Sheet } from '../Sheet'
import { SoftLight } from '../SoftLight'
import { look } from '../types'
import { cosineWave, edgeRamp, phaseOf, tint } from '../waves'

/**
 * Ends with the colour it begins with.
 */
const RAINBOW = [
  'rgb(255 0 0 / 40%)',
  'rgb(255 127 0 / 40%)',
  'rgb(255 255 0 / 35%)',
  'rgb(0 255 0 / 35%)',
  'rgb(0 127 255 / 40%)',
  'rgb(75 0 130 / 40%)',
  'rgb(148 0 211 / 40%)',
  'rgb(255 0 0 / 40%)',
].join(', ')

export const rainbowFlash = look('regenbogenblitz', 'Regenbogenblitz', 'atmosphere', {
  defaults: { intensity: 0.7, speed: 1, flashRate: 0.5 },
  draw(params, { t }) {
    const { intensity, flashRate: rate } = params
    const sweep = cosineWave(t, 2 / params.speed)
    // The flash adds up to 40 percent of the intensity, but no more than is left to full opacity:
    // 0.28 at 0.7, yet only 0.1 at 0.9. A rate of 0 turns it off and avoids the division.
    const flash = rate > 0 ? (Math.min(1, 1.4 * intensity) - intensity) * cosineWave(t, 0.5 / rate) : 0
    return (
      <Sheet
        style={{
          backgroundImage: `linear-gradient(135deg, ${RAINBOW})`,
          backgroundSize: '400% 400%',
          backgroundPosition: `${100 * sweep}% ${100 * (1 - sweep)}%`,
          opacity: intensity + flash,
          mixBlendMode: 'screen',
        }}
      />
    )
  },
})

export const neonGlow = look('neon-glow', 'Neon-Glow', 'atmosphere', {
  defaults: { intensity: 0.6, color: '#ff00ff', secondaryColor: '#00ffff', pulseSpeed: 1, blur: 25 },
  draw(params, { t }) {
    const { intensity: i, blur } = params
    // Seconds from one pulse to the next: 2 at speed 1, 1 at speed 2. The glows and the border
    // share it and differ only in their delay.
    const period = 2 / params.pulseSpeed
    const pulse = (delay: number) => cosineWave(t, period, delay)
    const main = (alpha: number) => tint(params.color, alpha, 'ff00ff')
    const second = (alpha: number) => tint(params.secondaryColor, alpha, 'ff00ff')
    const place = (x: number, y: number) => ({ x: x / 100, y: y / 100 })
    // Carries the middle of the second glow from -0.3 to 1.3 as the wave goes from 0 to 1, so from
    // beyond one side of the picture to beyond the other. At pulse speed 1 a round takes 14.6
    // seconds.
    const shimmer = 1.6 * cosineWave(t, 7.3 * period) - 0.3
    return (
      <>
        <SoftLight
          glows={[
            {
              ...place(50 + 5 * Math.sin(0.618 * t), 50 + 5 * Math.cos(0.382 * t)),
              rx: 0.75,
              ry: 0.75,
              alpha: 2 * i * (0.4 + 0.3 * pulse(0)),
              stops: [
                [0, main(0.5)],
                [0.4, main(0.2)],
                [0.7, main(0)],
              ],
            },
            {
              x: shimmer,
              y: 0.4,
              rx: 0.6,
              ry: 1.2,
              alpha: i,
              stops: [
                [0, second(0.35)],
                [0.5, main(0.2)],
                [1, main(0)],
              ],
            },
            {
              ...place(30 + 10 * Math.sin(0.518 * t), 30 + 10 * Math.cos(0.293 * t)),
              rx: 0.7,
              ry: 0.7,
              alpha: i * (1 + 0.75 * pulse(0.5)),
              stops: [
                [0, second(0.3)],
                [0.5, second(0)],
              ],
            },
          ]}
        />
        <Sheet
          inset="4.4%"
          style={{
            border: `3px solid ${main(0.9)}`,
            borderRadius: 12,
            outline: `${0.5 * blur}px solid ${main(0.12)}`,
            outlineOffset: -0.25 * blur,
            opacity: Math.min(1, i * (1 + 0.5 * pulse(0.3))),
          }}
        />
      </>
    )
  },
})

export const lightSweep = look('light-sweep', 'Lichtstreif', 'atmosphere', {
  defaults: { intensity: 0.6, angle: -25, width: 15, speed: 1, color: '#ffffff' },
  draw(params, { t }) {
    const { intensity: i } = params
    // All in percent along the gradient, around its middle at 50. Width 15 gives a half of 7.5 and
    // an edge of 3: the light begins at 42.5 and ends at 57.5, and has faded out at 39.5 and 60.5.
    const half = params.width / 2
    const edge = 0.4 * half
    const period = 2.5 / params.speed
    const light = (alpha: number) => tint(params.color, alpha * i)
    const stops = [
      `transparent ${50 - half - edge}%`,
      ...[
        [-half, 0.1],
        [-half / 2, 0.4],
        [0, 0.7],
        [half / 2, 0.4],
        [half, 0.1],
      ].map(([at, alpha]) => `${light(alpha!)} ${50 + at!}%`),
      `transparent ${50 + half + edge}%`,
    ]
    // Unlike the main band, this one has a fixed width and takes only colour and intensity from
    // the parameters.
    const echo = `transparent 44%, ${light(0.2)} 48%, ${light(0.6)} 50%, ${light(0.2)} 52%, transparent 56%`
    // The inset makes the sheet three times as wide and high as the picture, so that it still
    // covers the picture when turned and moved. The shift is in percent of the sheet itself: 30
    // percent is 0.9 of the picture's width. The delay is added to the time, so the second band
    // runs 0.15 seconds ahead of the first.
    const band = (gradient: string, delay: number, blend: 'overlay' | 'screen') => (
      <Sheet
        inset="-100%"
        style={{
          background: `linear-gradient(90deg, ${gradient})`,
          transform: `translateX(${-30 + 60 * cosineWave(t + delay, period)}%) rotate(${params.angle}deg)`,
          opacity: edgeRamp(phaseOf(t + delay, period), 0.1),
          mixBlendMode: blend,
        }}
      />
    )
    return (
      <>
        {band(stops.join(', '), 0, 'overlay')}
        {band(echo, 0.15, 'screen')}
      </>
    )
  },
})

const lit = (inset: string, background: string, opacity: number, transform: string) => (
  <Sheet inset={inset} style={{ background, opacity, transform, mixBlendMode: 'screen' }} />
)

export const lightLeak = look('light-leak', 'Lichtleck', 'atmosphere', {
  defaults: { intensity: 0.8, sweepSpeed: 2, flareRate: 0.25, color: '#ff9933' },
  draw(params, { t }) {
    const { intensity: i, flareRate: rate } = params
    const main = 4 / params.sweepSpeed
    // The second leak takes longer than the first, so the two keep shifting against each other. At
    // sweep speed 2 they take 2 and 2.6 seconds and only meet in the same way again after 26.
    const second = 1.3 * main
    const color = (alpha: number) => tint(params.color, alpha * i, 'ff9933')
    // One band of light that swings out and back once per phase. The way is 1 or -1 and mirrors
    // both shift and turn: with 1 the band goes from -40 to 40 percent and from -5 to 5 degrees at
    // half the phase, then returns.
    const leak = (inset: string, angle: number, stops: string, way: number, phase: number, ramp: number) => {
      const wave = 0.5 - 0.5 * Math.cos(2 * Math.PI * phase)
      const move = `translateX(${way * (-40 + 80 * wave)}%) rotate(${way * (-5 + 10 * wave)}deg)`
      return lit(inset, `linear-gradient(${angle}deg, ${stops})`, edgeRamp(phase, ramp), move)
    }
    const corner = cosineWave(t, 0.8 * main)
    // The flare fills the last 15 percent of its period, counted here from 0 to 1; before that the
    // value is negative and nothing is drawn. Rate 0.25 gives a period of 12 seconds and a flare
    // of 1.8, and a phase of 0.925 gives 0.5. Rate 0 yields -1, so no flare.
    const flare = rate > 0 ? (phaseOf(t, 3 / rate) - 0.85) / 0.15 : -1
    // Holds 0.8 through the middle third and then falls to 0: at 0.83 it is 0.4. For a negative
    // flare the result has no meaning, so the check before drawing has to stay.
    const flareOpacity =
      flare < 0.33 ? (0.6 * flare) / 0.33 : flare < 0.66 ? 0.8 : 0.8 * (1 - (flare - 0.66) / 0.34)
    return (
      <>
        {leak(
          '-50% -100%',
          135,
          `transparent 30%, ${color(0.2)} 40%, ${color(0.5)} 48%, ${color(0.6)} 50%, ${color(0.5)} 52%, ${color(0.2)} 60%, transparent 70%`,
          1,
          phaseOf(t, main),
          0.15,
        )}
        {leak(
          '-30% -80%',
          -135,
          `transparent 35%, ${tint('#ff6699', 0.15 * i)} 45%, ${tint('#ff6666', 0.3 * i)} 50%, ${tint('#ff6699', 0.15 * i)} 55%, transparent 65%`,
          -1,
          phaseOf(t + 0.3 * main, second),
          0.2,
        )}
        {lit(
          '-20% -20% 60% 60%',
          `radial-gradient(ellipse, ${tint('#ffcc66', 0.4 * i)}, transparent 70%)`,
          (0.4 + 0.3 * corner) * i,
          `scale(${1 + 0.1 * corner})`,
        )}
        {flare >= 0 &&
          lit(
            '10% 0 10% 20%',
            `radial-gradient(ellipse at 30% 30%, ${tint('#ffffff', 0.4 * i)}, transparent 50%)`,
            flareOpacity,
            `scale(${1 + 0.2 * flare})`,
          )}
      </>
    )
  },
})
