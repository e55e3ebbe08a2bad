export { keepStorage } from './keep'
