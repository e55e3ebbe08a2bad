/*
 * Turns a wanted colour or effect change into editor actions and applies none of them. Sliders
 * live in the clip's simpleColor prop and wheels in its liftGammaGain instance; a look may write
 * both, and what it displaces waits in beforeLook beside the sliders. Each plan is worked out from
 * the clip as passed, so one plan has to be applied before the next is made from the fresh clip.
 */
import { actionWith, type EditorAction } from '@/common/editing'
import type { SimpleColor } from '@/common/effects'
import type { TimelineClip } from '@/common/project'
import { createEffectInstance } from './instances'
import { applyLookAdjust, COLOR_LOOKS, matchingLookId, wheelsMatchALook } from './looks'
import { planSetEffectParam } from './planners'
import { clipLocalTime } from './times'
import { neutralWheels } from './wheels'

export const simpleColorOf = (clip: TimelineClip) => (clip.props?.simpleColor ?? {}) as SimpleColor

/**
 * The merge is shallow: a new adjust replaces the old one whole, and beforeLook given as undefined
 * wipes the one kept.
 */
export const planSimpleColor = (clip: TimelineClip, changes: Partial<SimpleColor>): EditorAction =>
  actionWith('UPDATE_CLIP_PROPS', {
    clipId: clip.id,
    property: 'simpleColor',
    value: { ...simpleColorOf(clip), ...changes },
  })

export const instanceOfEffect = (clip: TimelineClip, effectId: string) =>
  clip.effectInstances?.find((instance) => instance.effectId === effectId) ?? null

/** Changes the clip's one use of an effect and switches it on; a clip without one gets it. What moves gets a keyframe. */
export function planEffectParams(
  clip: TimelineClip,
  effectId: string,
  params: Record<string, unknown>,
  now?: { time: number; fps: number },
): EditorAction[] {
  const instance = instanceOfEffect(clip, effectId)
  if (instance) {
    const { instanceId, keyframes } = instance
    // Without now no keyframe is set, and a parameter that moves only gets a new fixed value.
    const moving = Object.entries(params).filter(([name]) => now && keyframes?.[name]?.length)
    const updates = { params, enabled: true }
    return [
      { type: 'UPDATE_EFFECT_INSTANCE', payload: { clipId: clip.id, instanceId, updates } },
      ...moving.flatMap(([paramName, value]) =>
        planSetEffectParam({ clip, instance, paramName }, value, clipLocalTime(clip, now!.time), now),
      ),
    ]
  }
  const effectInstance = createEffectInstance(effectId, params)
  return effectInstance ? [{ type: 'ADD_EFFECT_INSTANCE', payload: { clipId: clip.id, effectInstance } }] : []
}

/** A look takes the place of what was set by hand, until it is taken away; wheels set since then stay. */
export function planLook(clip: TimelineClip, lookId: string | null): EditorAction[] {
  const look = COLOR_LOOKS.find(({ id }) => id === lookId) ?? null
  const { adjust = {}, beforeLook } = simpleColorOf(clip)
  const wheels = instanceOfEffect(clip, 'liftGammaGain')?.params
  const isOfLook = wheels !== undefined && wheelsMatchALook(wheels)
  // While sliders match a look, the remembered ones are the owner's. When a look is taken away,
  // beforeLook counts even if they no longer match, say after contrast went from 5 to 9 under
  // "warm".
  const own = {
    adjust: matchingLookId(adjust) || (!look && beforeLook) ? beforeLook?.adjust : adjust,
    wheels: isOfLook ? beforeLook?.wheels : wheels,
  }
  // Null leaves the wheels as they are, which is right for any that no look has set.
  const next = look?.wheels ?? (isOfLook ? (own.wheels ?? neutralWheels()) : null)
  return [
    planSimpleColor(clip, {
      adjust: applyLookAdjust(look ?? { adjust: own.adjust ?? {} }, adjust),
      beforeLook: look ? own : undefined,
    }),
    ...(next ? planEffectParams(clip, 'liftGammaGain', { ...next }) : []),
  ]
}
