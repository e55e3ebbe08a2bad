/*
 * Checks how still pictures are prepared and ordered: the size drawn for a ratio, the fitting of a
 * given picture, the words that explain attached references, and the call that reaches a client.
 * No service is asked: bitmap and canvas are stubs, and the clients are mocks whose recorded
 * arguments are compared. Sizes and phrases are written out, so a change to limits or wording
 * shows up here.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { imageEngineById } from '@/common/generation'
import { fitPicture, fittedSize, isSeenAsItIs } from './fitPicture'
import { generateStill, generateStillById, sizeForRatio } from './imageEngine'
import { withReferenceInstruction } from './referenceText'

// Each side is a multiple of 16. The last row expects 5:4 to get the same size as 16:9.
it.each([
  ['16:9', 1360, 768],
  ['4:3', 1184, 880],
  ['4:5', 912, 1152],
  ['21:9', 1584, 672],
  ['5:4', 1360, 768],
])('draws %s in %d × %d', (ratio, width, height) => {
  expect(sizeForRatio(ratio)).toEqual({ width, height })
})

// The first row goes from 12,000,000 pixels to 9,435,020 and keeps its ratio. 30 × 40 grows, yet
// 10 × 1000 stays as it is, so a short side alone changes nothing.
it.each([
  [4000, 3000, 3547, 2660],
  [40, 40, 64, 64],
  [30, 40, 64, 74],
  [10, 1000, 10, 1000],
])('fits a picture of %d × %d into %d × %d', (width, height, fitWidth, fitHeight) => {
  expect(fittedSize({ width, height })).toEqual({ width: fitWidth, height: fitHeight })
})

it.each([
  ['a photo', 'image/jpeg', 1, true],
  ['one whose camera was held on its side', 'image/jpeg', 6, false],
  ['an old scan', 'image/bmp', 1, false],
])('whether a service sees %s as people do', async (_, type, turn, isSeen) => {
  // The bytes are the same for each row except the turn, so the scan fails by its type alone and
  // the second photo by its turn of 6.
  const notes = [0xff, 0xd8, 0xff, 0xe1, 0, 34, ...Buffer.from('Exif\0\0MM\0*\0\0\0\b\0\x01')]
  const held = [1, 0x12, 0, 3, 0, 0, 0, 1, 0, turn, 0, 0]
  expect(await isSeenAsItIs(new Blob([Uint8Array.from([...notes, ...held])], { type }))).toBe(isSeen)
})

it.each([
  ['a photo of a phone', 'image/jpeg', 'image/jpeg'],
  ['a large picture with transparent places', 'image/png', 'image/webp'],
])('%s is made smaller as %s', async (_, type, made) => {
  // Registered before the globals are stubbed, so they are restored even when the expectation
  // fails.
  onTestFinished(() => void vi.unstubAllGlobals())
  vi.stubGlobal('createImageBitmap', async () => ({ width: 4032, height: 3024, close() {} }))
  class Canvas {
    getContext = () => ({ drawImage() {} })
    /**
     * Only PNG comes out heavy here, at 9,000,001 bytes, and the PNG row must end as WebP. Handing
     * "how" on to the blob gives it the type that the test reads.
     */
    convertToBlob = async (how: { type: string }) =>
      new Blob([new Uint8Array(how.type === 'image/png' ? 9_000_001 : 9)], how)
  }
  vi.stubGlobal('OffscreenCanvas', Canvas)
  expect((await fitPicture(new File(['x'], 'IMG_1', { type }))).image.type).toBe(made)
})

