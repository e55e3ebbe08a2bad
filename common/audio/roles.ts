import type { EssentialSoundType } from '@/common/project'

interface AudioRole {
  value: EssentialSoundType
  label: string
  isSpeech: boolean
  isDuckable: boolean
}

/** What a clip is in the mix: speech lowers what gives way to it. */
export const AUDIO_ROLES: readonly AudioRole[] = [
  { value: 'dialogue', label: 'Dialog', isSpeech: true, isDuckable: false },
  { value: 'music', label: 'Musik', isSpeech: false, isDuckable: true },
  { value: 'sfx', label: 'SFX', isSpeech: false, isDuckable: false },
  { value: 'ambience', label: 'Atmo', isSpeech: false, isDuckable: true },
]
