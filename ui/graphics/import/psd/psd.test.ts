/*
 * Checks how a PSD becomes layers and clips. Files are written with ag-psd or byte by byte and
 * read back through readPsdLayers, so that the expectations rest on real bytes. The placement test
 * instead runs placePsd with parsing and storage mocked, because it is about time and not about
 * pictures. The last test compares blend modes by their mixed pixels.
 */
import { type Layer, writePsd } from 'ag-psd'
import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { project } from '@/common/editing/testing'
import { type BlendMode, compositeImage } from '@/common/graphics'
import { type PsdPicture, readPsdLayers } from './layers'
import { OPPOSITES, turnColours } from './opposite'
import { placePsd } from './placePsd'

/**
 * Vitest moves vi.mock above the imports, so what a factory uses has to exist by then, which
 * vi.hoisted sees to. A test swaps the function in here to let something happen while the file is
 * being read.
 */
const reading = vi.hoisted(() => ({ meanwhile: () => {} }))
vi.mock('@/making/world/media', async (original) => ({
  ...(await original<object>()),
  // Answers as if storing had worked, so the clip refers to a media item and no data URL is made.
  persistBlobToProjectPath: async () => ({ id: 'm', url: 'local-media:m.png', path: '/m.png' }),
}))
vi.mock('./importPsdFile', () => ({
  async importPsdFile() {
    // Runs while placePsd waits for its file, which is the moment in which a user could move the
    // playhead.
    reading.meanwhile()
    const layer = { name: 'Logo', x: 0, y: 0, width: 4, height: 4, picture: new Blob(['.']) }
    return { width: 20, height: 10, lost: [], layers: [layer] }
  },
}))

test('layers begin where the playhead was when their file was chosen', async () => {
  // The playhead is at 3 when the file is chosen and at 8 once it has been read. A clip that
  // starts at 8 would show that the time was taken too late.
  let time = 3
  reading.meanwhile = () => {
    time = 8
  }
  const history = createEditorHistory(project([]))
  const view = { get: () => ({ currentProjectPath: '/p' }) }
  const file = { name: 'Logo.psd', content: new Blob(), start: time }
  await placePsd(file, { ...history, view, playhead: { getEditTime: () => time } } as never)
  expect(history.getState().tracks[0]!.clips).toMatchObject([{ title: 'Logo', start: 3 }])
})

const SIDE = 4
/** A plain square of 4 × 4 pixels. */
const square = (name: string, left: number, more: Partial<Layer> = {}): Layer => ({
  name,
  left,
  top: 0,
  right: left + SIDE,
  bottom: SIDE,
  imageData: { width: SIDE, height: SIDE, data: new Uint8ClampedArray(SIDE * SIDE * 4).fill(255) },
  ...more,
})
/**
 * White shows and the default colour 0 hides all that lies outside: mask(3, 2) leaves columns 3
 * and 4.
 */
const mask = (left: number, width: number) => ({
  left,
  top: 0,
  right: left + width,
  bottom: SIDE,
  defaultColor: 0,
  imageData: { width, height: SIDE, data: new Uint8ClampedArray(width * SIDE * 4).fill(255) },
})

/**
 * Sends the layers through a written file of 20 × 10 pixels. The pictures are an iterable, so they
 * are spread into an array that tests can index and count.
 */
const read = (children: Layer[]) => {
  const { pictures, lost, ...size } = readPsdLayers(writePsd({ width: 20, height: 10, children }))
  return { size, lost, layers: [...pictures] }
}
/** Opaque columns of the first row. */
const columns = ({ data, x }: PsdPicture) =>
  Array.from({ length: SIDE }, (_, i) => i)
    .filter((i) => data[i * 4 + 3] === 255)
    .map((i) => x + i)

test('layers come with their names, places and blend modes, groups worked in', () => {
  const { size, layers } = read([
    square('Grund', 0, { opacity: 0.5 }),
    {
      name: 'Gruppe',
      opacity: 0.5,
      hidden: true,
      children: [square('Licht', 6, { blendMode: 'color dodge' })],
    },
  ])
  expect(size).toEqual({ width: 20, height: 10 })
  // Licht is opaque and shown by itself; its 50 and its false come from the group around it.
  expect(layers).toMatchObject([
    { name: 'Grund', x: 0, y: 0, width: 4, opacity: 50, blendMode: 'normal', visible: true },
    { name: 'Licht', x: 6, opacity: 50, blendMode: 'color-dodge', visible: false },
  ])
})

