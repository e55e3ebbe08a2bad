export * from './outline'
export * from './shaping'
export {
  interpolateVertexKeyframes,
  maskPath,
  morphMaskVertices,
  withMoreVertices,
  withVertexNear,
} from './vertices'
