export { useAiJob } from './job'
export { addAIResultToTrack } from './results'
export { typeByName } from './source'
