import {
  type BufferAttribute,
  BufferGeometry,
  type InterleavedBufferAttribute,
  type Mesh,
  type Object3D,
} from 'three'
import { mergeVertices, toCreasedNormals } from 'three/examples/jsm/utils/BufferGeometryUtils.js'
import { endsOf } from '@/common/space'
import type { ModelMesh } from './types'

/** Digits after the largest one that count; more would only make projects larger. */
const DIGITS = 5

function listOf(attribute: BufferAttribute | InterleavedBufferAttribute | undefined, size: number): number[] {
  if (!attribute) return []
  const list: number[] = []
  let largest = 0
  for (let i = 0; i < attribute.count; i++)
    for (let part = 0; part < size; part++) {
      const value = attribute.getComponent(i, part)
      largest = Math.max(largest, Math.abs(value))
      list.push(value)
    }
  const steps = 10 ** (DIGITS - Math.floor(Math.log10(largest || 1)))
  return list.map((value) => Math.round(value * steps) / steps)
}

/** In radians. */
const SHARP = Math.PI / 5

/** Triangles around one corner of which each is compared with all others. */
const MOST_AROUND = 1000
/** As roughly as corners are taken for one there. */
const SAME_PLACE = 0.01

function isCrowded(positions: BufferAttribute | InterleavedBufferAttribute): boolean {
  const around = new Map<string, number>()
  for (let i = 0; i < positions.count; i++) {
    const place = [0, 1, 2].map((part) => Math.trunc(positions.getComponent(i, part) / SAME_PLACE)).join()
    const count = (around.get(place) ?? 0) + 1
    if (count > MOST_AROUND) return true
    around.set(place, count)
  }
  return false
}

/** Only what shows: its place, which way it faces, and where a picture would lie on it. */
function bareGeometry({ geometry, matrixWorld }: Mesh): BufferGeometry {
  const bare = new BufferGeometry()
  for (const name of ['position', 'normal', 'uv']) {
    const attribute = geometry.getAttribute(name)
    if (attribute) bare.setAttribute(name, attribute.clone())
  }
  bare.setIndex(geometry.getIndex())
  bare.applyMatrix4(matrixWorld)
  if (bare.getAttribute('normal')) return bare.getIndex() ? bare : mergeVertices(bare)
  if (isCrowded(bare.getAttribute('position'))) {
    const round = mergeVertices(bare)
    round.computeVertexNormals()
    return round
  }
  // Without word of its normals, a model has edges where it bends sharply.
  return mergeVertices(toCreasedNormals(bare, SHARP))
}

/** The triangles of everything in a model, where its nodes put them. */
export function meshesOf(model: Object3D): ModelMesh[] {
  const meshes: ModelMesh[] = []
  model.updateMatrixWorld(true)
  model.traverse((node) => {
    const mesh = node as Mesh
    if (!mesh.isMesh || !mesh.geometry.getAttribute('position')?.count) return
    const geometry = bareGeometry(mesh)
    const vertices = listOf(geometry.getAttribute('position'), 3)
    const indices = [...(geometry.getIndex()?.array ?? [])]
    if (indices.length === 0) return
    const vertexCount = vertices.length / 3
    const [min, max] = endsOf([{ vertices }])
    const uvs = listOf(geometry.getAttribute('uv'), 2)
    meshes.push({
      vertices,
      normals: listOf(geometry.getAttribute('normal'), 3),
      uvs: uvs.length > 0 ? uvs : Array(vertexCount * 2).fill(0),
      indices,
      vertexCount,
      indexCount: indices.length,
      boundingBox: { min: [...min], max: [...max] },
    })
  })
  return meshes
}
