export { connectEmbeddedBackend } from './editingBackend'

import { registerCacheHandlers } from './cache'
import { registerEditingBackendHandler } from './editingBackend'
import { registerProxyHandlers } from './proxies'
import { registerRenderPathHandler } from './renderPath'

/** Answers the pages' requests to the media toolkit. */
export function registerMediaHandlers() {
  registerCacheHandlers()
  registerProxyHandlers()
  registerRenderPathHandler()
  registerEditingBackendHandler()
}
