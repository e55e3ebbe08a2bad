export { useAiJob } from './job'
export { addAIResultToTrack } from './place'
export { clipSourceAddress, expectSound, typeByName, withFilm, withHeardPart } from './source'
export { type SoundSource, withSoundOf } from './withSoundOf'
