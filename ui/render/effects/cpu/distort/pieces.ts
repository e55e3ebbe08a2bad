/*
 * Cuts a picture into rectangular pieces and draws each one moved and turned, for a shatter and
 * for dancing cards. Both effects work out every piece from its number and the time alone, with
 * nothing carried from frame to frame, and hand it to drawPiece, which blends it into a new
 * picture. Pieces drawn later cover earlier ones.
 */
import { clamp, clamp01 } from '@/common/basics'
import { newPixels } from '../../pixels'
import { sampleInto } from '../../sampling'
import type { EffectIn, Pixels } from '../../types'
import { radians } from './warp'

interface Piece {
  /** The middle of the piece on the picture, and its size. */
  x: number
  y: number
  width: number
  height: number
  /** Where it has gone, and how far it has turned, in radians. */
  dx: number
  dy: number
  angle: number
  /** 1 for its face, less for its sides. */
  light?: number
}

/**
 * Scratch space for one pixel, shared by all calls; its content counts only until the next
 * sampling.
 */
const sample = new Uint8ClampedArray(4)

function drawPiece(out: Pixels, image: Pixels, { x, y, width, height, dx, dy, angle, light = 1 }: Piece) {
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  const halfWidth = width / 2
  const halfHeight = height / 2
  // Half the box around the turned piece, with a pixel more for its soft edge.
  const reachX = Math.abs(cos) * halfWidth + Math.abs(sin) * halfHeight + 1
  const reachY = Math.abs(sin) * halfWidth + Math.abs(cos) * halfHeight + 1
  const right = Math.min(out.width - 1, Math.ceil(x + dx + reachX))
  const bottom = Math.min(out.height - 1, Math.ceil(y + dy + reachY))
  for (let row = Math.max(0, Math.floor(y + dy - reachY)); row <= bottom; row++)
    for (let column = Math.max(0, Math.floor(x + dx - reachX)); column <= right; column++) {
      const awayX = column + 0.5 - x - dx
      const awayY = row + 0.5 - y - dy
      // Turns the pixel back into the piece's own axes, so that the source can be read unturned.
      const u = awayX * cos + awayY * sin
      const v = awayY * cos - awayX * sin
      // Falls from 1 to 0 across one pixel at the edge: with a half width of 4, it is 1 at 3.5,
      // 0.5 at 4 and 0 at 4.5.
      const cover = clamp01(halfWidth - Math.abs(u) + 0.5) * clamp01(halfHeight - Math.abs(v) + 0.5)
      if (cover === 0) continue
      const i = (row * out.width + column) * 4
      sampleInto(sample, 0, image, x + u - 0.5, y + v - 0.5)
      // Pieces that still lie side by side fill the pixels between them together.
      const kept = cover < 1 ? Math.min(1, ((1 - cover) * 255) / Math.max(out.data[i + 3]!, 1)) : 0
      // Two opaque pieces that each cover half a pixel add up: the first leaves alpha 128, the
      // second adds 127.5 and keeps 127.5 / 128 of the first, which gives 255. Light darkens the
      // colours but not the alpha.
      for (let c = 0; c < 4; c++)
        out.data[i + c] = sample[c]! * cover * (c < 3 ? light : 1) + out.data[i + c]! * kept
    }
}

const SIDE_LIGHT = 0.35

/** Breaks the picture at the clip's start; the pieces fly apart, turn and fall. */
export const applyShatter: EffectIn<'shatter', 'time' | 'scale'> = (
  image,
  { force, gravity, repetitions, rotation, extrusion },
  { time, scale },
) => {
  if (time <= 0) return image
  const out = newPixels(image.width, image.height)
  // Keeps the pieces roughly square. Ten pieces on 16 by 10 give 4 columns and 3 rows, so there
  // may be more pieces than asked for.
  const columns = Math.ceil(Math.sqrt((Math.max(1, repetitions) * image.width) / image.height))
  const rows = Math.ceil(Math.max(1, repetitions) / columns)
  const width = image.width / columns
  const height = image.height / rows
  // The sides grow to their full depth by time 0.25 instead of appearing at once.
  const thickness = (extrusion / 2) * clamp(time * 4, 0, 1)
  const [flown, turned] = [force.sum(0, time) * 50 * scale, radians(rotation.sum(0, time))]
  const fallen = gravity.fall(0, time) * 100 * scale
  for (let k = 0; k < rows * columns; k++) {
    // Sines of the piece's number scatter the pieces, yet give the same direction in every frame;
    // real random numbers would make them jump.
    const direction = (Math.sin(k * 127.1) * 0.5 + 0.5) * 2 * Math.PI
    const way = flown * (0.5 + 0.5 * Math.sin(k * 78.233))
    const piece: Piece = {
      x: ((k % columns) + 0.5) * width,
      y: (Math.floor(k / columns) + 0.5) * height,
      width,
      height,
      dx: Math.cos(direction) * way,
      dy: -Math.sin(direction) * way + fallen,
      angle: turned * (0.5 + 0.5 * Math.sin(k * 43758.5453)),
    }
    // The side goes first so that the face covers it. Under half a pixel it is left out.
    if (thickness >= 0.5)
      drawPiece(out, image, {
        ...piece,
        dx: piece.dx + thickness,
        dy: piece.dy + thickness,
        light: SIDE_LIGHT,
      })
    drawPiece(out, image, piece)
  }
  return out
}

/** How bright a card is in its middle or, where that lies between letters, on the whole. */
function lightOf({ width: across, data }: Pixels, x: number, y: number, width: number, height: number) {
  const middle = (Math.floor(y) * across + Math.floor(x)) * 4
  // 765 is three times 255, so the result runs from 0 to 1.
  if (data[middle + 3]) return (data[middle]! + data[middle + 1]! + data[middle + 2]!) / 765
  let [sum, seen] = [0, 0]
  for (let row = Math.floor(y - height / 2); row < Math.floor(y + height / 2); row++)
    for (let column = Math.floor(x - width / 2); column < Math.floor(x + width / 2); column++) {
      const i = (row * across + column) * 4
      // Weighted by alpha, so that clear pixels don't darken the card.
      sum += (data[i]! + data[i + 1]! + data[i + 2]!) * data[i + 3]!
      seen += data[i + 3]!
    }
  // A wholly clear card gives 0 here, which also avoids dividing by zero, and stays where it is.
  return seen && sum / seen / 765
}

/** Cuts the picture into cards that swing and turn, bright ones furthest. */
export const applyCardDance: EffectIn<'cardDance', 'time'> = (
  image,
  { rows, columns, rotationScale, positionScale },
  { time },
) => {
  const out = newPixels(image.width, image.height)
  const across = Math.max(1, Math.round(columns))
  const down = Math.max(1, Math.round(rows))
  const width = image.width / across
  const height = image.height / down
  for (let k = 0; k < across * down; k++) {
    const x = ((k % across) + 0.5) * width
    const y = (Math.floor(k / across) + 0.5) * height
    const light = lightOf(image, x, y, width, height)
    // The card's number shifts the phase, so neighbours don't swing in step.
    drawPiece(out, image, {
      x,
      y,
      width,
      height,
      dx: light * positionScale * Math.cos(time * 1.5 + k * 0.7),
      dy: light * positionScale * Math.sin(time * 1.8 + k * 1.3),
      angle: light * radians(rotationScale) * Math.sin(time * 2 + k),
    })
  }
  return out
}
