export { createFilms, stopFilms } from './render'
export { restoreRunResults } from './restore'
