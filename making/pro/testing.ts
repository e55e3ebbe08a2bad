export { runProject } from './plan/project'
export { carriedOut, filmOf, mainOf } from './plan/testing'
