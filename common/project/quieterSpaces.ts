import { isRecord } from '@/common/basics'
import type { AudioEffectParams } from './audio'
import type { TimelineClip } from './clip'

const SPACES = ['reverb', 'delay']

/** Rooms and echoes once made a sound quieter, and somebody has set its volume by ear: such clips stay as loud as they are. */
export function spacesAsHeard(clip: TimelineClip): TimelineClip {
  const before = isRecord(clip.renderedFrom) ? spacesAsHeard(clip.renderedFrom) : clip.renderedFrom
  const next = before === clip.renderedFrom ? clip : { ...clip, renderedFrom: before }
  const known = isRecord(next.audio) && isRecord(next.audio.effects) ? next.audio.effects : {}
  const effects = known as Record<string, AudioEffectParams>
  const old = SPACES.flatMap((name) => {
    const params = effects[name]
    if (!isRecord(params) || !('mix' in params)) return []
    const { mix: amount, ...others } = params
    return [[name, { ...others, amount, isQuieter: true } as AudioEffectParams] as const]
  })
  if (old.length === 0) return next
  const now: Record<string, AudioEffectParams> = Object.fromEntries(old)
  return { ...next, audio: { ...next.audio, effects: { ...effects, ...now } } }
}
