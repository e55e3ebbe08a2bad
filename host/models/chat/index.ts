export { createCalls, createStreams } from './calls'
export {
  chatBody,
  chatHeaders,
  type Endpoint,
  hasMessages,
  refusalText,
  setting,
  withoutKey,
} from './endpoint'
export { type StreamWords, streamChat } from './stream'
export { dataOf } from './streamLine'
export { limitsText } from './watch'
