export { registerLinkDownloadHandlers } from './link'
export { registerWebSearchHandlers } from './search'
export { registerSocialPublishHandlers } from './social'
