export { captionClipActions } from './place'
