export { takeOverHeavyHandlers } from './heavy'
export { hostLink } from './hostLink'
export { registerRemote } from './register'
