export { connectionFailure } from './inWords'
export { askJson, linesOf, readBytes, readText, StatusError, textPieces } from './read'
export { type HttpAnswer, type HttpRequest, send, TimeoutError } from './request'
