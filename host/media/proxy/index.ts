import { ProxyGenerator } from './generator'

export const proxyGenerator = new ProxyGenerator()

export { assetSourcePath, connectAssetIndex, usedMediaIds } from './assetStore'
export { isCompleteCopy } from './encode'
export type { ProxyGenerator, ProxyJob, ProxyProgressEvent } from './generator'
export { detectHwDecoder, detectHwEncoder, SOFTWARE_ENCODER, smokeTestEncoder } from './hardware'
export { PREVIEW_ARGS, PROXY_PROFILES } from './profiles'
export { queueScrubCopies } from './scrubCopies'
