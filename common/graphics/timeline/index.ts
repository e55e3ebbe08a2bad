export {
  fpsToRational,
  type GraphicConversion,
  graphicConversionWarnings,
  graphicDocumentFromTracks,
  hasGraphicConvertibleClips,
} from './document'
export { type ClipShape, shapeClipPropKeys, shapeOf, shapePropsOf } from './shapeProps'
export { graphicCanvasOf, graphicDocumentOfState, type SavedGraphic } from './state'
