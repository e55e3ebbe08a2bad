export { useAiJob } from './job'
export { addAIResultToTrack } from './place'
export {
  clipSourceAddress,
  expectSound,
  type FilmPart,
  LAST_BREATH_S,
  typeByName,
  withFilm,
  withHeardPart,
} from './source'
export { withSoundOf } from './withSoundOf'
