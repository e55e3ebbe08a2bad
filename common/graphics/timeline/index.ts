export * from './document'
export * from './shapeProps'
export { graphicCanvasOf, graphicDocumentOfState, type SavedGraphic } from './state'
