export { takeOverHeavyHandlers } from './heavy'
export { hostLink } from './hostLink'
export { isRemote } from './place'
export { registerRemote } from './register'
