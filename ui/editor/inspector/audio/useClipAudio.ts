import { type AudioEffectId, clipAudioOf, withAudioEffect, withoutAudioEffect } from '@/common/audio'
import { soundBeside } from '@/common/editing'
import type { AudioEffectParams, ClipAudio } from '@/common/project'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { useClip } from '../panel/ClipContext'

/** What is heard of the selected clip: its sound may lie on a track of its own. */
export function useHeardClip() {
  const { clip } = useClip()
  return useEditorSelector((state) => soundBeside(state, clip)) ?? clip
}

/** Reads and writes the sound settings of the selected clip. */
export function useClipAudio() {
  const clip = useHeardClip()
  const dispatch = useDispatch()
  const audio = clipAudioOf(clip)
  const write = (next: ClipAudio) =>
    dispatch({ type: 'UPDATE_CLIP_AUDIO', payload: { clipId: clip.id, audio: next } })
  return {
    clip,
    audio,
    change: (values: Partial<ClipAudio>) => write({ ...audio, ...values }),
    changeEffect: (effect: AudioEffectId, params: AudioEffectParams) =>
      write(withAudioEffect(audio, effect, params)),
    removeEffect: (effect: AudioEffectId) => write(withoutAudioEffect(audio, effect)),
  }
}
