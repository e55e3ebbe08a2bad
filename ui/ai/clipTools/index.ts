export { useAiJob } from './job'
export { addAIResultToTrack } from './place'
export { typeByName, withFilm } from './source'
