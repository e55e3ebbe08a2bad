export { globalToast } from './globalToast'
export { injectToastStyles, showToast } from './showToast'
