export { useAiJob } from './job'
export { addAIResultToTrack } from './results'
export { typeByName, withFilm } from './source'
