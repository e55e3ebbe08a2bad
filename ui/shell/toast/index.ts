export { globalToast } from './globalToast'
export { injectToastStyles, showToast, type ToastKind } from './showToast'
