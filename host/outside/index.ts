export { registerLinkDownloadHandlers } from './link'
export { registerWebSearchHandlers } from './search'
