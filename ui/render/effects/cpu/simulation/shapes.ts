/*
 * Builds pictures from round marks: shaded balls on a grid, stars that add light, and blobs whose
 * fields join into one metal surface. The balls go into a new picture, because their colours are
 * still read from the old one; the other two draw into the picture they get. Nothing is kept
 * between frames: a star or blob has its own seed, and its place is worked out from the time.
 */
import { clamp01 } from '@/common/basics'
import { seededRandom } from '@/common/random'
import { hexToRgb } from '../../colours'
import { addGlow, eachPixelAround, layColour } from '../../marks'
import { seenAt } from '../../ownPicture'
import { newPixels } from '../../pixels'
import type { EffectIn, EffectOf } from '../../types'

/** The picture made of balls, each in the colour of its place. */
export const applyCCBallAction: EffectOf<'ball-action'> = (image, { gridSize, scatter }) => {
  const { width, height, data } = image
  const out = newPixels(width, height)
  const columns = Math.max(1, Math.round(gridSize))
  const cell = width / columns
  // Rows are rounded and then stretched to fill the height: 160 by 90 with 10 columns has cells of
  // 16 and 6 rows, 15 apart.
  const rows = Math.max(1, Math.round(height / cell))
  const radius = cell * 0.48
  // A fixed seed keeps the scattered balls in place from frame to frame.
  const random = seededRandom(42)
  const colour = [0, 0, 0]
  for (let k = 0; k < columns * rows; k++) {
    const column = ((k % columns) + 0.5) * cell
    const row = (Math.floor(k / columns) + 0.5) * (height / rows)
    // The colour comes from the middle of the cell before scattering, which is inside the picture
    // even when the ball is pushed out of it.
    const i = (Math.floor(row) * width + Math.floor(column)) * 4
    const alpha = data[i + 3]! / 255
    const x = column + ((random() - 0.5) * cell * scatter) / 100
    const y = row + ((random() - 0.5) * cell * scatter) / 100
    eachPixelAround(out, x, y, radius + 0.5, (p, away) => {
      // From 1.25 in the middle to 0.5 at the rim. The soft edge reaches half a pixel past the
      // radius, where the root would be of a negative number.
      const light = 0.5 + 0.75 * Math.sqrt(Math.max(0, 1 - (away / radius) ** 2))
      for (let c = 0; c < 3; c++) colour[c] = data[i + c]! * light
      layColour(out.data, p * 4, colour, clamp01(radius + 0.5 - away) * alpha)
    })
  }
  return out
}

const STARLIGHT = [255, 220, 180]

/** Stars that fly out of the middle. */
export const applyCCStarBurst: EffectIn<'star-burst'> = (
  image,
  { starCount, speed, scatter, size },
  frame,
) => {
  const { width, height, data } = image
  const { time } = frame
  const middle = seenAt(image, frame)
  const corner = Math.hypot(width, height) / 2
  const [flown, differing] = [speed.sum(0, time), scatter.mean(0, time) / 100]
  for (let star = 0; star < starCount; star++) {
    const random = seededRandom(7777 + star)
    const angle = random() * 2 * Math.PI
    const way = flown * (1 + (random() - 0.5) * differing)
    // The remainder sends a star back to the middle: a start of 0.5 and 2.7 ways flown give 0.2.
    // Size stays out of this division, or a growing star would slip further along with each turn.
    const near = (random() + way / corner) % 1
    const distance = near * (corner + size)
    // Small and faint where they come from.
    const radius = size * (0.4 + near)
    const x = middle.x + Math.cos(angle) * distance
    const y = middle.y + Math.sin(angle) * distance
    // The last factor fades a star in over the first fifth of its way.
    eachPixelAround(image, x, y, radius, (p, away) =>
      addGlow(data, p * 4, STARLIGHT, (1 - away / radius) * Math.min(1, near * 5)),
    )
  }
  return image
}

const SECONDS_BETWEEN_BLOBS = 0.3

