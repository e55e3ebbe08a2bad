export * from './directLine'
export * as ElevenLabsClient from './elevenlabsClient'
export { type SpeechAudio, VoiceFault } from './fault'
export * as LocalVoiceClient from './localVoices'
export { createDefaultTts } from './service'
export {
  describeProviderState,
  providerAllowed,
  restrictTts,
  VOICE_SOURCES,
  type VoiceSource,
} from './sources'
export { measureAudioDuration, synthesiseLine } from './speakLine'
export { type ScriptOptions, synthesiseScript } from './speakScript'
export type * from './types'
export * as VoiceStudioClient from './voiceStudio'
