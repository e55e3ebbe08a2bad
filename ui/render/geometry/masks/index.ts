export * from './outline'
export * from './shaping'
export {
  controlPoints,
  interpolateVertexKeyframes,
  morphMaskVertices,
  pointOnCurve,
  withMoreVertices,
  withVertexNear,
} from './vertices'
