export { copyAndTell, globalToast, tellRefusal } from './globalToast'
export { injectToastStyles, showToast } from './showToast'
