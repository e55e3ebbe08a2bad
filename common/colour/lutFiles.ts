/*
 * Turns the text of .cube and .3dl files into tables that can be asked for colours. The extension
 * chooses the parser, and for unknown extensions a size keyword in the text does. Both parsers
 * work on trimmed lines without blanks and comments, and throw where the entries don't fill the
 * table. Entries stay in the order of the file, so a .3dl table is marked as having its blue axis
 * fastest.
 */
import type { LutTable } from './lutTable'

const linesOf = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'))

/**
 * Words become NaN, by which the callers tell keywords from entries.
 */
const numbersOf = (line: string) => line.split(/\s+/).map(Number)

function parseCubeLut(text: string): LutTable {
  let title = 'Untitled LUT'
  let size = 0
  let is1D = false
  let curveSize = 0
  let domainMin = [0, 0, 0]
  let domainMax = [1, 1, 1]
  let cubeRange: [number[], number[]] | undefined
  const values: number[] = []
  const threeOr = (line: string, fallback: number) => {
    const numbers = numbersOf(line).slice(1)
    return [0, 1, 2].map((c) => (Number.isFinite(numbers[c]) ? numbers[c]! : fallback))
  }
  for (const line of linesOf(text)) {
    if (line.startsWith('TITLE')) title = line.slice(5).trim().replace(/^"|"$/g, '').trim()
    else if (/^LUT_[13]D_SIZE/.test(line)) {
      // Curves in front of the cube: their entries come first.
      if (is1D && line.startsWith('LUT_3D')) curveSize = size
      // A missing or unreadable size becomes NaN, which the check after the loop refuses just like
      // 0.
      size = Number.parseInt(line.split(/\s+/)[1] ?? '', 10)
      is1D = line.startsWith('LUT_1D')
    } else if (/^LUT_[13]D_INPUT_RANGE/.test(line)) {
      const [, from = 0, to = 1] = numbersOf(line)
      const range: [number[], number[]] = [
        [from, from, from],
        [to, to, to],
      ]
      // The range of a cube is held apart, since with curves in front the plain domain belongs to
      // the curves.
      if (line.startsWith('LUT_3D')) cubeRange = range
      else [domainMin, domainMax] = range
    } else if (line.startsWith('DOMAIN_MIN')) domainMin = threeOr(line, 0)
    else if (line.startsWith('DOMAIN_MAX')) domainMax = threeOr(line, 1)
    else {
      const entry = numbersOf(line)
      // Only the first number decides whether this is an entry. "0 x 0" gets in, so that it is
      // refused below instead of silently shifting all later entries.
      if (entry.length >= 3 && !Number.isNaN(entry[0])) values.push(entry[0]!, entry[1]!, entry[2]!)
    }
  }
  if (!(size > 0)) throw new Error('Invalid .cube file: no LUT_3D_SIZE or LUT_1D_SIZE found')
  // Must come before the count: it takes the curves off the front and leaves the cube's entries.
  // Without curves it takes nothing.
  const curves = values.splice(0, curveSize * 3)
  const needed = is1D ? size : size ** 3
  if (values.length < needed * 3)
    throw new Error(`Invalid .cube file: expected ${needed} entries, got ${values.length / 3}`)
  const data = Float32Array.from(values.slice(0, needed * 3))
  if (data.some(Number.isNaN)) throw new Error('Invalid .cube file: an entry is not a number')
  const own = { title, size, domainMin, domainMax, data, is1D }
  const table = cubeRange ? { ...own, domainMin: cubeRange[0], domainMax: cubeRange[1] } : own
  if (!curveSize) return table
  const shaper = { ...own, size: curveSize, data: Float32Array.from(curves), is1D: true }
  const [from, to] = cubeRange ?? [
    [0, 0, 0],
    [1, 1, 1],
  ]
  return { ...table, domainMin: from, domainMax: to, shaper }
}

/** What white is in tables of whole numbers. */
const FULL_VALUES = [1, 255, 1023, 4095, 16383, 65535]

const isRising = (numbers: readonly number[]) => numbers.every((value, i) => !i || value > numbers[i - 1]!)

export function parse3dlLut(text: string): LutTable {
  const lines = linesOf(text)
  const rows = lines.map(numbersOf).filter((row) => row.length >= 3 && !row.some(Number.isNaN))
  // Before the entries, most files list where on the axes they lie.
  const isMesh = rows[0] && isRising(rows[0]) && (rows[0].length > 3 || Math.cbrt(rows.length) % 1 !== 0)
  const values = (isMesh ? rows.slice(1) : rows).flatMap((row) => row.slice(0, 3))
  if (values.length < 24) throw new Error('Invalid .3dl file: insufficient data entries')
  const entries = values.length / 3
  const size = Math.round(Math.cbrt(entries))
  if (size ** 3 !== entries) throw new Error(`Invalid .3dl file: ${entries} entries is not a perfect cube`)

  // Dark looks never reach white, so the largest entry alone doesn't tell the depth.
  const bits = Number(lines.find((line) => /^mesh\s/i.test(line))?.split(/\s+/)[2])
  const largest = values.reduce((most, value) => Math.max(most, value), 0)
  // A named depth of 12 bits gives 4095. Otherwise the next full value counts: 800 is read against
  // 1023. Black alone gives 1, so nothing is divided by zero, and above 65535 the largest entry
  // itself is white.
  const full = bits > 0 ? 2 ** bits - 1 : (FULL_VALUES.find((value) => value >= largest) ?? largest)
  return {
    title: 'Imported 3DL',
    size,
    domainMin: [0, 0, 0],
    domainMax: [1, 1, 1],
    data: Float32Array.from(values, (value) => value / full),
    isBlueFirst: true,
  }
}

export function parseLutFile(text: string, fileName: string): LutTable {
  const extension = fileName.toLowerCase().split('.').at(-1)
  if (extension === '3dl') return parse3dlLut(text)
  return extension === 'cube' || /LUT_[13]D_SIZE/.test(text) ? parseCubeLut(text) : parse3dlLut(text)
}
