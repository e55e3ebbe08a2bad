export { connectionFailure } from './inWords'
export { placeOf } from './place'
export { askJson, linesOf, readBytes, readText, StatusError, textPieces } from './read'
export { type HttpAnswer, type HttpRequest, send, TimeoutError } from './request'
