/*
 * Lists the animations that repeat, each as a function from the phase within one period and the
 * strength, where 1 is 100 percent, to the properties it changes. `loop` fills the rest from
 * `NEUTRAL_STATE`. The caller repeats the phase, so a motion is seamless only if it ends where it
 * began.
 */
import { clamp01 } from '@/common/basics'
import { jump, loop } from './preset'

/**
 * Whole numbers of beats bring the sine back to its start at phase 1. Shifting the phase by 0.25
 * starts it at its peak, which lets `1 - wave(p + 0.25)` begin at 0.
 */
const wave = (phase: number, beats = 1) => Math.sin(2 * Math.PI * beats * phase)

function bounce(phase: number, force: number) {
  // Rises evenly to 1 at mid-period and falls again; phase 0.25 gives 0.5, squared and times -15 a
  // lift of 3.75 pixels.
  const height = phase < 0.5 ? 2 * phase : 2 * (1 - phase)
  // Distance in phase from the nearest landing. The layer swells only within 0.1 of it, by 15
  // percent at the landing itself and 7.5 percent at 0.05.
  const nearGround = Math.min(phase, 1 - phase)
  return {
    translateY: -15 * force * height ** 2,
    scale: nearGround < 0.1 ? 1 + 0.15 * force * (1 - 10 * nearGround) : 1,
  }
}

/** Two beats, then a rest. */
function heartbeat(phase: number, force: number) {
  // A peak of 1 that falls to 0 within 0.1 on either side. The two don't overlap, and from phase
  // 0.48 on the scale rests at 1.
  const beat = (at: number) => Math.max(0, 1 - Math.abs(phase - at) / 0.1)
  return { scale: 1 + force * (0.18 * beat(0.15) + 0.12 * beat(0.38)) }
}

/** One flash; the force says how dark it is around it. */
const strobe = (phase: number, force: number) => ({
  opacity: 1 - Math.min(1, force) * (1 - clamp01(Math.min(phase - 0.1, 0.9 - phase) / 0.3)),
})

/**
 * Strengths above 1 are capped where they darken, so that opacity can't drop below its intended
 * floor.
 */
export const LOOP_ANIMATION_PRESETS = [
  loop('loop-pulse', 'Pulsieren', (p, a) => ({ scale: 1 + 0.12 * a * wave(p) })),
  loop('loop-float', 'Schweben', (p, a) => ({ translateY: -12 * a * wave(p) }), 2000),
  loop('loop-wiggle', 'Wackeln', (p, a) => ({ rotation: 8 * a * wave(p, 2) })),
  loop('loop-spin', 'Drehen', (p, a) => ({ rotation: 360 * a * p }), 2000),
  loop('loop-bounce', 'Hüpfen', bounce),
  loop('loop-swing', 'Schwingen', (p, a) => ({ rotation: 15 * a * wave(p) }), 1500),
  loop('loop-jello', 'Wabbeln', (p, a) => ({ scale: 1 + 0.06 * a * (wave(p, 2) + wave(p + 0.125, 2)) })),
  loop('loop-flicker', 'Flackern', (p) => ({ opacity: 0.3 + 0.7 * (0.5 + 0.5 * wave(p, 3)) })),
  loop('loop-strobe', 'Stroboskop', strobe, 125),
  loop('loop-blink', 'Blinken', (p) => ({ opacity: p < 0.5 ? 1 : 0 })),
  loop(
    'loop-fade-pulse',
    'Sanft blinken',
    (p, a) => ({ opacity: 1 - Math.min(1, a) * 0.35 * (1 - wave(p + 0.25)) }),
    1500,
  ),
  loop('loop-flash', 'Aufblitzen', (p, a) => ({ opacity: p < 0.08 ? 1 - Math.min(1, a) * 0.8 : 1 })),
  loop(
    'loop-shake',
    'Zittern',
    (p, a) => ({ translateX: 6 * a * jump(p, 15.1), translateY: 4 * a * jump(p, 78.2) }),
    500,
  ),
  loop('loop-heartbeat', 'Herzschlag', heartbeat, 1200),
  loop('loop-zoom-pulse', 'Zoomen', (p, a) => ({ scale: 1 + 0.2 * a * (0.5 - 0.5 * wave(p + 0.25)) }), 1500),
  loop('loop-breathe', 'Atmen', (p, a) => ({ scale: 1 + 0.05 * a * wave(p) }), 4000),
  loop('loop-glitch', 'Störung', (p, a) => (p > 0.8 ? { translateX: 14 * a * jump(p * 4, 15.1) } : {}), 1500),
  loop(
    'loop-rock',
    'Schaukeln',
    (p, a) => ({ rotation: 6 * a * wave(p), translateX: 6 * a * wave(p) }),
    2000,
  ),
  loop('loop-tilt', 'Kippen', (p, a) => ({ rotation: 4 * a * wave(p) }), 3000),
  loop('loop-sway', 'Wiegen', (p, a) => ({ translateX: 14 * a * wave(p) }), 3000),
  loop(
    'loop-drift',
    'Treiben',
    (p, a) => ({ translateX: 10 * a * wave(p), translateY: 6 * a * wave(p, 2) }),
    5000,
  ),
]
