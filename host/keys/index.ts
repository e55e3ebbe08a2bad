export { registerApiProxyHandlers } from './handlers'
export { viaPc } from './lookup'
export { createUserKeyStore } from './userKeys'
