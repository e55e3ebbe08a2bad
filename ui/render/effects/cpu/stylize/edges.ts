import { eachSlope } from '../../gradients'
import { copyPixels } from '../../pixels'
import { boxMean, lumaPlane } from '../../planes'
import type { EffectIn, EffectOf } from '../../types'

export const applyEdgeDetect: EffectOf<'edgeDetect'> = (image, { threshold, invert }) => {
  const { width, height } = image
  const out = copyPixels(image)
  const { data } = out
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
  const channel = new Float32Array(width * height)
  for (let c = 0; c < 3; c++) {
    for (let p = 0; p < channel.length; p++) channel[p] = data[p * 4 + c]!
    eachSlope(channel, width, height, line / 2, (p, right, down) => {
      const edge = (Math.sqrt(right * right + down * down) * strength) / 100
      to[p * 4 + c] = invert ? edge : 255 - edge
    })
  }
  return out
}

/** The picture as a relief of shining plastic, as high as it is bright. */
export const applyCCPlastic: EffectIn<'cc-plastic'> = (
  image,
  { depth, smoothness, lightAngle, lightIntensity },
  { scale },
) => {
  const { width, height } = image
  const out = copyPixels(image)
  const { data } = out
  const angle = (lightAngle * Math.PI) / 180
  const [lightX, lightY, lightZ] = unit(Math.cos(angle), -Math.sin(angle), 0.7)
  const [halfX, halfY, halfZ] = unit(lightX, lightY, lightZ + 1)
  const intensity = lightIntensity / 100
  const shininess = 20 + 0.8 * smoothness
  const radius = Math.round((1 + smoothness / 12) * scale)
  const relief = boxMean(lumaPlane(image), width, height, radius, true)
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
