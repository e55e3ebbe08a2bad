import { clamp } from '@/common/basics'
import type { LiquifyMesh } from '@/ui/render/geometry'
import type { EffectFrame, Pixels } from '../../types'
import { warp } from './warp'

interface Liquify {
  mesh?: LiquifyMesh
  amount?: number
  radius?: number
}

export function applyLiquify(
  image: Pixels,
  { mesh, amount = 50, radius = 100 }: Liquify,
  { scale }: Pick<EffectFrame, 'scale'>,
): Pixels {
  if (mesh && mesh.gridW > 0 && mesh.gridH > 0 && mesh.cells) return pushByMesh(image, mesh, scale)
  if (amount === 0) return image
  const { width, height } = image
  const cx = width / 2
  const cy = height / 2
  const reach = clamp(radius, 10 * scale, Math.max(width, height))
  return warp(image, (spot) => {
    const dx = spot.x - cx
    const dy = spot.y - cy
    const distance = Math.hypot(dx, dy)
    if (distance === 0 || distance >= reach) return
    const shift = ((1 - distance / reach) ** 2 * (amount / 100) * reach * 0.5) / distance
    spot.x += dx * shift
    spot.y += dy * shift
  })
}

/** What the brush has done to a clip by hand. */
export function applyLiquifyMesh(
  image: Pixels,
  { mesh }: { mesh: string },
  { scale }: Pick<EffectFrame, 'scale'>,
): Pixels {
  return mesh ? pushByMesh(image, JSON.parse(mesh) as LiquifyMesh, scale) : image
}

function pushByMesh(image: Pixels, { gridW, gridH, cells, size }: LiquifyMesh, scale: number): Pixels {
  const { width, height } = image
  const was = size ?? { width: width / scale, height: height / scale }
  const pixel = Math.min(width, height) / Math.min(was.width, was.height)
  // What isn't a picture is drawn around the frame's middle.
  const [columns, rows] = [gridW / was.width / pixel, gridH / was.height / pixel]
  return warp(image, (spot) => {
    const u = clamp(gridW / 2 + (spot.x - width / 2) * columns, 0, gridW - 1)
    const v = clamp(gridH / 2 + (spot.y - height / 2) * rows, 0, gridH - 1)
    const left = Math.floor(u)
    const top = Math.floor(v)
    const fx = u - left
    const fy = v - top
    const a = (top * gridW + left) * 2
    const b = fx > 0 ? a + 2 : a
    const down = fy > 0 ? gridW * 2 : 0
    const push = (axis: number) =>
      ((cells[a + axis] ?? 0) * (1 - fx) + (cells[b + axis] ?? 0) * fx) * (1 - fy) +
      ((cells[a + down + axis] ?? 0) * (1 - fx) + (cells[b + down + axis] ?? 0) * fx) * fy
    spot.x -= push(0) * pixel
    spot.y -= push(1) * pixel
  })
}
