export { connectionFailure } from './inWords'
export { isSet, outsideOnly, requireOutside } from './outside'
export { placeOf } from './place'
export { askJson, linesOf, readBytes, readText, StatusError, textPieces, withoutKey } from './read'
export {
  AGAIN_AFTER_MS,
  type HttpAnswer,
  type HttpRequest,
  isLineBroken,
  send,
  sendOnline,
  TimeoutError,
} from './request'
