import { isRecord, recordIn } from '@/common/basics'
import type { AudioEffectParams } from './audio'
import type { TimelineClip } from './clip'

/** Rooms and echoes once made a sound quieter, and somebody has set its volume by ear. */
const asQuietAsBefore = ({ mix: amount, ...others }: AudioEffectParams) => ({
  ...others,
  amount,
  isQuieter: true,
})

/** What earlier versions meant by effects of a sound: each by the name that is no longer given, and as it is kept now. */
const OLD: Record<string, [name: string, now: (params: AudioEffectParams) => AudioEffectParams | null]> = {
  reverb: ['mix', asQuietAsBefore],
  delay: ['mix', asQuietAsBefore],
  // What was to keep the background kept the voice, too.
  voiceIsolate: ['mode', ({ mode, ...others }) => (mode === 'background' ? null : others)],
}

export function soundAsHeard(clip: TimelineClip): TimelineClip {
  const known = recordIn(recordIn(clip.audio).effects)
  const effects = Object.entries(known as Record<string, AudioEffectParams>)
  const isOld = (effect: string, params: unknown) => isRecord(params) && (OLD[effect]?.[0] ?? '') in params
  if (!effects.some(([effect, params]) => isOld(effect, params))) return clip
  const now = effects.flatMap(([effect, params]) => {
    const kept = isOld(effect, params) ? OLD[effect]![1](params) : params
    return kept ? [[effect, kept] as const] : []
  })
  return { ...clip, audio: { ...clip.audio, effects: Object.fromEntries(now) } }
}

/** Beside a drawn volume, fades and giving way to speech once had no effect; such clips sound as they did. */
export function drawnAsHeard(clip: TimelineClip): TimelineClip {
  if (!isRecord(clip.keyframes) || !clip.keyframes.volume?.length) return clip
  const { props } = clip
  const { fadeIn, fadeOut, fadeInCut, fadeOutCut, ...audio } = clip.audio ?? {}
  return {
    ...clip,
    ...(isRecord(clip.audio) && { audio }),
    ...(isRecord(props) && props.isDuckable && { props: { ...props, duckAmount: 0 } }),
  }
}
