export { duzPreflight } from './duz'
export { readRequestAhead, soundLanguageOf } from './request'
