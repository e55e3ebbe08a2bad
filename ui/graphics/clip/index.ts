export { insertGraphicClipActions } from './insert'
