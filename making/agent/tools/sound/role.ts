import { AUDIO_ROLES } from '@/common/audio'
import { allClips, editorReducer, isDrawnLow, soundsMeant, soundTypeActions } from '@/common/editing'
import { clipIs } from '@/common/project'
import type { AgentTool } from '../../types'
import { clipNamed, listed, refuse } from '../input'

const ROLES = AUDIO_ROLES.map(({ value }) => value)
const roleNamed = (said: string) => AUDIO_ROLES.find(({ words }) => words.test(said))?.value

export const setAudioRole: AgentTool = {
  name: 'set_audio_role',
  description:
    "Audio type (Clip-Typ) of an audio or video clip: dialogue (marks it as speech, the source for ducking), music or ambience (marks it duckable), sfx. Same as Eigenschaften › Audio › Einfach › Clip-Typ; the clip's audio effects stay.",
  input: { clip_id: { type: 'string' }, role: { type: 'string', enum: ROLES, words: roleNamed } },
  required: ['clip_id', 'role'],
  changes: true,
  run(project, { clip_id: clipId, role }) {
    const { value, isSpeech, isDuckable } = AUDIO_ROLES.find((entry) => entry.value === role)!
    const state = project.state()
    const { clip } = clipNamed(state, clipId)
    if (!clipIs(clip, 'heard')) refuse(`clip ${clipId} (${clip.type}) carries no audio`)
    const heard = soundsMeant(state, clip)
    const actions = soundTypeActions(heard, value)
    project.apply(actions)
    const after = allClips(actions.reduce(editorReducer, state).tracks)
    const freed = allClips(state.tracks).filter(
      (one, at) => isDrawnLow(one) && !isDrawnLow(after[at]!) && after[at]!.props?.isDuckable,
    )
    const [first, ...along] = heard.map(({ id }) => id)
    const notes = [
      along.length > 0 && `${listed(along)} is heard beside it and has the same role now`,
      freed.length > 0 &&
        `${listed(freed.map(({ id }) => id))} now gives way by itself to what speaks, in place of the volume that apply_ducking had drawn`,
    ].filter(Boolean)
    const told = notes.length > 0 && { note: notes.join('; ') }
    return { clipId: first, role, isSpeech, isDuckable, ...told }
  },
}
