import { ChannelSplit } from '../ChannelSplit'
import { Noise } from '../Noise'
import { Sheet, scanlines } from '../Sheet'
import type { Look } from '../types'
import { num, phaseOf, stepped } from '../waves'

const VHS_NOISE_OFFSETS = [
  [0, 0],
  [-5, -5],
  [-10, 5],
  [5, -10],
  [-5, 10],
  [-10, 0],
  [10, 5],
  [0, -10],
  [-5, 0],
  [5, 5],
] as const
const VHS_JITTER_PX = [0, -2, 1, -1, 2, 0, -1, 1, -2, 1]

/** Top, height, delay, colour and way to mix. */
const BANDS = [
  ['10%', '15%', 0, 'rgb(255 255 255 / 15%)', 'overlay'],
  ['45%', '10%', 0.1, 'rgb(0 255 255 / 20%)', 'screen'],
  ['70%', '12%', 0.2, 'rgb(255 0 255 / 15%)', 'screen'],
] as const

/** In the last tenth of a period a band jumps three times, then it is gone. */
function bandShift(t: number, period: number): number | null {
  const late = (phaseOf(t, period) - 0.9) / 0.1
  if (!period || late < 0 || late >= 0.75) return null
  return late < 0.25 ? 8 : late < 0.5 ? -12 : 5
}

export const vhsGlitch: Look = {
  id: 'vhs-glitch',
  name: 'VHS-Glitch',
  category: 'motion',
  defaults: { intensity: 0.6, glitchRate: 0.8, rgbSplit: 0.5, noiseAmount: 0.4 },
  draw(params, { t, frame, id }) {
    const intensity = num(params, 'intensity', 0.6)
    const rate = num(params, 'glitchRate', 0.8)
    const period = rate > 0 ? 2 / rate : 0
    const split = Math.round(6 * num(params, 'rgbSplit', 0.5))
    const [x, y] = stepped(VHS_NOISE_OFFSETS, t, 0.1)
    const jitter = stepped(VHS_JITTER_PX, t, 0.15)
    return (
      <>
        <ChannelSplit id={id} red={[jitter - split, 0]} cyan={[split - jitter, 0]} strength={intensity} />
        <Sheet style={{ opacity: intensity, overflow: 'hidden' }}>
          <Sheet
            style={{
              background: scanlines(4, 0.3),
              backgroundPosition: `0 ${100 * phaseOf(t, 8)}%`,
              mixBlendMode: 'multiply',
            }}
          />
          <Sheet
            inset="-50%"
            style={{
              opacity: num(params, 'noiseAmount', 0.4) / 3,
              transform: `translate(${x}%, ${y}%)`,
              mixBlendMode: 'overlay',
            }}
          >
            <Noise frame={frame} size={3} seed={31} />
          </Sheet>
          {BANDS.map(([top, height, delay, background, mixBlendMode]) => {
            const shift = bandShift(t + delay, period)
            return (
              shift !== null && (
                <Sheet
                  key={top}
                  inset={`${top} 0 auto`}
                  style={{ height, background, mixBlendMode, transform: `translateX(${shift}px)` }}
                />
              )
            )
          })}
          <Sheet
            style={{
              background: 'linear-gradient(transparent 45%, rgb(255 255 255 / 8%) 45% 55%, transparent 55%)',
              transform: `translateY(${-100 + phaseOf(t, 3) * 200}%)`,
            }}
          />
          <Sheet style={{ background: 'radial-gradient(ellipse, transparent 40%, rgb(0 0 0 / 40%))' }} />
        </Sheet>
      </>
    )
  },
}

const RED_STEPS = [
  [-1, 0],
  [-0.8, 1],
  [-1.2, -1],
  [-0.9, 0.5],
] as const
const CYAN_STEPS = [
  [1, 0],
  [1.2, -0.5],
  [0.8, 1],
  [1.1, -1],
] as const

export const chromaticAberration: Look = {
  id: 'chromatic-aberration',
  name: 'Chromatische Aberration',
  category: 'motion',
  defaults: { intensity: 0.5, offset: 5, animate: true },
  draw(params, { t, id }) {
    const intensity = num(params, 'intensity', 0.5)
    const offset = num(params, 'offset', 5)
    const animate = params.animate !== false
    const at = (table: readonly (readonly [number, number])[]) => {
      const [x, y] = animate ? stepped(table, t, 0.2) : table[0]!
      return [x * offset, y] as const
    }
    return (
      <>
        <ChannelSplit
          id={id}
          red={at(RED_STEPS)}
          cyan={at(CYAN_STEPS)}
          strength={Math.min(1, 2 * intensity)}
        />
        {animate && <Sheet style={{ background: scanlines(4, 0.03 * intensity) }} />}
      </>
    )
  },
}
