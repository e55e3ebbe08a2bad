// For tests of whoever starts films.
export { asDesktopFs, filesInMemory } from './manifest/testing'
