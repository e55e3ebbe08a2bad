export { handleAnswering } from './answering'
export { acceptPage, answerNow } from './connection'
export {
  type Handler,
  handle,
  lastAction,
  lastHeartbeat,
  notifyKey,
  notifyPages,
  type Sender,
  stampAction,
} from './registry'