/** Drops of liquid metal that melt into each other. */
export const applyCCMrMercury: EffectIn<'mercury'> = (image, params, frame) => {
  const { width, height, data } = image
  const { time, scale } = frame
  const middle = seenAt(image, frame)
  const blobCount = Math.max(1, Math.round(params.blobCount))
  const longevity = blobCount * SECONDS_BETWEEN_BLOBS
  const newest = Math.floor(time / SECONDS_BETWEEN_BLOBS)
  const blobs: [x: number, y: number, square: number][] = []
  // At 1 s the newest is 3, so a count of 3 keeps blobs 1 to 3. The oldest kept is younger than
  // `longevity`, so its life does not fall below 0.
  for (let blob = Math.max(0, newest - blobCount + 1); blob <= newest; blob++) {
    const random = seededRandom(31 + blob)
    const born = blob * SECONDS_BETWEEN_BLOBS
    const age = time - born
    // Direction and velocity are read at birth, so a later change leaves blobs already flying on
    // their course.
    const angle = (params.direction.at(born) * Math.PI) / 180 + (random() - 0.5) * 1.2
    const way = params.velocity.at(born) * (0.5 + random() * 0.5) * age
    // They swell when they come and shrink before they go.
    const life = Math.min(1, age * 4, (longevity - age) * 2)
    const radius = params.blobSize * (0.5 + random() * 0.5) * life
    const wobble = (random() - 0.5) * 20 * Math.sin(2 * age) * scale
    blobs.push([
      middle.x + Math.cos(angle) * way + wobble,
      middle.y + Math.sin(angle) * way + params.gravity.fall(born, time),
      radius * radius,
    ])
  }
  const metal = hexToRgb(params.color)
  const level = params.threshold / 100
  const colour = [0, 0, 0]
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      let field = 0
      let slopeX = 0
      let slopeY = 0
      for (const [blobX, blobY, square] of blobs) {
        const dx = x + 0.5 - blobX
        const dy = y + 0.5 - blobY
        const away = dx * dx + dy * dy + 1
        // About 1 at the blob's own radius, so a threshold of 100 ends a lone blob there.
        const pull = (square / away) ** 2
        field += pull
        // Together with the next line this is the exact derivative of `pull`, which gives the
        // normal without sampling neighbours.
        slopeX -= (4 * pull * dx) / away
        slopeY -= (4 * pull * dy) / away
      }
      if (field <= level) continue
      // One drop alone becomes half a ball; several make one surface.
      const outwards = Math.sqrt(level / field)
      // For one blob `outwards` is the squared distance as a share of the edge's, so the root is
      // the height of a ball. Adding 0.05 keeps the slope finite at the rim.
      const rise = (params.blobSize * 0.4 * outwards) / (Math.sqrt(1 - outwards) + 0.05) / field
      const normalX = -slopeX * rise
      const normalY = -slopeY * rise
      const length = Math.sqrt(normalX * normalX + normalY * normalY + 1)
      const light = reflection(normalX / length, normalY / length, 1 / length)
      for (let c = 0; c < 3; c++) colour[c] = Math.min(255, metal[c]! * light)
      // Opacity grows with the excess over the level: a blob size of 50 is solid once the field is
      // 10% above it.
      layColour(data, i, colour, clamp01(((field - level) / level) * params.blobSize * 0.2))
    }
  return image
}

/** What polished metal shows: a bright sky, a dark horizon, the ground, and a lamp at the top left. */
function reflection(x: number, y: number, z: number): number {
  const horizon = Math.exp(-(((y - 0.25) / 0.22) ** 2))
  const lamp = Math.max(0, -0.45 * x - 0.55 * y + 0.7 * z) ** 30
  // Facing the viewer gives about 0.61, and a normal with y near 0.25 only about 0.14. The high
  // power keeps the lamp a small spot.
  return 0.75 - 0.45 * y - 0.5 * horizon + 0.9 * lamp
}
