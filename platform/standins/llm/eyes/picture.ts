/*
 * Measures what pictures show: the mean colour of their content and the bounds of a magenta mark.
 * FFmpeg decodes a picture to raw pixels, which are then sampled either as a whole or tile by
 * tile. For contact sheets, the yellow labels are found first; they give the tiles their corners,
 * and their writing tells which tiles belong together. The colour tests are shared by these steps,
 * so a changed threshold affects finding labels as well as measuring. Decoding blocks the process
 * until FFmpeg is done.
 */
import { execFileSync } from 'node:child_process'
import { inOneThread } from '../../oneThread'

type Colour = [red: number, green: number, blue: number]

export interface Pixels {
  width: number
  height: number
  at(x: number, y: number): Colour
}

interface Region {
  left: number
  top: number
  right: number
  bottom: number
}

export interface Sight {
  /** Of what isn't ground, label or logo. */
  colour: Colour
  /** A magenta mark, in thousandths from edge to edge; null without one. */
  logo: [left: number, top: number, right: number, bottom: number] | null
}

export function pixelsOf(base64: string): Pixels {
  const output = ['-frames:v', '1', '-f', 'image2pipe', '-c:v', 'ppm', '-']
  const args = ['-v', 'error', ...inOneThread(['-i', 'pipe:0', ...output])]
  // Decoded pixels take three bytes each, and output beyond 2 ** 28 bytes makes the call throw.
  const ppm = execFileSync('ffmpeg', args, { input: Buffer.from(base64, 'base64'), maxBuffer: 2 ** 28 })
  // Latin-1 gives one character per byte, so the length of the match is also where the pixels
  // begin. Just one white space is taken after 255, as the next byte may be a pixel that looks
  // like one.
  const head = /^P6\s+(\d+)\s+(\d+)\s+255\s/.exec(ppm.toString('latin1', 0, 64))!
  const [width, height] = [Number(head[1]), Number(head[2])]
  const at = (x: number, y: number): Colour => {
    // In a picture two pixels wide, the point (1, 1) is pixel 3 and starts 9 bytes after the head.
    // Coordinates aren't checked, so callers must stay within the sides.
    const from = head[0].length + (y * width + x) * 3
    return [ppm[from]!, ppm[from + 1]!, ppm[from + 2]!]
  }
  return { width, height, at }
}

const isYellow = ([red, green, blue]: Colour) => red > 200 && green > 170 && blue < 90
const isMagenta = ([red, green, blue]: Colour) => red > 180 && green < 110 && blue > 180
const isGround = (colour: Colour) => Math.max(...colour) < 60

/**
 * In pixels. Finding labels, reading them and cutting tiles all depend on it.
 */
const LABEL_HEIGHT = 46

/** The yellow labels, row by row, by how far they reach. */
function labelsIn({ width, height, at }: Pixels): Region[] {
  // Points within a label already found, or up to 4 pixels around it, are skipped, or the same
  // label would be found again at the next step of the scan.
  const found: Region[] = []
  const isInside = (x: number, y: number) =>
    found.some(
      ({ left, top, right, bottom }) => x >= left - 4 && x <= right + 4 && y >= top - 4 && y <= bottom + 4,
    )
  // Stops a label's height above the lower edge, so that the rows looked at further down exist.
  for (let y = 0; y < height - LABEL_HEIGHT; y += 2)
    for (let x = 0; x < width; x += 2) {
      const isCorner = [0, 4, 8].every((step) => isYellow(at(Math.min(width - 1, x + step), y + 2)))
      if (!isCorner || isInside(x, y)) continue
      let right = x
      while (right < width - 1 && isYellow(at(right + 1, y + 3))) right++
      // Yellow near the lower edge too, or the patch is too low to be a label.
      if (isYellow(at(x + 3, y + LABEL_HEIGHT - 5)))
        found.push({ left: x, top: y, right, bottom: y + LABEL_HEIGHT })
    }
  return found
}

/** The form of what is written on a label. */
const writingOn = ({ at }: Pixels, { left, top, right, bottom }: Region): boolean[] => {
  // One entry per sampled dot, row by row, inset from the edges. Labels of different width
  // therefore usually give lists of different length.
  const dark: boolean[] = []
  for (let y = top + 6; y < bottom - 4; y += 2)
    for (let x = left + 6; x < right - 4; x += 2) dark.push(Math.max(...at(x, y)) < 120)
  return dark
}

function isAlike(one: readonly boolean[], other: readonly boolean[]): boolean {
  if (one.length !== other.length) return false
  // Small differences in drawing are forgiven: of 200 dots, 11 may differ but not 12. Two empty
  // lists are not alike, as 0 isn't below 0.
  return one.filter((dot, at) => dot !== other[at]).length < 0.06 * one.length
}

export function look({ width, height, at }: Pixels, region?: Region): Sight {
  // Right and bottom are exclusive, and each third pixel in both directions is enough.
  const { left, top, right, bottom } = region ?? { left: 0, top: 0, right: width, bottom: height }
  const sum: Colour = [0, 0, 0]
  let count = 0
  let logo = null as Region | null
  for (let y = top; y < bottom; y += 3)
    for (let x = left; x < right; x += 3) {
      const colour = at(x, y)
      if (isMagenta(colour))
        logo = {
          left: Math.min(logo?.left ?? x, x),
          top: Math.min(logo?.top ?? y, y),
          right: Math.max(logo?.right ?? x, x),
          bottom: Math.max(logo?.bottom ?? y, y),
        }
      else if (!isGround(colour) && !isYellow(colour)) {
        colour.forEach((level, channel) => void (sum[channel]! += level))
        count++
      }
    }
  // Relative to the region: in a tile from 100 to 300, a mark that begins at 150 is at 250. The
  // divisor needs a region wider than nothing.
  const across = (x: number) => Math.round((1000 * (x - left)) / (right - left))
  const down = (y: number) => Math.round((1000 * (y - top)) / (bottom - top))
  return {
    colour: sum.map((level) => Math.round(level / Math.max(1, count))) as Colour,
    logo: logo && [across(logo.left), down(logo.top), across(logo.right), down(logo.bottom)],
  }
}

/** What the tiles of contact sheets show, by their numbers: labels that look alike carry the same one. */
export function tilesOf(sheets: readonly Pixels[]): Sight[][] {
  const numbered: Sight[][] = []
  // Kept from sheet to sheet, so a group that runs over onto the next sheet goes on. Being empty
  // at first, it is unlike the first label, which thus opens a group.
  let before: boolean[] = []
  for (const sheet of sheets) {
    const labels = labelsIn(sheet)
    // A tile ends at the nearest label edge more than a label's height further on, else at the end
    // of the sheet. With labels at 0, 200 and 400, the one at 200 ends at 400; edges a few pixels
    // off count as the same row or column.
    const next = (edges: readonly number[], from: number, end: number) =>
      Math.min(end, ...edges.filter((edge) => edge > from + LABEL_HEIGHT))
    for (const label of labels) {
      const tile = {
        left: label.left,
        top: label.top,
        right: next(
          labels.map(({ left }) => left),
          label.left,
          sheet.width,
        ),
        bottom: next(
          labels.map(({ top }) => top),
          label.top,
          sheet.height,
        ),
      }
      const writing = writingOn(sheet, label)
      if (!isAlike(writing, before)) numbered.push([])
      before = writing
      numbered.at(-1)!.push(look(sheet, tile))
    }
  }
  return numbered
}
