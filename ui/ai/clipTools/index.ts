export { addAIResultToTrack } from './results'
export { typeByName } from './source'
