export * from './outline'
export * from './shaping'
export { interpolateVertexKeyframes, morphMaskVertices, withMoreVertices, withVertexNear } from './vertices'