describe('what a model is told of attached pictures', () => {
  const keep =
    'Keep that appearance identical — same face, same build, same clothing, same colours and materials.'
  // A dot matches no line break, so each .* also checks that its stretch of the instruction stays
  // on one line. With only a layout or style picture the ending is "Draw this", not "this new
  // shot".
  it.each([
    [['Mia'], [null], /^The attached image shows the character .* draw this new shot:\nRennt$/],
    [
      ['Mia', 'Film'],
      [null, 'style'],
      new RegExp(`^Image 1: Mia\\. ${keep} Image 2: STYLE ONLY .* Draw this new shot:\nRennt$`),
    ],
    [
      ['Mia', 'Tom'],
      [],
      /^Image 1: Mia\. Image 2: Tom\. Use them as the exact source .* Draw this new shot:\nRennt$/,
    ],
    [['Mia, but now: red hair'], [], /Keep every identity.* different by now: that looks as told/],
    [['Mia — her face; clothes as told here'], [], /Keep every identity.* told to be otherwise/],
    [['Kerze (now: lit)', 'Mia'], [], /Keep every identity.* different by now: that looks as told/],
    [['Skizze'], ['layout'], /^Image 1: Skizze\. Its camera position.*materials\. Draw this:\nRennt$/],
    [['Film'], ['style'], /^Image 1: STYLE ONLY .*from it\.\nDraw this:\nRennt$/],
  ] as const)('%o as %o', (labels, roles, text) => {
    expect(withReferenceInstruction('Rennt', labels, roles)).toMatch(text)
  })
})

describe('one picture', () => {
  const reference = { base64: 'QQ==', label: 'Mia' }
  const onJob = () => {}
  async function ask(id: string, options: object = {}) {
    const generate = vi.fn(async () => ({ url: 'blob:a' }))
    const imageToImage = vi.fn(async () => ({ url: 'blob:b' }))
    const client = { generate, imageToImage }
    const clients = { bfl: client, openai: client, stability: client, comfy: client }
    await generateStillById(id, { prompt: 'Rennt', clients, ...options })
    const call = (generate.mock.calls[0] ?? imageToImage.mock.calls[0]) as unknown[]
    // The prompt is found by its type, as its place differs: imageToImage gets the picture first.
    // The options come last.
    return { prompt: call.find((part) => typeof part === 'string'), options: call.at(-1), call }
  }

  // A seed of 0 has to arrive and not be taken for a missing one. toEqual passes over keys whose
  // value is undefined.
  it.each([
    ['openai:gpt-image-2.6-sunburst', {}, { model: 'gpt-image-2.6-sunburst', size: '1360x768' }],
    [
      'comfy:flux-dev',
      { seed: 0 },
      { model: 'comfy:flux-dev', aspectRatio: '16:9', seed: 0, keepLoaded: true },
    ],
    [
      'bfl:flux-2-max',
      { seed: 0, aspectRatio: '1:1', onJob },
      { model: 'flux-2-max', width: 1024, height: 1024, aspectRatio: '1:1', onJob, seed: 0 },
    ],
    ['stability:sd3', { references: {}, negative: 'Boot' }, { aspectRatio: '16:9', negativePrompt: 'Boot' }],
  ])('by %s with %o', async (id, options, sent) => {
    expect((await ask(id, options)).options).toEqual(sent)
  })

  it('takes as many references as its engine can', async () => {
    // Of three pictures two are named and sent, and the null between them takes no number.
    // toMatchObject also wants the array to have exactly two entries.
    const { prompt, options } = await ask('openai:gpt-image-2.6-sunburst', {
      references: [reference, null, reference, reference],
    })
    expect(prompt).toMatch(/^Image 1: Mia\. Image 2: Mia\. Use them/)
    expect(options).toMatchObject({ referenceImageFiles: [{ name: 'reference.png' }, { type: 'image/png' }] })
    const { call } = await ask('stability:sd3', { references: reference })
    expect(call[0]).toBeInstanceOf(File)
  })

  it('by nobody says so', async () => {
    // A known engine without a client and an unknown id must fail with different words.
    const engine = imageEngineById('bfl:flux-2-max')!
    await expect(generateStill({ engine, prompt: '', clients: {} })).rejects.toThrow(
      'Kein Bild-Client für bfl konfiguriert.',
    )
    await expect(generateStillById('x', { prompt: '', clients: {} })).rejects.toThrow(
      'Unbekanntes Bildmodell: x',
    )
  })
})
