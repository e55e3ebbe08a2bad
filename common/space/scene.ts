import { keptFor } from '@/common/basics'
import type { Mat4, Vec3 } from './matrices'

/** Triangles of a model; three numbers for each vertex and each triangle. */
export interface MeshData {
  vertices: ArrayLike<number>
  normals: ArrayLike<number>
  uvs?: ArrayLike<number>
  indices: ArrayLike<number>
}

type Vertices = readonly Pick<MeshData, 'vertices'>[]
type Ends = [low: Vec3, high: Vec3]

/** The least and the greatest place of models along each axis: kept, since every picture asks and models have many vertices. */
export const endsOf = keptFor((meshes: Vertices): Ends => {
  const low: [number, number, number] = [Infinity, Infinity, Infinity]
  const high: typeof low = [-Infinity, -Infinity, -Infinity]
  for (const { vertices } of meshes)
    for (let i = 0; i < vertices.length; i++) {
      low[i % 3] = Math.min(low[i % 3]!, vertices[i]!)
      high[i % 3] = Math.max(high[i % 3]!, vertices[i]!)
    }
  return [low, high]
})

export interface SpaceMaterial {
  /** Shows the scene's light; without it a layer looks the same from everywhere. */
  takesLight: boolean
  castsShadows: boolean
  receivesShadows: boolean
  /** 0 to 1. */
  specular: number
  shininess: number
  /** 0 to 1, how much of its surroundings it mirrors. */
  reflectivity: number
  roughness: number
  /** 1 lets light through straight. */
  refractionIndex: number
}

/** One thing in the scene. A picture is a square of one unit around the origin that faces the viewer. */
export interface SpaceLayer {
  id: string
  modelMatrix: Mat4
  opacity: number
  material: SpaceMaterial
  /** Red, green and blue, 0 to 1; of a model. */
  color?: Vec3
  meshes?: readonly MeshData[]
}

interface SpaceLight {
  type: 'point' | 'spot' | 'ambient' | 'parallel'
  /** Of a parallel light: where it comes from. */
  position: Vec3
  color: Vec3
  intensity: number
  /** The length that it fades by, in the scene's measure. */
  unit: number
}

export interface SpaceCamera {
  viewMatrix: Mat4
  projMatrix: Mat4
  position: Vec3
  near: number
  far: number
}

export interface Scene3D {
  layers: readonly SpaceLayer[]
  camera: SpaceCamera
  lights: readonly SpaceLight[]
}

/** How far the viewer is away, for each pixel of the frame's longer side: like a lens of 50 mm. */
const DISTANCE = 1.4

export const viewerDistance = (width: number, height: number) => Math.max(width, height) * DISTANCE

/**
 * Sees the plane of the film exactly as large as the frame. The scene is measured in the film's pixels from the
 * frame's middle: to the right, down, and towards the viewer.
 */
export function frameCamera(width: number, height: number): SpaceCamera {
  const distance = viewerDistance(width, height)
  const near = distance / 50
  const far = distance * 20
  const depth = near - far
  return {
    position: [0, 0, distance],
    near,
    far,
    viewMatrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, -distance, 1],
    // Down on the page is up for the graphics card.
    projMatrix: [
      ...[(2 * distance) / width, 0, 0, 0],
      ...[0, (-2 * distance) / height, 0, 0],
      ...[0, 0, (far + near) / depth, -1],
      ...[0, 0, (2 * far * near) / depth, 0],
    ],
  }
}

/** Height of the frame for which the lamp's place is given. */
const LAMP_FRAME = 360

/** What a scene has without lights of its own: a lamp above the viewer's right shoulder, alike in every frame size. */
export const defaultLight = (height: number): SpaceLight => {
  const unit = height / LAMP_FRAME
  return {
    type: 'point',
    position: [200 * unit, -300 * unit, 400 * unit],
    color: [1, 1, 1],
    intensity: 1,
    unit,
  }
}

export const PLAIN_MATERIAL: SpaceMaterial = {
  takesLight: false,
  castsShadows: false,
  receivesShadows: false,
  specular: 0.3,
  shininess: 32,
  reflectivity: 0,
  roughness: 0,
  refractionIndex: 1,
}
