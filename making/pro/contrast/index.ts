export { type PixelReader, realPixelReader } from './pixels'
export { readableTextActions } from './readable'
