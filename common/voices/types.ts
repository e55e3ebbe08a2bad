export type LocalProvider = 'voicestudio' | 'kokoro' | 'chatterbox' | 'piper'
export type VoiceProvider = LocalProvider | 'elevenlabs' | 'openai'

export interface LocalVoiceEntry {
  /** The provider's id, a colon and the voice. */
  id: string
  provider: LocalProvider
  voice: string
  name: string
  gender: 'female' | 'male'
  age: 'young' | 'adult' | 'old'
  accent?: string
  grade?: string
  languages: readonly string[]
  cloneOf?: string
}

/** Whether a provider can speak, and what stands in its way. */
export interface ProviderState {
  ok: boolean
  local?: boolean
  device?: string
  faultCode?: string
  installable?: boolean
  approxBytes?: number
  reason?: string
  remaining?: number
  limit?: number
  resetsAt?: string | null
}

export type ProviderStates = Readonly<Record<string, ProviderState>>
