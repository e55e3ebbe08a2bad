import { registerCacheHandlers } from './cache'
import { registerProxyHandlers } from './proxies'
import { registerRenderPathHandler } from './renderPath'

/** Answers the pages' requests to the media toolkit. */
export function registerMediaHandlers() {
  registerCacheHandlers()
  registerProxyHandlers()
  registerRenderPathHandler()
}
