export { handleAnswering, handleForPage } from './answering'
export { acceptPage, answerNow } from './connection'
export { handleJob, type JobControl } from './jobs'
export {
  type Handler,
  handle,
  lastAction,
  lastHeartbeat,
  notifyKey,
  notifyPages,
  runHandler,
  type Sender,
  stampAction,
} from './registry'
