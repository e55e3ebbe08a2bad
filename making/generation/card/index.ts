export * from './gpuFitNotices'
export * from './tenants'
export { waitForGpu } from './waitForGpu'
