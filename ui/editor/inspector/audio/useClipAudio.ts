import { type AudioEffectId, clipAudioOf, withAudioEffect, withoutAudioEffect } from '@/common/audio'
import { actionWith, heardBeside, historyCoalesceKey, soundsMeant } from '@/common/editing'
import { type AudioEffectParams, type ClipAudio, clipTypesWhere } from '@/common/project'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { createClipServices, useClip } from '../panel/ClipContext'
import { type ClipsMeant, chosenClips } from '../panel/chosenClips'

/** Compositions have no such settings. */
const HEARD = clipTypesWhere(({ tabs }) => tabs.includes('audio'))

/** A camera and a recorder beside it hear the same: in the mix both are one. */
export const heardWith: ClipsMeant = (state, clip) => [
  ...new Set([...soundsMeant(state, clip), ...heardBeside(state, clip)]),
]

/** Reads and writes the sound settings of the selected clips: what is heard of them may lie on a track of its own. */
export function useClipAudio(sounds: ClipsMeant = soundsMeant) {
  const { clip: shown } = useClip()
  const editor = useEditor()
  const clip = useEditorSelector((state) => sounds(state, shown)[0]!)
  // In a long film that takes a while: only changes ask for all.
  const meant = () => chosenClips(editor.getState(), shown, HEARD, sounds)
  const write = (next: (audio: ClipAudio) => ClipAudio) => {
    const actions = meant().map((one) =>
      actionWith('UPDATE_CLIP_AUDIO', { clipId: one.id, audio: next(clipAudioOf(one)) }),
    )
    editor.apply(actions, { merge: historyCoalesceKey(actions[0]!) })
  }
  return {
    clip,
    audio: clipAudioOf(clip),
    /** For what can be keyed. */
    levels: createClipServices(editor, clip, () => {}, { editor, meant }),
    change: (values: Partial<ClipAudio>) => write((audio) => ({ ...audio, ...values })),
    /** Each clip keeps what it has besides. */
    changeEffect: (effect: AudioEffectId, change: (own: AudioEffectParams) => AudioEffectParams) =>
      write((audio) => {
        const { enabled: _, ...own } = audio.effects?.[effect] ?? {}
        return withAudioEffect(audio, effect, change(own))
      }),
    removeEffect: (effect: AudioEffectId) => write((audio) => withoutAudioEffect(audio, effect)),
  }
}
