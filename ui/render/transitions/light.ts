/*
 * Lays coloured light over a clip while a transition runs whose catalogue row is marked as lit.
 * The clip's phase and the transition's settings are first reduced to a spec of plain numbers and
 * colours, which then becomes a list of CSS layers, later ones on top. The flicker is worked out
 * apart from the light's own strength and goes over it. Without a lit transition both steps give
 * null.
 */
import type { CSSProperties } from 'react'
import { clamp, clamp01, thousandths } from '@/common/basics'
import type { Transition } from '@/common/project'
import { hexToRgba } from '@/common/text'
import { DEFAULT_TRANSITION_DURATION, frameIndexAt, transitionKind } from '@/common/timeline'
import { type TransitionDirection, transitionRow } from '@/common/transitions'
import { normalizeTransitionParams } from './params'
import { runningPhases, TRANSITION_BEAT_FPS, type TransitionClip, transitionPeak } from './phase'

/** Centres in percent of the layer. */
const BURN_ORIGINS = { left: [0, 50], right: [100, 50], up: [50, 0], down: [50, 100] } as const
const BURN_FLARE_POINTS = { left: [30, 85], right: [70, 15], up: [85, 30], down: [15, 70] } as const

interface LightOverlaySpec {
  kind: 'leak' | 'burn' | 'flash'
  colors: [string, string, string]
  direction: TransitionDirection
  u: number
  bandOpacity: number
  wash: number
  /** Percent. */
  burnR: number
  burnOpacity: number
  burn2Opacity: number
  flash: number
  flicker: { color: string; amount: number; glow: number } | null
}

/** Every second frame of a short stretch behind the cut; a slower film would miss steps of the usual length. */
export function flickerOnAt(
  tp: number,
  duration: number | undefined,
  count: number,
  fps = TRANSITION_BEAT_FPS,
): boolean {
  if (!(count > 0)) return false
  const rate = Math.min(fps, TRANSITION_BEAT_FPS)
  const frames = Math.max(1, Math.round((duration || DEFAULT_TRANSITION_DURATION) * rate))
  // Kept short of 1, so that the very end still counts as part of the last frame.
  const frame = frameIndexAt(clamp(tp, 0, 0.999), frames)
  // Lit frames with a dark one between each two: a count of 3 spans 5 frames.
  const span = 2 * count - 1
  // Starts three tenths in, or earlier where the span would not fit. With 12 frames and a count of
  // 3 the first is 4, so 4, 6 and 8 are lit; with 6 frames it is 1, so 1, 3 and 5 are. In a
  // stretch shorter than the span the last flashes are lost.
  const first = Math.max(0, Math.min(Math.ceil(0.3 * frames), frames - span))
  return frame >= first && frame - first < span && (frame - first) % 2 === 0
}

function strengths(transition: Transition | null, u: number, intensity: number) {
  const peak = transitionPeak(u)
  // An intensity above 1 lengthens the time at full strength, but cannot push an opacity past 1.
  const atCut = Math.min(1, peak * intensity)
  const none = { bandOpacity: 0, wash: 0, burnR: 0, burnOpacity: 0, burn2Opacity: 0, flash: 0 }
  const kind = transitionKind(transition)
  if (kind === 'light-leak')
    return {
      ...none,
      kind: 'leak' as const,
      bandOpacity: thousandths(Math.min(1, intensity * (0.55 + 0.45 * peak))),
      wash: thousandths(0.92 * atCut),
    }
  if (kind === 'film-burn')
    return {
      ...none,
      kind: 'burn' as const,
      burnR: 15 + 150 * Math.min(1, 1.25 * u),
      burnOpacity: thousandths(Math.min(1, intensity * (0.25 + 0.75 * peak))),
      burn2Opacity: thousandths(0.8 * atCut),
      wash: thousandths(0.85 * atCut),
    }
  // A peak at the cut that falls off faster than a straight line: at intensity 1 it is 1 for u
  // 0.5, about 0.354 for u 0.25 and 0 at both ends. Any lit kind not handled above ends up here.
  const flash = Math.max(0, 1 - 2 * Math.abs(u - 0.5)) ** 1.5 * intensity
  return { ...none, kind: 'flash' as const, flash: thousandths(Math.min(1, flash)) }
}

/** The light that a transition lays over a clip, for the layers and for the compositor. */
export function lightOverlaySpec(clip: TransitionClip, fps?: number): LightOverlaySpec | null {
  const phase = runningPhases(clip).find(
    ({ transition }) => transitionRow(transitionKind(transition)).sides === 'lit',
  )
  if (!phase) return null
  const { transition, side, tp, u } = phase
  const { colors, direction, intensity, flicker } = normalizeTransitionParams(transition)
  // Each missing colour repeats the one before it, so a single colour tints the whole effect; an
  // empty list gives white.
  const [c1 = '#FFFFFF', c2 = c1, c3 = c2] = colors
  const flickers = flicker && side === 'in' && flickerOnAt(tp, transition?.duration, flicker.count, fps)
  return {
    ...strengths(transition, u, intensity),
    colors: [c1, c2, c3],
    direction,
    u,
    flicker: flickers
      ? { color: flicker.color, amount: Math.min(1, 0.85 * Math.max(0.5, intensity)), glow: 0.25 }
      : null,
  }
}

