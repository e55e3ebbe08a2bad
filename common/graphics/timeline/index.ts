export {
  fpsToRational,
  type GraphicConversion,
  graphicConversionWarnings,
  graphicDocumentFromTracks,
  hasGraphicConvertibleClips,
} from './document'
export { graphicCanvasOf, graphicDocumentOfState, type SavedGraphic } from './state'
