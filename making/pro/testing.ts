export { runProject } from './plan/project'
