export { readableTextActions } from './readable'
