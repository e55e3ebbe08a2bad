export type { ApiProxyRequest, FormDataField } from '@/host/bridge'
export { fileField, serializeFormData } from './formData'
export * from './keyStatus'
export { apiRequest, apiRequestStream, type UploadWatch } from './request'
export {
  clearServerApiKeys,
  formatDuration,
  isStockServiceConfigured,
  isStockServiceConfigured as hasApiKey,
  type StockKeys,
  type StockService,
  saveApiKeys,
  setServerApiKeys,
  stockServiceKey,
} from './stockKeys'
export { takeOverBrowserKeys } from './takeOver'
export type { StreamRequest } from './types'
