/*
 * Creates one shared generator, so that its users share one queue, and passes on the folder's
 * other exports, the class only as a type.
 */
import { ProxyGenerator } from './generator'

export const proxyGenerator = new ProxyGenerator()

export { assetSourcePath, connectAssetIndex, usedMediaIds } from './assetStore'
export { isCompleteCopy } from './encode'
export type { ProxyGenerator } from './generator'
export { detectHwDecoder, detectHwEncoder, SOFTWARE_ENCODER } from './hardware'
export { PREVIEW_ARGS, PROXY_PROFILES } from './profiles'
export { queueScrubCopies } from './scrubCopies'
