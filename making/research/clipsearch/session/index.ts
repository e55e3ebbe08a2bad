export { askSource, retryAfterMs, withPictureRetry } from './ask'
export { inLane } from './lanes'
export { noteRefusal, refusalFor } from './refusals'
export {
  type Refusal,
  refusedSources,
  type SearchSession,
  searchSession,
  sessionFor,
  sourcesLine,
} from './session'
export * from './taken'
