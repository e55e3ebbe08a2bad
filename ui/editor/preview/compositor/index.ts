export { CompositorPreview } from './CompositorPreview'
export { type FilmPictures, filmPictures } from './filmPictures'
export { placedLayers } from './placedLayers'
