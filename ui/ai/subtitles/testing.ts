export { madeCaption, placeCaptions } from './placeCaptions'
