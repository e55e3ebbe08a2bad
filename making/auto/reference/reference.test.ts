import { afterEach, expect, test, vi } from 'vitest'
import { DEFAULT_AUTO_BRIEF } from '..'
import { referenceReaders } from '.'

const LOOK = { look: 'Warm watercolour', palette: ['ochre'], camera: 'low', grade: 'soft', negative: 'neon' }
const on = { signal: new AbortController().signal, onEvent() {} }
const picture = {
  kind: 'image' as const,
  name: 'Look.png',
  sourcePath: '/look.png',
  sizeBytes: 1,
  mimeType: 'image/png',
  durationS: 0,
  thumbnailUrl: 'data:x',
}

afterEach(() => vi.unstubAllGlobals())

/** A film of 20 s, whose pictures are named after their moment. */
function stubHost(
  analysis: object = { status: async () => ({ runtime: { isReady: false } }), analyze() {} },
) {
  vi.stubGlobal('desktopApi', {
    ffmpeg: { getMetadata: async () => ({ success: true, duration: 20, width: 1600, height: 800 }) },
    ffmpegEncodeAPI: {
      extractFrame: async (_: string, { atS, width }: { atS: number; width: number }) => ({
        success: true,
        base64: `${atS}/${width}`,
      }),
    },
    vdm2: analysis,
  })
}

test('a picture gives its look; the record keeps no copy of it', async () => {
  stubHost()
  const ask = vi.fn(async () => ({ ok: true, answer: JSON.stringify(LOOK) }))
  const style = await referenceReaders(ask, vi.fn()).resolveReferenceStyle!(picture, on)
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ images: ['0/768'] }))
  expect(style).toMatchObject({
    styleBible: LOOK,
    rhythm: null,
    story: null,
    reference: { thumbnailUrl: null },
  })
})

test('without the analysis a film lends only its look, and that is told', async () => {
  stubHost()
  const tell = vi.fn()
  const ask = async () => ({ ok: true, answer: JSON.stringify(LOOK) })
  const film = { ...picture, kind: 'video' as const }
  const style = await referenceReaders(ask, tell).resolveReferenceStyle!(film, on)
  expect(style.styleMoments!.map(({ t }) => t)).toEqual([3, 8, 13, 17])
  expect(tell).toHaveBeenCalledWith(
    expect.objectContaining({ message: expect.stringContaining('nur dem Look') }),
  )
})

test('a saved analysis is read in place of a new one', async () => {
  const analyze = vi.fn()
  stubHost({ status: async () => ({ runtime: { isReady: true } }), analyze })
  const record = { media: { duration_s: 20 }, stages: { shots: { shots: [{ start_s: 0, end_s: 20 }] } } }
  const readPayload = vi.fn(async () => ({ success: true, text: JSON.stringify(record) }))
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, library: { readPayload } })
  const ask = async () => ({ ok: true, answer: JSON.stringify(LOOK) })
  const saved = { id: 'x', kind: 'target_analysis', name: 'Meer' }
  const film = { ...picture, kind: 'video' as const, saved }
  const style = await referenceReaders(ask, vi.fn()).resolveReferenceStyle!(film, on)
  expect(style).toMatchObject({ engine: 'gespeichert', rhythm: { shotCount: 1 } })
  expect(readPayload).toHaveBeenCalledWith('x', { which: 'payload' })
  expect(analyze).not.toHaveBeenCalled()
})

test('a model that is missing is no look', async () => {
  stubHost()
  const ask = async () => ({ ok: false, error: 'Ollama läuft nicht.' })
  await expect(referenceReaders(ask, vi.fn()).resolveReferenceStyle!(picture, on)).rejects.toThrow(
    'Ollama läuft nicht.',
  )
})

test('own footage tells the script what it shows', async () => {
  stubHost()
  const ask = async () => ({ ok: true, answer: '{"content":"A dog on a beach."}' })
  const { thumbnailUrl: _, ...source } = { ...picture, name: 'Hund.mp4' }
  const brief = { ...DEFAULT_AUTO_BRIEF, mix: { sources: [source], saved: null } }
  const mix = await referenceReaders(ask, vi.fn()).resolveMix!(brief, on)
  expect(mix!.context).toContain('- "Hund.mp4": A dog on a beach.')
})
