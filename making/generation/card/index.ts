export * from './gpuFitNotices'
export { clearCardForQwen, clearCardForQwenIfIdle, describeTenants, freeCardTenants } from './tenants'
export { waitForGpu } from './waitForGpu'
