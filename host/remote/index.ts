export { hostLink } from './hostLink'
