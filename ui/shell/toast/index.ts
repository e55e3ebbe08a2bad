export { copyAndTell, globalToast, tellRefusal, tellWork } from './globalToast'
export { injectToastStyles, showToast } from './showToast'
