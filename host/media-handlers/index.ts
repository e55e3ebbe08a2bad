import { registerCacheHandlers } from './cache'
import { registerConversionHandlers } from './conversions'
import { registerEditingBackendHandler } from './editingBackend'
import { registerExtractionHandlers } from './extraction'
import { registerFrameHandlers } from './frames'
import { registerMeasurementHandlers } from './measurements'
import { registerProbeHandlers } from './probes'
import { registerProxyHandlers } from './proxies'
import { registerRenderPathHandler } from './renderPath'

export { connectEmbeddedBackend } from './editingBackend'
export { restoreReversed } from './restoreReversed'

/** Answers the pages' requests to the media toolkit. */
export function registerMediaHandlers() {
  registerCacheHandlers()
  registerProxyHandlers()
  registerRenderPathHandler()
  registerProbeHandlers()
  registerFrameHandlers()
  registerConversionHandlers()
  registerExtractionHandlers()
  registerMeasurementHandlers()
  registerEditingBackendHandler()
}
