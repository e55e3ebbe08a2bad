export { type ApiProxyOptions, registerApiProxyHandlers } from './handlers'
export { viaPc } from './lookup'
