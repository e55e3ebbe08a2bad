/** What must be installed before an analysis of each kind. */
export const PRESET_TIERS = {
  fast: ['core', 'shots', 'audio'],
  balanced: ['core', 'shots', 'audio', 'torch', 'detect', 'vision-extra'],
  exhaustive: ['core', 'shots', 'audio', 'torch', 'detect', 'vision-extra', 'segment', 'quality'],
} as const

/** Loaded only when the user asks for it: the model is larger than everything else together. */
export const SPEECH_TIER = 'audio'

export type AnalysisPreset = keyof typeof PRESET_TIERS

/** Packages under another licence: only with the user's word. */
export const RESTRICTED_TIERS = ['restricted']
