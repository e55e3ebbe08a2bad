export { useAiJob } from './job'
export { addAIResultToTrack } from './place'
export { clipSourceAddress, typeByName, withFilm, withHeardPart } from './source'
