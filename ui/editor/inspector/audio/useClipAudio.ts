import { clipAudioOf, withAudioEffect, withoutAudioEffect } from '@/common/audio'
import type { AudioEffectParams, ClipAudio } from '@/common/project'
import { useDispatch } from '@/ui/editor/state'
import { useClip } from '../panel/ClipContext'

/** Reads and writes the sound settings of the selected clip. */
export function useClipAudio() {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const audio = clipAudioOf(clip)
  const write = (next: ClipAudio) =>
    dispatch({ type: 'UPDATE_CLIP_AUDIO', payload: { clipId: clip.id, audio: next } })
  return {
    clip,
    audio,
    change: (values: Partial<ClipAudio>) => write({ ...audio, ...values }),
    changeEffect: (effect: string, params: AudioEffectParams) =>
      write(withAudioEffect(audio, effect, params)),
    removeEffect: (effect: string) => write(withoutAudioEffect(audio, effect)),
  }
}
