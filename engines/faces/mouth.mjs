// How much a mouth moves between two pictures, beyond what the whole head moves.
const SIDE = 48
const REACH = 4
/** Rows and columns of a face cut out: what keeps still while somebody speaks, and what doesn't. */
const EYES = { top: 12, bottom: 30, left: 8, right: 40 }
const MOUTH = { top: 32, bottom: 46, left: 12, right: 36 }
/** Noise of a plain face counts as no movement. */
const LEAST_CONTRAST = 4

/** A face in light and dark, always of the same size. */
function cutOut({ data, width, height }, { x, y, width: w, height: h }) {
  const side = Math.max(w, h)
  const face = new Float32Array(SIDE * SIDE)
  const light = (column, row) => {
    const at = 3 * (row * width + column)
    return 0.299 * data[at] + 0.587 * data[at + 1] + 0.114 * data[at + 2]
  }
  const within = (value, most) => Math.min(Math.max(value, 0), most - 1.001)
  for (let row = 0; row < SIDE; row++)
    for (let column = 0; column < SIDE; column++) {
      const px = within(x - side / 2 + (column * side) / (SIDE - 1), width)
      const py = within(y - h / 2 + (row * side) / (SIDE - 1), height)
      const [left, top] = [Math.floor(px), Math.floor(py)]
      const [u, v] = [px - left, py - top]
      const upper = light(left, top) * (1 - u) + light(left + 1, top) * u
      const lower = light(left, top + 1) * (1 - u) + light(left + 1, top + 1) * u
      face[row * SIDE + column] = upper * (1 - v) + lower * v
    }
  return face
}

function difference(before, now, { top, bottom, left, right }, down, aside) {
  const end = Math.min(bottom, SIDE - down)
  let sum = 0
  for (let row = top; row < end; row++)
    for (let column = left; column < right; column++)
      sum += Math.abs(before[row * SIDE + column] - now[(row + down) * SIDE + column + aside])
  return sum / (end - top) / (right - left)
}

function contrast(face, { top, bottom, left, right }) {
  let [sum, squares, count] = [0, 0, 0]
  for (let row = top; row < bottom; row++)
    for (let column = left; column < right; column++) {
      const value = face[row * SIDE + column]
      sum += value
      squares += value * value
      count++
    }
  return Math.sqrt(Math.max(0, squares / count - (sum / count) ** 2))
}

export function mouthMove(before, now, face) {
  const [first, second] = [cutOut(before, face), cutOut(now, face)]
  let best = { still: Number.POSITIVE_INFINITY, down: 0, aside: 0 }
  for (let down = -REACH; down <= REACH; down++)
    for (let aside = -REACH; aside <= REACH; aside++) {
      const still = difference(first, second, EYES, down, aside)
      if (still < best.still) best = { still, down, aside }
    }
  const moved = difference(first, second, MOUTH, best.down, best.aside)
  return Math.max(0, moved - best.still) / (contrast(first, MOUTH) + LEAST_CONTRAST)
}
