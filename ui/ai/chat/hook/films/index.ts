export { createFilms } from './render'
export { restoreRunResults } from './restore'