// Each row changes the group that the test builds. By default A covers columns 2 to 5 and B
// columns 8 to 11, so one picture of both begins at 2 and is 10 wide; with B at 4 instead it is 6
// wide.
test.each<[string, Layer, object[]]>([
  [
    'with a mode of its own is one picture',
    { blendMode: 'multiply', opacity: 0.5 },
    [{ name: 'G', blendMode: 'multiply', opacity: 50, x: 2, width: 10 }],
  ],
  [
    'that keeps the modes of its layers to itself is one picture',
    { blendMode: 'normal' },
    [{ name: 'G', blendMode: 'normal', x: 2 }],
  ],
  [
    'that only holds its layers leaves them apart',
    { blendMode: 'pass through' },
    [{ name: 'A' }, { name: 'B', blendMode: 'screen' }],
  ],
  [
    'that is translucent is one picture, or its layers would show through each other',
    { opacity: 0.5, children: [square('A', 2), square('B', 4)] },
    [{ name: 'G', opacity: 50, x: 2, width: 6 }],
  ],
  [
    'that is translucent leaves layers apart that lie beside each other',
    { opacity: 0.5, children: [square('A', 2), square('B', 8)] },
    [{ opacity: 50 }, { opacity: 50 }],
  ],
])('a group %s', (_, group, expected) => {
  const children = [square('A', 2), square('B', 8, { blendMode: 'screen' })]
  // The row's settings are spread last, so its children replace the default ones.
  const { layers } = read([{ name: 'G', children, ...group }])
  expect(layers).toMatchObject(expected)
  expect(layers).toHaveLength(expected.length)
  // Inside a merged group the parts keep their own opacity. The group's 50 is meant for the whole
  // picture, and a part that carried it too would be dimmed twice.
  if ('parts' in layers[0]!) expect([...layers[0].parts()]).toMatchObject([{ opacity: 100 }, { name: 'B' }])
})

test.each<[string, Layer]>([
  ['layer', square('Grund', 0, { opacity: 0.5, hidden: true })],
  ['group', { name: 'Grund', opacity: 0.5, hidden: true, children: [square('A', 0)] }],
])('what is clipped to a %s is as visible as that', (_, ground) => {
  // Struktur has no opacity of its own and must take 50 and hidden from its ground. Frei isn't
  // clipped and proves that this ends with the clipped layer. The ground is one entry in both
  // cases, which slice(1) drops.
  const { layers } = read([ground, square('Struktur', 0, { clipping: true }), square('Frei', 0)])
  expect(layers.slice(1)).toMatchObject([
    { name: 'Struktur', opacity: 50, visible: false },
    { name: 'Frei', opacity: 100, visible: true },
  ])
})

const color = { r: 255, g: 0, b: 0 }
// The number is the expected opacity, where both kinds multiply: 0.5 × 0.4 = 0.2, so 20. With
// undefined no layer comes out at all, and the last list names what the user is told.
test.each<[string, Layer, number | undefined, string[]]>([
  ['a layer whose area is translucent', square('A', 0, { opacity: 0.5, fillOpacity: 0.4 }), 20, []],
  [
    'a layer with a shadow',
    square('A', 0, { effects: { dropShadow: [{ enabled: true, present: true, color }] } }),
    100,
    ['Ebenenstile'],
  ],
  [
    'a layer with a shadow that is switched off',
    square('A', 0, { effects: { dropShadow: [{ enabled: false, present: true, color }] } }),
    100,
    [],
  ],
  [
    'a layer that turns colours',
    { name: 'A', adjustment: { type: 'invert' } },
    undefined,
    ['Einstellungsebenen'],
  ],
  ['a plain colour', { name: 'A', vectorFill: { type: 'color', color } }, undefined, ['Füllebenen']],
])('%s looks as drawn, or its user is told', (_, layer, opacity, expected) => {
  const { layers, lost } = read([layer])
  expect([layers[0]?.opacity, lost]).toEqual([opacity, expected])
})

