export {
  alignmentToWords,
  DEFAULT_TTS_MODEL,
  errorBodyOf,
  FALLBACK_TTS_MODEL,
  generateSoundEffect,
  generateSpeech,
  generateSpeechWithTimestamps,
  getSubscription,
  isAvailable,
  speechError,
} from './elevenlabs'
export * from './elevenlabsStudio'
