export { keepStorage } from './keep'
export { openKeptTexts } from './texts'