test('a file without layers is one picture', () => {
  // Three colours of 2 × 1 pixels with 8 bits, no resources, no layers, nothing packed.
  const head = [0x38, 0x42, 0x50, 0x53, 0, 1, 0, 0, 0, 0, 0, 0, 0, 3, 0, 0, 0, 1, 0, 0, 0, 2, 0, 8, 0, 3]
  // The last six bytes go channel by channel: 255 and 10 are red, 128 and 20 green, 0 and 30 blue.
  // The reader has to interleave them and add an alpha of 255, so the first pixel becomes 255,
  // 128, 0, 255.
  const file = Uint8Array.from([...head, ...Array(12).fill(0), 0, 0, 255, 10, 128, 20, 0, 30])
  const [picture, ...others] = [...readPsdLayers(file.buffer).pictures] as PsdPicture[]
  expect(picture).toMatchObject({ x: 0, y: 0, width: 2, height: 1, opacity: 100, visible: true })
  expect([[...picture!.data], others]).toEqual([[255, 128, 0, 255, 10, 20, 30, 255], []])
})

test('an ä in the name of a layer stays one, whatever program wrote it', () => {
  // The UTF-8 bytes are read as Latin-1 here, which makes two characters of the ä. The reader must
  // undo this, yet leave Jörg alone, whose ö is already right.
  const wrongly = Buffer.from('Käthe').toString('latin1')
  expect(read([square(wrongly, 0), square('Jörg', 6)]).layers.map(({ name }) => name)).toEqual([
    'Käthe',
    'Jörg',
  ])
})

test.each<[string, Layer[], number[]]>([
  ['its mask', [square('A', 2, { mask: mask(3, 2) })], [3, 4]],
  [
    'no mask that is switched off',
    [square('A', 2, { mask: { ...mask(3, 2), disabled: true } })],
    [2, 3, 4, 5],
  ],
  ['the mask of its group', [{ name: 'G', mask: mask(0, 3), children: [square('A', 2)] }], [2]],
  ['the layer that it is clipped to', [square('Grund', 4), square('A', 2, { clipping: true })], [4, 5]],
])('a layer is cut by %s', (_, children, shown) => {
  // A clipped layer comes after its ground, so the last picture is the one to look at. There the
  // ground covers 4 to 7 and A covers 2 to 5, which leaves 4 and 5.
  expect(columns(read(children).layers.at(-1) as PsdPicture)).toEqual(shown)
})

test.each([
  ['Not a valid PSD', new TextEncoder().encode('no picture, but long enough to be one').buffer],
  [
    'Unsupported PSD version: 2',
    new Uint8Array([0x38, 0x42, 0x50, 0x53, 0, 2, ...new Array(30).fill(0)]).buffer,
  ],
])('%s', (message, buffer) => expect(() => readPsdLayers(buffer)).toThrow(message))

test.each(Object.entries(OPPOSITES))(
  '“%s” looks as drawn on a timeline that only knows %s',
  (mode, known) => {
    // One pixel is opaque and one has an alpha of 128, because the two modes must also agree where
    // the layer is translucent.
    const layer = Uint8ClampedArray.of(200, 60, 0, 255, 40, 128, 255, 128)
    const below = Uint8ClampedArray.of(90, 180, 30, 255, 250, 100, 20, 255)
    const over = (pixels: Uint8ClampedArray, name: string) => {
      const mixed = below.slice()
      compositeImage(mixed, pixels, name as BlendMode, 0.8)
      return [...mixed]
    }
    const drawn = over(layer, mode)
    // This changes the layer in place, so the mode itself had to be drawn before. The pixels below
    // are untouched, as over mixes into a copy.
    turnColours(layer)
    // The table writes linear-burn where compositeImage expects linearBurn.
    const shown = over(
      layer,
      known.replace(/-(\w)/g, (_, letter) => letter.toUpperCase()),
    )
    expect(shown).toEqual(drawn)
  },
)
