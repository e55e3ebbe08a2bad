export { InfoPanel } from './InfoPanel'
export { ProjectPanel } from './ProjectPanel'
