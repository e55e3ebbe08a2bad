import { AUDIO_ROLES } from '@/common/audio'
import type { EssentialSoundType, TimelineClip } from '@/common/project'
import { actionWith, type EditorAction } from './reducer/table'

/** What sounds are in the mix, with who gives way to whom. */
export function soundTypeActions(
  clips: Iterable<Pick<TimelineClip, 'id'>>,
  soundType: EssentialSoundType | null,
): EditorAction[] {
  const { isSpeech = false, isDuckable = false } = AUDIO_ROLES.find(({ value }) => value === soundType) ?? {}
  return [...clips].flatMap(({ id: clipId }) => [
    actionWith('SET_ESSENTIAL_SOUND_TYPE', { clipId, soundType }),
    actionWith('UPDATE_CLIP_PROPS', { clipId, props: { isSpeech, isDuckable } }),
  ])
}
