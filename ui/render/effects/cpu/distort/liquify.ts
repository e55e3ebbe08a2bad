/*
 * Pushes parts of a picture about, either evenly around a middle or by a grid of stored pushes.
 * For each pixel of the result the warp callback moves the spot to the place it is read from, so
 * pushes are subtracted. Both effects share pushByMesh, which also follows a clip that is moved,
 * turned or scaled in the frame.
 */
import { clamp } from '@/common/basics'
import type { LiquifyMesh } from '@/ui/render/geometry'
import { filmScale, type Placed, standOf } from '../../ownPicture'
import type { EffectFrame, Pixels } from '../../types'
import { warp } from './warp'

export function applyLiquify(
  image: Pixels,
  { mesh, amount = 50, radius = 100 }: { mesh?: LiquifyMesh; amount?: number; radius?: number },
  frame: Placed,
): Pixels {
  const { scale, finer } = frame
  // A usable mesh wins over amount and radius, which are then ignored.
  if (mesh && mesh.gridW > 0 && mesh.gridH > 0 && mesh.cells) return pushByMesh(image, mesh, { scale, finer })
  if (amount === 0) return image
  const { width, height } = image
  const { x: cx, y: cy } = standOf(image, frame) ?? { x: width / 2, y: height / 2 }
  const reach = clamp(radius, 10 * scale, Math.max(width, height))
  return warp(image, (spot) => {
    const dx = spot.x - cx
    const dy = spot.y - cy
    const distance = Math.hypot(dx, dy)
    if (distance >= reach) return
    // Gentle enough that nothing folds over itself.
    const shift = (1 - distance / reach) ** 2 * (amount / 50)
    // With amount 50 and a reach of 80, a spot 40 from the middle has a shift of 0.25 and reads
    // from 50. Positive amounts thus draw the picture together, negative ones swell it.
    spot.x += dx * shift
    spot.y += dy * shift
  })
}

/** What the brush has done to a clip by hand. */
export function applyLiquifyMesh(
  image: Pixels,
  { mesh }: { mesh: string },
  frame: Pick<EffectFrame, 'scale' | 'finer' | 'placeOnClip'>,
): Pixels {
  return mesh ? pushByMesh(image, JSON.parse(mesh) as LiquifyMesh, frame) : image
}

function pushByMesh(
  image: Pixels,
  { gridW, gridH, cells, size, onClip, isInPixels }: LiquifyMesh,
  frame: Pick<EffectFrame, 'scale' | 'finer' | 'placeOnClip'>,
): Pixels {
  const { width, height } = image
  const { placeOnClip } = frame
  const scale = filmScale(frame)
  const was = size ?? { width: width / scale, height: height / scale }
  // Picture pixels per unit of push: a mesh made at 32 by 20 has its pushes halved on a picture of
  // 16 by 10.
  const pixel = isInPixels ? scale : Math.min(width, height) / Math.min(was.width, was.height)
  const [columns, rows] = [gridW / was.width / pixel, gridH / was.height / pixel]
  // What isn't a picture is drawn somewhere in the frame: around this place, along these ways.
  const seenAt = (x: number, y: number) => (onClip && placeOnClip?.({ x, y })) || { x, y }
  // Three probes are enough to learn the clip's offset and its two axes.
  const [middle, beside, below] = [seenAt(0, 0), seenAt(1, 0), seenAt(0, 1)]
  const [ax, ay] = [beside.x - middle.x, beside.y - middle.y]
  const [bx, by] = [below.x - middle.x, below.y - middle.y]
  const area = ax * by - ay * bx
  // Axes that have collapsed onto a line can't be inverted below.
  if (!area) return image
  const [middleX, middleY] = [width / 2 + middle.x * scale, height / 2 + middle.y * scale]
  return warp(image, (spot) => {
    const [dx, dy] = [spot.x - middleX, spot.y - middleY]
    // Undoes the clip's turn and size to find the place on the grid. Clamping lets everything
    // outside use the outermost points.
    const u = clamp(gridW / 2 + ((dx * by - dy * bx) / area) * columns, 0, gridW - 1)
    const v = clamp(gridH / 2 + ((dy * ax - dx * ay) / area) * rows, 0, gridH - 1)
    const left = Math.floor(u)
    const top = Math.floor(v)
    const fx = u - left
    const fy = v - top
    const a = (top * gridW + left) * 2
    // On the last column or row the fraction is 0, and staying put avoids reading into the next
    // row or past the end.
    const b = fx > 0 ? a + 2 : a
    const down = fy > 0 ? gridW * 2 : 0
    const push = (axis: number) =>
      pixel *
      (((cells[a + axis] ?? 0) * (1 - fx) + (cells[b + axis] ?? 0) * fx) * (1 - fy) +
        ((cells[a + down + axis] ?? 0) * (1 - fx) + (cells[b + down + axis] ?? 0) * fx) * fy)
    const [x, y] = [push(0), push(1)]
    spot.x -= ax * x + bx * y
    spot.y -= ay * x + by * y
  })
}
