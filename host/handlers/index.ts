export { handleAnswering, handleForPage } from './answering'
export { acceptPage, answerNow } from './connection'
export { handleJob } from './jobs'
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
