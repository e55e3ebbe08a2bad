import type { Size } from '@/common/geometry'
import type { Point } from '@/common/project'

interface WarpMesh {
  vertices: Point[]
  triangles: [number, number, number][]
  /** Places on the picture from 0 to 1, one for each vertex. */
  uvs: { u: number; v: number }[]
}

/** How far a brush has pushed each point of a grid, as pairs of x and y in pixels of the full-size picture. */
export interface LiquifyMesh {
  gridW: number
  gridH: number
  cells: readonly number[]
  /** Of that picture; it may lie larger or smaller in its frame by now. */
  size?: Size
  /** Whether it lies on the clip and goes with that; else it lies on the frame where the clip is no picture. */
  onClip?: boolean
  /** Of clips that a frame of another size leaves as large as they are. */
  isInPixels?: boolean
}

/** A grid of triangles over a picture. */
export function createWarpMesh(width: number, height: number, columns = 10, rows = 10): WarpMesh {
  const mesh: WarpMesh = { vertices: [], triangles: [], uvs: [] }
  for (let row = 0; row <= rows; row++)
    for (let column = 0; column <= columns; column++) {
      const u = column / columns
      const v = row / rows
      mesh.vertices.push({ x: u * width, y: v * height })
      mesh.uvs.push({ u, v })
    }
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++) {
      const corner = row * (columns + 1) + column
      const below = corner + columns + 1
      mesh.triangles.push([corner, below, corner + 1], [corner + 1, below, below + 1])
    }
  return mesh
}
