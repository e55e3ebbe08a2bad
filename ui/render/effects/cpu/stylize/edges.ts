import { eachSlope } from '../../gradients'
import { copyPixels } from '../../pixels'
import { boxMean, lumaPlane } from '../../planes'
import type { EffectIn, EffectOf } from '../../types'

export const applyEdgeDetect: EffectOf<'edgeDetect'> = (image, { threshold, invert }) => {
  const out = copyPixels(image)
  const { width, height, data } = out
  const steepest = (threshold / 100) * 255
  eachSlope(lumaPlane(image), width, height, 1, (p, right, down) => {
    data.fill(Math.hypot(right, down) > steepest !== invert ? 255 : 0, p * 4, p * 4 + 3)
  })
  return out
}

/** Lines in the colours of the picture, on white or on black. */
export const applyFindEdges: EffectOf<'find-edges'> = (image, { strength, width: line, invert }) => {
  const { width, height, data } = image
  const out = copyPixels(image)
  const to = out.data
  const edges = new Float32Array(width * height)
  const channel = new Float32Array(edges.length)
  for (let c = 0; c < 3; c++) {
    for (let p = 0; p < channel.length; p++) channel[p] = data[p * 4 + c]!
    eachSlope(channel, width, height, line / 2, (p, right, down) => {
      const edge = (Math.sqrt(right * right + down * down) * strength) / 25500
      if (edge > edges[p]!) edges[p] = Math.min(edge, 1)
    })
  }
  const ground = invert ? 0 : 255
  const aside = Math.max(1, Math.round(line / 2))
  for (let y = 0, p = 0; y < height; y++) {
    const above = Math.max(y - aside, 0) * width
    const below = Math.min(y + aside, height - 1) * width
    for (let x = 0; x < width; x++, p++) {
      // What lies on either side of a line colours all of it.
      const left = (p - Math.min(x, aside)) * 4
      const right = (p + Math.min(width - 1 - x, aside)) * 4
      const up = (above + x) * 4
      const down = (below + x) * 4
      const r = data[left]! + data[right]! + data[up]! + data[down]!
      const g = data[left + 1]! + data[right + 1]! + data[up + 1]! + data[down + 1]!
      const b = data[left + 2]! + data[right + 2]! + data[up + 2]! + data[down + 2]!
      // Full colours, which glow on black and are as dark as ink on white.
      const least = invert ? 0 : Math.min(r, g, b)
      const gain = (invert ? 255 : 200) / Math.max(r, g, b, 240)
      const share = edges[p]!
      const i = p * 4
      to[i] = ground + ((r - least) * gain - ground) * share
      to[i + 1] = ground + ((g - least) * gain - ground) * share
      to[i + 2] = ground + ((b - least) * gain - ground) * share
    }
  }
  return out
}

/** The picture as a relief of shining plastic, as high as it is bright. */
export const applyCCPlastic: EffectIn<'cc-plastic'> = (
  image,
  { depth, smoothness, lightAngle, lightIntensity },
  { scale },
) => {
  const out = copyPixels(image)
  const { width, height, data } = out
  const angle = (lightAngle * Math.PI) / 180
  const [lightX, lightY, lightZ] = unit(Math.cos(angle), -Math.sin(angle), 0.7)
  const [halfX, halfY, halfZ] = unit(lightX, lightY, lightZ + 1)
  const intensity = lightIntensity / 100
  const shininess = 20 + 0.8 * smoothness
  const radius = Math.round((1 + smoothness / 12) * scale)
  const relief = boxMean(lumaPlane(image), width, radius, true)
  // A relief is as steep on a small copy as on the film, whose slopes go over more pixels.
  const height1 = (depth / 100) * 0.06 * scale
  eachSlope(relief, width, height, 1, (p, right, down) => {
    const x = -right * height1
    const y = -down * height1
    const length = Math.sqrt(x * x + y * y + 1)
    const facing = Math.max(0, (x * lightX + y * lightY + lightZ) / length)
    const mirrored = Math.max(0, (x * halfX + y * halfY + halfZ) / length)
    // What lies flat keeps its brightness.
    const shade = 1 + (facing - lightZ) * intensity * 1.5
    const shine = (mirrored ** shininess - halfZ ** shininess) * intensity * 255
    for (let i = p * 4; i < p * 4 + 3; i++) data[i] = data[i]! * shade + Math.max(0, shine)
  })
  return out
}

function unit(x: number, y: number, z: number): [number, number, number] {
  const length = Math.hypot(x, y, z)
  return [x / length, y / length, z / length]
}
