export { CompositorPreview } from './CompositorPreview'
export { type FilmPictures, filmPictures } from './filmPictures'
export type { FilmPicture } from './picture'
export { placedLayers } from './placedLayers'
