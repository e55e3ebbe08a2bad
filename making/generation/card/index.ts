export * from './gpuFitNotices'
export { clearCardForQwen, clearCardForQwenIfIdle, describeTenants, freeCardTenants } from './tenants'
export { type FreeCard, waitForGpu, withGpu } from './waitForGpu'
