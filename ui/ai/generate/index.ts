export { keepIn } from './jobs/keep'
