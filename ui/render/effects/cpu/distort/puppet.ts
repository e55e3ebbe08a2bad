import { Lru } from '@/common/basics'
import type { Point, PuppetPin } from '@/common/project'
import { type PuppetMesh, puppetMesh } from '@/ui/render/geometry'
import { newPixels } from '../../pixels'
import { sampleInto } from '../../sampling'
import type { Pixels } from '../../types'

interface PuppetParams {
  pins: string
  density: string
}

/** Solving a mesh costs more than drawing it, and most pictures keep theirs. */
const meshes = new Lru<PuppetMesh | null>(16)

function meshOf({ pins, density }: PuppetParams, { width, height }: Pixels, frame: { time: number }) {
  const list = JSON.parse(pins) as PuppetPin[]
  const time = list.some(({ keyframes }) => keyframes?.length) ? frame.time : 0
  const key = `${width}x${height} ${time} ${density} ${pins}`
  return meshes.get(key, () => puppetMesh(list, { width, height, density, time }))
}

/** A picture bent by its pins. */
export function applyPuppetWarp(image: Pixels, params: PuppetParams, frame: { time: number }): Pixels {
  const mesh = meshOf(params, image, frame)
  if (!mesh) return image
  const out = newPixels(image.width, image.height)
  for (const corners of mesh.triangles) drawTriangle(out, image, mesh, corners)
  return out
}

/** Puts a triangle of the picture where the mesh has it now. Neighbours share their edges, so there are no gaps. */
function drawTriangle(out: Pixels, image: Pixels, mesh: PuppetMesh, corners: readonly number[]) {
  const { width, height } = image
  const [a, b, c] = corners.map((v) => mesh.deformed[v]!) as [Point, Point, Point]
  const [restA, restB, restC] = corners.map((v) => mesh.vertices[v]!) as [Point, Point, Point]
  const [ux, uy, vx, vy] = [b.x - a.x, b.y - a.y, c.x - a.x, c.y - a.y]
  const area = ux * vy - uy * vx
  if (Math.abs(area) < 1e-6) return
  const [restUx, restUy] = [restB.x - restA.x, restB.y - restA.y]
  const [restVx, restVy] = [restC.x - restA.x, restC.y - restA.y]
  const left = Math.max(0, Math.floor(Math.min(a.x, b.x, c.x)))
  const right = Math.min(width - 1, Math.ceil(Math.max(a.x, b.x, c.x)))
  const top = Math.max(0, Math.floor(Math.min(a.y, b.y, c.y)))
  const bottom = Math.min(height - 1, Math.ceil(Math.max(a.y, b.y, c.y)))
  const to = out.data
  for (let y = top; y <= bottom; y++)
    for (let x = left; x <= right; x++) {
      const px = x + 0.5 - a.x
      const py = y + 0.5 - a.y
      const s = (px * vy - py * vx) / area
      const t = (py * ux - px * uy) / area
      if (s < -1e-9 || t < -1e-9 || s + t > 1 + 1e-9) continue
      const fromX = restA.x + s * restUx + t * restVx
      const fromY = restA.y + s * restUy + t * restVy
      // How much of the pixel lies on the picture, for a smooth edge.
      const share = Math.min(1, 2 * fromX, 2 * fromY, 2 * (width - fromX), 2 * (height - fromY))
      const i = (y * width + x) * 4
      sampleInto(to, i, image, fromX - 0.5, fromY - 0.5, share)
    }
}
