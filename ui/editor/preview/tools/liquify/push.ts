import type { Point } from '@/common/project'
import type { LiquifyMesh } from '@/ui/render/geometry'

const GRID = 20

export const freshMesh = (): LiquifyMesh => ({
  gridW: GRID,
  gridH: GRID,
  cells: Array<number>(2 * GRID * GRID).fill(0),
})

interface Brush {
  /** Pixels of the picture, as are all places here. */
  at: Point
  radius: number
}

/** Changes what lies under a brush, most in its middle. */
function under(
  mesh: LiquifyMesh,
  { at, radius }: Brush,
  size: { width: number; height: number },
  change: (push: number, axis: 0 | 1, strength: number) => number,
): LiquifyMesh {
  const { gridW, gridH } = mesh
  const cells = mesh.cells.map((push, index) => {
    const point = index >> 1
    const x = ((point % gridW) * size.width) / gridW
    const y = (Math.floor(point / gridW) * size.height) / gridH
    const away = Math.hypot(x - at.x, y - at.y) / radius
    return away < 1 ? change(push, (index & 1) as 0 | 1, (1 - away * away) ** 2) : push
  })
  return { ...mesh, cells }
}

/** Takes the picture along with the brush. */
export const pushed = (
  mesh: LiquifyMesh,
  brush: Brush,
  way: Point,
  size: { width: number; height: number },
) => under(mesh, brush, size, (push, axis, strength) => push + strength * (axis ? way.y : way.x))

/** Lets the picture go back to where it was; the longer, the more. */
export const putBack = (mesh: LiquifyMesh, brush: Brush, size: { width: number; height: number }) =>
  under(mesh, brush, size, (push, _, strength) => {
    const left = push * (1 - 0.35 * strength)
    return Math.abs(left) < 0.2 ? 0 : left
  })
