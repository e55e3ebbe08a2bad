export * from './gpuFitNotices'
export {
  clearCardForQwen,
  clearCardForQwenIfIdle,
  describeTenants,
  freeCardTenants,
  gigabytes,
} from './tenants'
export { waitForGpu } from './waitForGpu'