interface LightLayer {
  key: string
  style: CSSProperties
}

const fill = (key: string, color: string, opacity: number, mixBlendMode?: 'screen' | 'color') => ({
  key,
  style: { background: color, opacity, ...(mixBlendMode && { mixBlendMode }) },
})

const BAND_ANGLES = { left: 90, right: 270, up: 180, down: 0 }

/** The band's picture is three times as long as the layer and slides over it. */
function leakBandPosition(direction: TransitionDirection, u: number): string {
  // The direction names the side that the light comes from, as in BURN_ORIGINS. At 0% the layer
  // shows the first third of the picture and at 100% the last, so for 'right' a rising share
  // brings the band in from the right edge and moves it leftwards.
  const along = `${((direction === 'right' || direction === 'down' ? u : 1 - clamp01(u)) * 100).toFixed(2)}%`
  return direction === 'up' || direction === 'down' ? `50% ${along}` : `${along} 50%`
}

function leakLayers({ colors: [c1, c2, c3], direction, u, bandOpacity, wash }: LightOverlaySpec) {
  // The layer sees a third of this picture at a time. The middle third, from about 33% to 67%,
  // lies wholly within the coloured stretch from 28% to 72%, so halfway through the band covers
  // the layer from edge to edge.
  const stops = [
    'transparent 0%, transparent 28%',
    `${hexToRgba(c1, 0.85)} 36%, ${hexToRgba(c2, 0.95)} 44%, ${hexToRgba(c3, 1)} 50%`,
    `${hexToRgba(c2, 0.95)} 56%, ${hexToRgba(c1, 0.8)} 64%, transparent 72%, transparent 100%`,
  ].join(', ')
  const isVertical = direction === 'up' || direction === 'down'
  const band: LightLayer = {
    key: 'leak',
    style: {
      backgroundImage: `linear-gradient(${BAND_ANGLES[direction]}deg, ${stops})`,
      backgroundSize: isVertical ? '100% 300%' : '300% 100%',
      backgroundRepeat: 'no-repeat',
      backgroundPosition: leakBandPosition(direction, u),
      mixBlendMode: 'screen',
      opacity: bandOpacity,
    },
  }
  return [band, fill('wash', c3, wash, 'screen')]
}

function burnLayers(spec: LightOverlaySpec): LightLayer[] {
  const [c1, c2, c3] = spec.colors
  // All stops are shares of one radius, so the glow grows without changing its proportions. At u
  // 0.4 burnR is 90, which puts the inner stops at 27%, 58.5% and 90%; from u 0.8 on it stays at
  // 165, beyond the farthest corner.
  const at = (share: number) => `${(share * spec.burnR).toFixed(1)}%`
  const glow = (
    key: string,
    shape: string,
    [x, y]: readonly [number, number],
    stops: string,
    opacity: number,
  ) => ({
    key,
    style: {
      backgroundImage: `radial-gradient(${shape} farthest-corner at ${x}% ${y}%, ${stops})`,
      mixBlendMode: 'screen' as const,
      opacity,
    },
  })
  const inner = `${hexToRgba(c3, 1)} 0%, ${hexToRgba(c2, 0.95)} ${at(0.3)}, ${hexToRgba(c1, 0.85)} ${at(0.65)}`
  const outer = `${hexToRgba(c2, 0.9)} 0%, ${hexToRgba(c1, 0.6)} ${at(0.35)}`
  return [
    glow('burn', 'ellipse', BURN_ORIGINS[spec.direction], `${inner}, transparent ${at(1)}`, spec.burnOpacity),
    glow(
      'burn2',
      'circle',
      BURN_FLARE_POINTS[spec.direction],
      `${outer}, transparent ${at(0.6)}`,
      spec.burn2Opacity,
    ),
    fill('wash', c3, spec.wash, 'screen'),
  ]
}

export function lightOverlayLayers(clip: TransitionClip, fps?: number): LightLayer[] | null {
  const spec = lightOverlaySpec(clip, fps)
  if (!spec) return null
  const layers: LightLayer[] =
    spec.kind === 'leak'
      ? leakLayers(spec)
      : spec.kind === 'burn'
        ? burnLayers(spec)
        : [fill('flash', spec.colors[0], spec.flash)]
  if (spec.flicker) {
    // The 'color' blend keeps the brightness of what lies below, so black would stay black; the
    // screened glow after it lifts the dark parts too.
    layers.push(fill('flicker', spec.flicker.color, spec.flicker.amount, 'color'))
    layers.push(fill('flicker-glow', spec.flicker.color, spec.flicker.glow, 'screen'))
  }
  // Layers at zero opacity are dropped, so the list can be empty although a transition is running.
  return layers.filter(({ style }) => Number(style.opacity) > 0)
}
