export * from './document'
export * from './shapeProps'
export * from './shapeSize'
export { graphicCanvasOf, graphicDocumentOfState, type SavedGraphic } from './state'
