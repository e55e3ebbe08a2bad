export {
  type AudioLevels,
  audioLevelAt,
  forgetAudioLevels,
  hasAudioLevels,
  precomputeAudioLevels,
} from './cache'
