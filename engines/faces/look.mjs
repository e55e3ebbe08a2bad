// Looks for faces in a film's pictures as FFmpeg gives them, and tells them line by line, with the film's cuts.
import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { mouthMove } from './mouth.mjs'
import { findFaces } from './network.mjs'

/** Faces are looked for in one of `every` pictures; mouths are watched in all. */
const { ffmpeg, options, width, height, rate, every } = JSON.parse(process.argv[2])
const size = 3 * width * height

const tell = (line) => process.stdout.write(`${JSON.stringify(line)}\n`)

const film = spawn(ffmpeg, options, { stdio: ['ignore', 'pipe', 'pipe'] })
const ended = new Promise((resolve) => film.once('close', resolve))
createInterface({ input: film.stderr }).on('line', (line) => {
  const cut = /^lavfi\.scd\.time=([\d.]+)/.exec(line)?.[1]
  if (cut) tell({ cut: Number(cut) })
  else if (!line.startsWith('frame:')) process.stderr.write(`${line}\n`)
})

async function* pictures() {
  let data = Buffer.alloc(size)
  let filled = 0
  for await (const piece of film.stdout)
    for (let at = 0; at < piece.length; ) {
      const taken = piece.copy(data, filled, at)
      filled += taken
      at += taken
      if (filled < size) continue
      yield { data, width, height }
      data = Buffer.alloc(size)
      filled = 0
    }
}

/** The middle of a face, without hair and ground, from 0 to 1. */
function lightOf({ data, width, height }, face) {
  const [left, right] = [-1, 1].map((side) => Math.round(face.x + (side * face.width) / 4))
  const [top, bottom] = [-1, 1].map((side) => Math.round(face.y + (side * face.height) / 4))
  let sum = 0
  let count = 0
  for (let y = Math.max(0, top); y <= Math.min(bottom, height - 1); y++)
    for (let x = Math.max(0, left); x <= Math.min(right, width - 1); x++, count++) {
      const at = 3 * (y * width + x)
      sum += 0.299 * data[at] + 0.587 * data[at + 1] + 0.114 * data[at + 2]
    }
  return count && sum / count / 255
}

let look = null
let before = null
let count = 0
for await (const picture of pictures()) {
  if (count % every === 0) {
    if (look) tell(look)
    const faces = await findFaces(picture)
    look = {
      time: count / rate,
      faces: faces.map((face) => ({ ...face, light: lightOf(picture, face), mouth: 0 })),
    }
  }
  // A face that is alone counts, whoever speaks.
  if (before && look.faces.length > 1)
    for (const face of look.faces) face.mouth += mouthMove(before, picture, face) / every
  before = picture
  count++
}
if (look) tell(look)
process.exitCode = await ended
