/*
 * Works out how a clip looks at a given time. Times in seconds become a progress from 0 to 1, the
 * preset found by id turns that into a state, and the states of several parts are merged into one,
 * which `animationStateToCss` can write as CSS. Nothing is remembered between calls, so pictures
 * can be evaluated in any order.
 */
import { byId, clamp01 } from '@/common/basics'
import type { ClipAnimation, ClipAnimationPart } from '@/common/project'
import { COMBO_ANIMATION_PRESETS } from './combos'
import { ENTRANCE_ANIMATION_PRESETS } from './entrances'
import { EXIT_ANIMATION_PRESETS } from './exits'
import { LOOP_ANIMATION_PRESETS } from './loops'
import { type AnimationOptions, type AnimationState, NEUTRAL_STATE } from './types'

/** Milliseconds that rounding may lack: without them, what jumps would do so a picture late at some places. */
const ROUNDING = 0.01

/**
 * One map serves all three kinds, so their ids must differ across the lists, not just within one.
 */
const presets = byId([...ENTRANCE_ANIMATION_PRESETS, ...EXIT_ANIMATION_PRESETS, ...LOOP_ANIMATION_PRESETS])
const combos = byId(COMBO_ANIMATION_PRESETS)

export const findAnimationPreset = (id: string) => presets.get(id)
export const findComboPreset = (id: string) => combos.get(id)

export const evaluateAnimationPreset = (id: string, progress: number, options?: AnimationOptions) =>
  presets.get(id)?.evaluate(clamp01(progress), options) ?? { ...NEUTRAL_STATE }

export function evaluateComboPreset(
  id: string,
  half: 'in' | 'out',
  progress: number,
  options?: AnimationOptions,
): AnimationState {
  const combo = combos.get(id)
  return evaluateAnimationPreset(
    combo?.[half === 'in' ? 'inPresetId' : 'outPresetId'] ?? '',
    progress,
    options,
  )
}

/**
 * Factors multiply and offsets add, which makes `NEUTRAL_STATE` the element that changes nothing.
 * Two half-transparent parts give an opacity of 0.25.
 */
const together = (a: AnimationState, b: AnimationState): AnimationState => ({
  opacity: a.opacity * b.opacity,
  scale: a.scale * b.scale,
  translateX: a.translateX + b.translateX,
  translateY: a.translateY + b.translateY,
  rotation: a.rotation + b.rotation,
})

/** A way that is over after one picture would only take that away. */
const SHORTEST_WAY_S = 0.045

/** Progress of a part that begins at the clip's start, or ends at its end, after its delay. */
function progressOf(part: ClipAnimationPart, fallbackMs: number, sinceEdge: number) {
  // A duration of 0 counts as not given and takes the fallback, which also keeps the division
  // below from dividing by zero.
  const duration = (part.durationMs || fallbackMs) / 1000
  const delay = (part.delayMs ?? 0) / 1000
  if (duration < SHORTEST_WAY_S) return sinceEdge > delay - 0.001 ? 1 : 0
  // With a delay of 500 ms and a duration of 1000 ms, 1.2 s after the edge gives 0.7.
  return clamp01((sinceEdge - delay) / duration)
}

export function evaluateClipAnimation(
  animation: ClipAnimation | null | undefined,
  time: number,
  start: number,
  end: number,
): AnimationState {
  const part = (entry: ClipAnimationPart) => ({ durationMs: entry.durationMs, intensity: entry.intensity })
  const combo = animation?.combo
  if (combo?.presetId) {
    const fallback = combos.get(combo.presetId)?.defaultDurationMs ?? 500
    const arrived = progressOf(combo, fallback, time - start)
    // Measured back from the clip's end and turned round, so it is 0 until the way out begins and
    // 1 at the end. A delay therefore keeps the layer hidden for that long before the end.
    const leaving = 1 - progressOf(combo, fallback, end - time)
    const half = (name: 'in' | 'out', progress: number) =>
      evaluateComboPreset(combo.presetId, name, progress, part(combo))
    // In a short clip they overlap.
    return together(
      arrived < 1 ? half('in', arrived) : NEUTRAL_STATE,
      leaving > 0 ? half('out', leaving) : NEUTRAL_STATE,
    )
  }

  // Way in, way out and loop are independent and pile up on this state, so a loop goes on while
  // the clip fades.
  let state: AnimationState = { ...NEUTRAL_STATE }
  const entering = animation?.in && presets.get(animation.in.presetId)
  if (animation?.in && entering) {
    const progress = progressOf(animation.in, entering.defaultDurationMs, time - start)
    if (progress < 1) state = together(state, entering.evaluate(progress, part(animation.in)))
  }
  const leaving = animation?.out && presets.get(animation.out.presetId)
  if (animation?.out && leaving) {
    const progress = 1 - progressOf(animation.out, leaving.defaultDurationMs, end - time)
    if (progress > 0) state = together(state, leaving.evaluate(progress, part(animation.out)))
  }
  const repeating = animation?.loop && presets.get(animation.loop.presetId)
  if (animation?.loop && repeating) {
    // The loop's range counts from the clip's start in milliseconds, and both of its ends belong
    // to it. Without a range it fills the whole clip.
    const { startMs = 0, endMs = (end - start) * 1000, durationMs } = animation.loop
    const elapsed = (time - start) * 1000
    const period = durationMs || repeating.defaultDurationMs
    if (elapsed >= startMs && elapsed <= endMs)
      state = together(
        state,
        repeating.evaluate(((elapsed - startMs + ROUNDING) % period) / period, part(animation.loop)),
      )
  }
  return state
}

export function animationStateToCss(state: AnimationState): { transform?: string; opacity: number } {
  const { translateX, translateY, scale, rotation, opacity } = state
  // CSS applies the list from right to left: the layer is turned and scaled about its own place
  // and then moved, so the offset is neither scaled nor turned.
  const steps = [
    (translateX !== 0 || translateY !== 0) && `translate(${translateX}px, ${translateY}px)`,
    scale !== 1 && `scale(${scale})`,
    rotation !== 0 && `rotate(${rotation}deg)`,
  ].filter(Boolean)
  // At rest `transform` is left out altogether instead of being set to an empty value.
  return { ...(steps.length && { transform: steps.join(' ') }), opacity: clamp01(opacity) }
}
