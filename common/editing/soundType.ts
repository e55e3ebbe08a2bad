import { AUDIO_ROLES, GIVING_WAY } from '@/common/audio'
import { pick } from '@/common/basics'
import type { EssentialSoundType, TimelineClip } from '@/common/project'
import { actionWith, type EditorAction } from './reducer/table'

/** A new clip that is in the mix what the one before it was. */
export const mixedAs = (clip: TimelineClip, { essentialSoundType, props }: TimelineClip): TimelineClip => ({
  ...clip,
  ...(essentialSoundType && { essentialSoundType }),
  props: { ...clip.props, ...pick({ ...props }, GIVING_WAY) },
})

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
