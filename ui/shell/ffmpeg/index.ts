export { convertFile } from './convert'
