import { DEFAULT_CLIP_AUDIO, withAudioEffect, withoutAudioEffect } from '@/common/audio'
import type { AudioEffectParams, ClipAudio } from '@/common/project'
import { useDispatch } from '@/ui/editor/state'
import { useClip } from '../panel/ClipContext'

/** Reads and writes the sound settings of the selected clip. */
export function useClipAudio() {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const { audio } = clip
  const write = (next: ClipAudio) =>
    dispatch({ type: 'UPDATE_CLIP_AUDIO', payload: { clipId: clip.id, audio: next } })
  return {
    clip,
    audio: audio ?? DEFAULT_CLIP_AUDIO,
    change: (values: Partial<ClipAudio>) => write({ ...(audio ?? DEFAULT_CLIP_AUDIO), ...values }),
    changeEffect: (effect: string, params: AudioEffectParams) =>
      write(withAudioEffect(audio, effect, params)),
    removeEffect: (effect: string) => write(withoutAudioEffect(audio, effect)),
  }
}
