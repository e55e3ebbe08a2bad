export { registerApiProxyHandlers } from './handlers'
export { viaPc } from './lookup'
