import type { Size } from '@/common/geometry'
import type { Point } from '@/common/project'
import type { LiquifyMesh } from '@/ui/render/geometry'

const GRID = 20

export const freshMesh = (size: Size): LiquifyMesh => ({
  size,
  gridW: GRID,
  gridH: GRID,
  cells: Array<number>(2 * GRID * GRID).fill(0),
})

interface Brush {
  /** Pixels of the picture, as are all places here. */
  at: Point
  radius: number
}

/** How large a pixel of a mesh is seen in its picture, which may have another size by now. */
const pixelOf = ({ size: was, isInPixels }: LiquifyMesh, now: Size) =>
  was && !isInPixels ? Math.min(now.width, now.height) / Math.min(was.width, was.height) : 1

/** Changes what lies under a brush, most in its middle. */
function under(
  mesh: LiquifyMesh,
  { at, radius }: Brush,
  size: Size,
  change: (push: number, axis: 0 | 1, strength: number) => number,
): LiquifyMesh {
  const { gridW, gridH, size: was = size } = mesh
  const pixel = pixelOf(mesh, size)
  const cells = mesh.cells.map((push, index) => {
    const point = index >> 1
    const x = size.width / 2 + ((point % gridW) / gridW - 0.5) * was.width * pixel
    const y = size.height / 2 + (Math.floor(point / gridW) / gridH - 0.5) * was.height * pixel
    const away = Math.hypot(x - at.x, y - at.y) / radius
    return away < 1 ? change(push, (index & 1) as 0 | 1, (1 - away * away) ** 2) : push
  })
  return { ...mesh, cells }
}

/** Takes the picture along with the brush. */
export function pushed(mesh: LiquifyMesh, brush: Brush, way: Point, size: Size): LiquifyMesh {
  const pixel = pixelOf(mesh, size)
  return under(
    mesh,
    brush,
    size,
    (push, axis, strength) => push + (strength * (axis ? way.y : way.x)) / pixel,
  )
}

/** Lets the picture go back to where it was; the longer, the more. */
export const putBack = (mesh: LiquifyMesh, brush: Brush, size: Size) =>
  under(mesh, brush, size, (push, _, strength) => {
    const left = push * (1 - 0.35 * strength)
    return Math.abs(left) < 0.2 ? 0 : left
  })
