export { connectionFailure } from './inWords'
export { askJson, linesOf, readBytes, readText, StatusError, textPieces } from './read'
export { type HttpAnswer, type HttpRequest, headersOf, send, TimeoutError } from './request'
