/*
 * Writes small colour tables as text, has them parsed and asks for single colours, whose expected
 * values can be worked out by hand. The corners of a 2×2×2 table are enough for that, as anything
 * between them is interpolated. The first test also sends the tables through the form that
 * projects keep, the others look at the parsers alone. The last one pins the message of each
 * refusal.
 */
import { expect, test } from 'vitest'
import { keptLut, lutColourAt, openedLut, parse3dlLut, parseLutFile } from '.'

/** All corners of a 2×2×2 table, the red axis first as .cube files have it. */
const corners = (colour: (r: number, g: number, b: number) => number[]) =>
  Array.from({ length: 8 }, (_, i) => colour(i & 1, (i >> 1) & 1, i >> 2).join(' '))

const cube = (...lines: string[]) => ['TITLE "Kippen"', 'LUT_3D_SIZE 2', ...lines].join('\r\n')
const inverting = cube(...corners((r, g, b) => [1 - r, 1 - g, 1 - b]))

test('a table keeps its colours on its way through the project', () => {
  const read = (text: string, name: string) => openedLut(keptLut(parseLutFile(text, name)))!
  expect(lutColourAt(read(inverting, 'look.CUBE'), [1, 0, 0])).toEqual([0, 1, 1])
  // Text with another extension is still read as a cube because it contains LUT_3D_SIZE.
  expect(lutColourAt(read(inverting, 'grade.txt'), [0.5, 0.25, 1])).toEqual([0.5, 0.75, 0])
  // Only red and blue swapped tells the order of the axes.
  const swapped = cube(...corners((r, g, b) => [b, g, r]))
  expect(lutColourAt(read(swapped, 'a.cube'), [1, 0, 0])).toEqual([0, 0, 1])
  // Red has a domain up to 2, so 1 lies halfway and meets the middle entry, 0.5. The kept codes
  // have 8 bits, hence the tolerance.
  const oneAxis = 'LUT_1D_SIZE 3\nDOMAIN_MAX 2 1 1\n0 0 0\n0.5 1 0\n1 1 0'
  expect(lutColourAt(read(oneAxis, 'b.cube'), [1, 0.5, 1])).toEqual([
    expect.closeTo(0.5, 2),
    expect.closeTo(1, 1),
    0,
  ])
})

test('a table for brighter colours than white says so in either of two ways', () => {
  const colours = corners((r, g, b) => [r, g, b])
  for (const range of ['LUT_3D_INPUT_RANGE 0 2', 'DOMAIN_MIN 0 0 0\nDOMAIN_MAX 2 2 2'])
    expect(lutColourAt(parseLutFile(cube(range, ...colours), 'a.cube'), [1, 0.5, 0])).toEqual([0.5, 0.25, 0])
})

test('curves in front of a cube are gone through first', () => {
  // The curves halve red from 1 to 0.5, then the cube moves it to blue.
  const darker = 'LUT_1D_SIZE 2\nLUT_3D_SIZE 2\n0 0 0\n0.5 0.5 0.5'
  const text = [darker, ...corners((r, g, b) => [b, g, r])].join('\n')
  expect(lutColourAt(parseLutFile(text, 'log.cube'), [1, 0, 0])).toEqual([0, 0, 0.5])
})

const threeDl = (full: number, ...before: string[]) =>
  // In these files the blue axis runs fastest.
  [...before, ...corners((b, g, r) => [r * full, g * full, b * full])].join('\n')

// Without a named depth, 800 counts against 1023, the next full value. "0 1023" is too short for a
// row of three, while four rising numbers are recognised as places.
test.each([
  ['plain', threeDl(1023), 1],
  ['with its usual line of places', threeDl(1023, '0 1023'), 1],
  ['with places on three axes', threeDl(4095, '0 64 128 1023'), 1],
  ['that never reaches white', threeDl(800), 800 / 1023],
  ['that names its depth', threeDl(2000, 'Mesh 1 12'), 2000 / 4095],
])('a .3dl %s', (_, text, white) => {
  const table = parse3dlLut(text)
  expect(table.size).toBe(2)
  expect(lutColourAt(table, [1, 0, 0])).toEqual([expect.closeTo(white, 5), 0, 0])
})

test.each([
  ['a.cube', 'TITLE x', 'no LUT_3D_SIZE or LUT_1D_SIZE found'],
  ['a.cube', cube('0 0 0', '1 1 1'), 'expected 8 entries, got 2'],
  ['a.cube', cube(...Array(8).fill('0 x 0')), 'not a number'],
  ['a.3dl', '0 0 0\n1 1 1', 'insufficient data entries'],
  ['a.3dl', Array(9).fill('5 5 5').join('\n'), '9 entries is not a perfect cube'],
  ['a.txt', '', 'insufficient data entries'],
])('%s with faults is refused', (name, text, message) => {
  expect(() => parseLutFile(text, name)).toThrow(message)
})
