import { clipAudioOf, withAudioEffect, withoutAudioEffect } from '@/common/audio'
import { soundBeside } from '@/common/editing'
import type { AudioEffectParams, ClipAudio } from '@/common/project'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { useClip } from '../panel/ClipContext'

/** Reads and writes the sound settings of the selected clip, also where its sound lies on a track of its own. */
export function useClipAudio() {
  const { clip: selected } = useClip()
  const clip = useEditorSelector((state) => soundBeside(state, selected)) ?? selected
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
