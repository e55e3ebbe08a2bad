export { registerLinkDownloadHandlers } from './link'
