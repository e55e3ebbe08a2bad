export { type LayerPicture, SceneRenderer } from './SceneRenderer'
