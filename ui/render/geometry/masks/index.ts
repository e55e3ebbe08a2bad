export * from './outline'
export * from './shaping'
export { interpolateVertexKeyframes, morphMaskVertices, withMoreVertices } from './vertices'
